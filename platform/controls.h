// The standard controls: their classes, styles, messages and notifications.
//
// Classes: "BUTTON", "STATIC", "EDIT", "LISTBOX", "COMBOBOX" and the four named below.
// Texts of items are read with the functions at the end, which need no buffer.
#pragma once

#include <string>

#include "platform/types.h"

constexpr const char *PROGRESS_CLASS = "msctls_progress32", *TRACKBAR_CLASS = "msctls_trackbar32",
                     *WC_TABCONTROL = "SysTabControl32", *DATETIMEPICK_CLASS = "SysDateTimePick32";

// Buttons
constexpr DWORD BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_CHECKBOX = 2, BS_AUTOCHECKBOX = 3, BS_RADIOBUTTON = 4,
                BS_GROUPBOX = 7, BS_AUTORADIOBUTTON = 9, BS_OWNERDRAW = 0xB, BS_TYPEMASK = 0xF;

constexpr UINT BM_GETCHECK = 0xF0, BM_SETCHECK = 0xF1, BM_CLICK = 0xF5;

constexpr int BN_CLICKED = 0, BN_DOUBLECLICKED = 5;

// Static texts and pictures. The text of an SS_BITMAP names its picture.
constexpr DWORD SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_LEFTNOWORDWRAP = 0xC, SS_OWNERDRAW = 0xD, SS_BITMAP = 0xE,
                SS_ETCHEDHORZ = 0x10, SS_TYPEMASK = 0x1F, SS_NOPREFIX = 0x80, SS_CENTERIMAGE = 0x200,
                SS_SUNKEN = 0x1000;

// Edit fields. Lines end in "\r\n", which counts as two characters.
constexpr DWORD ES_CENTER = 1, ES_RIGHT = 2, ES_MULTILINE = 4, ES_PASSWORD = 0x20, ES_AUTOVSCROLL = 0x40,
                ES_AUTOHSCROLL = 0x80, ES_READONLY = 0x800, ES_WANTRETURN = 0x1000, ES_NUMBER = 0x2000;

constexpr UINT EM_GETSEL = 0xB0, EM_SETSEL = 0xB1, EM_LINESCROLL = 0xB6, EM_SCROLLCARET = 0xB7, EM_GETMODIFY = 0xB8,
               EM_GETLINECOUNT = 0xBA, EM_LINEINDEX = 0xBB, EM_REPLACESEL = 0xC2, EM_LIMITTEXT = 0xC5,
               EM_LINEFROMCHAR = 0xC9, EM_GETFIRSTVISIBLELINE = 0xCE, EM_SETREADONLY = 0xCF, EM_GETLIMITTEXT = 0xD5,
               EM_CHARFROMPOS = 0xD7, WM_GETTEXTLENGTH = 0x0E;

constexpr int EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, EN_MAXTEXT = 0x501;

// List boxes. An owner-drawn list without LBS_HASSTRINGS takes the lParam of LB_ADDSTRING as the item data.
constexpr DWORD LBS_NOTIFY = 1, LBS_SORT = 2, LBS_NOREDRAW = 4, LBS_MULTIPLESEL = 8, LBS_OWNERDRAWFIXED = 0x10,
                LBS_HASSTRINGS = 0x40, LBS_USETABSTOPS = 0x80, LBS_NOINTEGRALHEIGHT = 0x100, LBS_MULTICOLUMN = 0x200,
                LBS_EXTENDEDSEL = 0x800;

constexpr UINT LB_ADDSTRING = 0x180, LB_INSERTSTRING = 0x181, LB_DELETESTRING = 0x182, LB_RESETCONTENT = 0x184,
               LB_SETSEL = 0x185, LB_SETCURSEL = 0x186, LB_GETSEL = 0x187, LB_GETCURSEL = 0x188, LB_GETCOUNT = 0x18B,
               LB_SELECTSTRING = 0x18C, LB_GETTOPINDEX = 0x18E, LB_FINDSTRING = 0x18F, LB_GETSELCOUNT = 0x190,
               LB_GETSELITEMS = 0x191, LB_SETTABSTOPS = 0x192, LB_SETCOLUMNWIDTH = 0x195, LB_SETTOPINDEX = 0x197,
               LB_GETITEMRECT = 0x198, LB_GETITEMDATA = 0x199, LB_SETITEMDATA = 0x19A, LB_SELITEMRANGE = 0x19B,
               LB_SETCARETINDEX = 0x19E, LB_GETCARETINDEX = 0x19F, LB_SETITEMHEIGHT = 0x1A0, LB_FINDSTRINGEXACT = 0x1A2;

// When the user scrolls a list, its own procedure gets WM_VSCROLL with SB_THUMBPOSITION and the new top row in lParam.
constexpr int LB_ERR = -1, LBN_SELCHANGE = 1, LBN_DBLCLK = 2;

constexpr int SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5;

// Combo boxes. The list may be filled while it is dropped down.
constexpr DWORD CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_OWNERDRAWFIXED = 0x10, CBS_SORT = 0x100,
                CBS_HASSTRINGS = 0x200;

constexpr UINT CB_GETEDITSEL = 0x140, CB_LIMITTEXT = 0x141, CB_SETEDITSEL = 0x142, CB_ADDSTRING = 0x143,
               CB_DELETESTRING = 0x144, CB_GETCOUNT = 0x146, CB_GETCURSEL = 0x147, CB_INSERTSTRING = 0x14A,
               CB_RESETCONTENT = 0x14B, CB_SELECTSTRING = 0x14D, CB_SETCURSEL = 0x14E, CB_SHOWDROPDOWN = 0x14F,
               CB_GETITEMDATA = 0x150, CB_SETITEMDATA = 0x151, CB_SETITEMHEIGHT = 0x153, CB_GETDROPPEDSTATE = 0x157,
               CB_FINDSTRINGEXACT = 0x158;

constexpr int CB_ERR = -1, CBN_SELCHANGE = 1, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5, CBN_DROPDOWN = 7,
              CBN_CLOSEUP = 8, CBN_SELENDOK = 9;

// Progress bars and sliders. A slider that the user moves sends its parent WM_HSCROLL with itself in lParam.
constexpr UINT PBM_SETRANGE = 0x401, PBM_SETPOS = 0x402, TBM_GETPOS = 0x400, TBM_SETPOS = 0x405, TBM_SETRANGE = 0x406;

// Tabs. TCM_INSERTITEM takes the place in wParam and the text in lParam.
constexpr UINT TCM_INSERTITEM = 0x1307, TCM_GETCURSEL = 0x130B, TCM_SETCURSEL = 0x130C;

// Date and time fields. DTM_SETFORMAT takes a text such as "dd/MM/yyyy" or "H:mm:ss".
constexpr UINT DTM_GETSYSTEMTIME = 0x1001, DTM_SETSYSTEMTIME = 0x1002, DTM_SETFORMAT = 0x1005;

constexpr DWORD DTS_SHORTDATEFORMAT = 0, DTS_TIMEFORMAT = 9;

struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};

// WM_NOTIFY
constexpr int TCN_SELCHANGE = -551, DTN_DATETIMECHANGE = -759;
struct NMHDR {
    HWND hwndFrom;
    int idFrom;
    int code;
};

// Owner drawing. Every item is drawn whole, on its plain background. ODS_HOTLIGHT: the pointer is over the button.
constexpr UINT ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5, ODA_DRAWENTIRE = 1, ODS_SELECTED = 1,
               ODS_DISABLED = 4, ODS_FOCUS = 0x10, ODS_HOTLIGHT = 0x40, ODS_COMBOBOXEDIT = 0x1000;

struct DRAWITEMSTRUCT {
    UINT CtlType;
    int CtlID;
    int itemID;  // -1 for the field of a combo box without a selection
    UINT itemAction;
    UINT itemState;
    HWND hwndItem;
    HDC hDC;
    RECT rcItem;
    LPARAM itemData;
};

// Sent to the parent once, when an owner-drawn list or combo box is made: in a dialog, before WM_INITDIALOG.
struct MEASUREITEMSTRUCT {
    UINT CtlType;
    int CtlID;
    int itemWidth;
    int itemHeight;
};

// The text of an item of a list box or a combo box; empty for a wrong index.
std::string GetItemText(HWND listOrCombo, int index);
// Changes the text of an item of a list box and nothing else, however long the list is.
void SetItemText(HWND list, int index, const std::string& text);

// Colours of a static text, an edit field or a list, or the background of a dialog. They hold until set again.
constexpr COLORREF CLR_DEFAULT = 0xFF000000;
void SetControlColors(HWND window, COLORREF text, COLORREF background);

// A short help that appears when the pointer rests on the control.
void SetControlTip(HWND control, TextArg text);
