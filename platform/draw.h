// Drawing: device contexts, pens, brushes, fonts, bitmaps, raster operations and text.
// A null or dead handle makes a call do nothing and give its failure result.
//
// Plug-ins draw with these functions too. Only they use Chord, CreatePatternBrush, SetROP2, SetPixel, SetWindowOrgEx,
// SetBrushOrgEx, SRCAND and SRCPAINT.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/types.h"

// Objects

enum : int {
    WHITE_BRUSH = 0,
    NULL_BRUSH = 5,
    HOLLOW_BRUSH = NULL_BRUSH,
    BLACK_PEN = 7,
    NULL_PEN = 8,
    DEFAULT_GUI_FONT = 17,
};
HGDIOBJ GetStockObject(int which);

// Makes a pen, brush, font or bitmap the context's current one and returns the one before.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);

// Stock objects stay. An object that is still selected goes on drawing until another takes its place.
bool DeleteObject(HGDIOBJ object);

// Selects an object until the end of the block.
class ScopedSelect {
public:
    ScopedSelect(HDC dc, HGDIOBJ object) : dc_(dc), object_(object), before_(SelectObject(dc, object)) {}
    ScopedSelect(const ScopedSelect&) = delete;
    ScopedSelect& operator=(const ScopedSelect&) = delete;
    ~ScopedSelect() { SelectObject(dc_, before_); }

protected:
    HDC dc_;
    HGDIOBJ object_;
    HGDIOBJ before_;
};

// The same for a new object, which it also deletes: ScopedObject pen(dc, CreatePen(PS_SOLID, 2, red));
class ScopedObject : ScopedSelect {
public:
    using ScopedSelect::ScopedSelect;
    ~ScopedObject() { DeleteObject(object_); }
};

// Pens and brushes

enum : int { PS_SOLID, PS_DASH, PS_DOT, PS_DASHDOT, PS_DASHDOTDOT, PS_NULL, PS_INSIDEFRAME };
enum : int { HS_HORIZONTAL, HS_VERTICAL, HS_FDIAGONAL, HS_BDIAGONAL, HS_CROSS, HS_DIAGCROSS };

// Width 0 is one pixel. Wider pens have round ends and joins and are never dashed.
HPEN CreatePen(int style, int width, COLORREF color);
HBRUSH CreateSolidBrush(COLORREF color);
HBRUSH CreateHatchBrush(int style, COLORREF color);

// Of a bitmap of any size. A monochrome one paints its 0 bits in the text colour and its 1 bits in the background
// colour.
HBRUSH CreatePatternBrush(HBITMAP bitmap);

// Paints the 0 bits of a monochrome bitmap in a colour and leaves the rest as it is; null without a bitmap.
HBRUSH CreateMaskBrush(HBITMAP pattern, COLORREF color);

// Colours

enum : int {
    COLOR_WINDOW = 5,
    COLOR_WINDOWFRAME = 6,
    COLOR_WINDOWTEXT = 8,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16,
    COLOR_GRAYTEXT = 17,
    COLOR_INFOTEXT = 23,
    COLOR_INFOBK = 24,
};
COLORREF GetSysColor(int index);
HBRUSH GetSysColorBrush(int index);  // a stock object

// Every device shows every colour, so there are no palettes to select; this only drops the top byte.
COLORREF GetNearestColor(HDC dc, COLORREF color);

inline constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

// Fonts

enum : int { FW_LIGHT = 300, FW_NORMAL = 400, FW_SEMIBOLD = 600, FW_BOLD = 700 };
enum : uint8_t { DEFAULT_CHARSET = 1, HEBREW_CHARSET = 177 };
inline constexpr uint8_t FIXED_PITCH = 1;

// Laid out as files store it. All zero is the default font.
struct LOGFONT {
    int32_t lfHeight = 0;      // above 0: of the whole line; below 0: of the letters alone
    int32_t lfWidth = 0;       // mean width of a letter; 0: as the face has it
    int32_t lfEscapement = 0;  // tenths of a degree, counter-clockwise, about the point given to TextOut
    int32_t lfOrientation = 0;
    int32_t lfWeight = 0;
    uint8_t lfItalic = 0;
    uint8_t lfUnderline = 0;
    uint8_t lfStrikeOut = 0;
    uint8_t lfCharSet = 0;
    uint8_t lfOutPrecision = 0;
    uint8_t lfClipPrecision = 0;
    uint8_t lfQuality = 0;
    uint8_t lfPitchAndFamily = 0;
    char lfFaceName[32] = {};
};
static_assert(sizeof(LOGFONT) == 60);

// Fonts are cheap to make: those that differ only in their angle share everything.
HFONT CreateFontIndirect(const LOGFONT* font);
// The short form, for upright text.
HFONT CreateFont(int height, int weight = FW_NORMAL, std::string_view face = {});

// Bitmaps

struct BITMAP {
    int32_t bmWidth = 0;
    int32_t bmHeight = 0;
    int bmBitsPixel = 0;  // 1 or 32
};
bool GetObject(HBITMAP bitmap, int size, BITMAP* description);
SIZE GetBitmapSize(HBITMAP bitmap);  // 0 by 0 for no bitmap

// With 1 bit a pixel (rows from the top, each of an even number of bytes, high bit leftmost) or 32. Null bits give
// zeros.
HBITMAP CreateBitmap(int width, int height, int planes, int bitsPerPixel, const void* bits);

// Always in colour, and black.
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);

// A picture of the resources in its own size; null when there is none. Copying it with SRCCOPY leaves the target as it
// is where the picture is clear. One whose svg element says data-monochrome="1" becomes a monochrome bitmap, with 0
// bits where it is dark. Delete it like any bitmap.
HBITMAP LoadBitmap(std::string_view name);

// The same drawn to fit a size, for sharp pictures on buttons of any size. Greyed is for a disabled button.
HBITMAP LoadBitmap(std::string_view name, int width, int height, bool greyed = false);

// From a ".bmp", ".ico" or ".png" file; null when it cannot be read.
HBITMAP LoadBitmapFile(std::string_view path);

// Draws a whole bitmap with its top left corner at a point, without a memory context.
bool DrawBitmap(HDC dc, int x, int y, HBITMAP bitmap, DWORD operation = 0x00CC0020 /* SRCCOPY */);

// Paints the 0 bits of a monochrome bitmap in a colour and leaves the rest: what the pair of SRCAND and SRCPAINT does,
// faster. With smoothing on, the steps of its edges are softened.
bool DrawMask(HDC dc, int x, int y, HBITMAP mask, COLORREF color);

bool SaveDCAsPng(HDC dc, std::string_view path);

// Device-independent bitmaps, laid out as in files

struct RGBQUAD {
    uint8_t rgbBlue = 0;
    uint8_t rgbGreen = 0;
    uint8_t rgbRed = 0;
    uint8_t rgbReserved = 0;
};

struct BITMAPINFOHEADER {
    uint32_t biSize = 40;
    int32_t biWidth = 0;
    int32_t biHeight = 0;  // above 0: the bottom row comes first
    uint16_t biPlanes = 1;
    uint16_t biBitCount = 0;  // 1, 4, 8, 16 (5-5-5), 24 or 32
    uint32_t biCompression = 0;
    uint32_t biSizeImage = 0;
    int32_t biXPelsPerMeter = 0;
    int32_t biYPelsPerMeter = 0;
    uint32_t biClrUsed = 0;
    uint32_t biClrImportant = 0;
};

struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[256];
};
static_assert(sizeof(BITMAPINFOHEADER) == 40 && sizeof(BITMAPINFO) == 1064);

enum : int { BI_RGB = 0, DIB_RGB_COLORS = 0 };

constexpr size_t DibRowBytes(int width, int bitCount) {
    return (static_cast<size_t>(width) * bitCount + 31) / 32 * 4;
}

// Writes rows of a bitmap in the form of the header, and returns how many. With 8 bits every pixel becomes the nearest
// colour of the table that the caller has put into info.
int GetDIBits(HDC dc, HBITMAP bitmap, int firstRow, int rows, void* bits, BITMAPINFO* info, int usage = DIB_RGB_COLORS);

// The source rectangle counts its rows from the bottom of a bitmap whose bottom row comes first. Returns 0 on failure.
int StretchDIBits(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, int usage, DWORD operation);

// Device contexts

// A context that draws into the bitmap selected into it.
HDC CreateCompatibleDC(HDC like);
bool DeleteDC(HDC dc);

// Keeps objects, colours, modes, origins and clipping; RestoreDC(dc, -1) brings back the last that was kept.
int SaveDC(HDC dc);
bool RestoreDC(HDC dc, int saved);

// Saves the context and restores it at the end of the block.
class ScopedDCState {
public:
    explicit ScopedDCState(HDC dc) : dc_(dc), saved_(SaveDC(dc)) {}
    ScopedDCState(const ScopedDCState&) = delete;
    ScopedDCState& operator=(const ScopedDCState&) = delete;
    ~ScopedDCState() { RestoreDC(dc_, saved_); }

private:
    HDC dc_;
    int saved_;
};

enum : int { HORZRES = 8, VERTRES = 10, LOGPIXELSX = 88, LOGPIXELSY = 90 };
int GetDeviceCaps(HDC dc, int index);  // HORZRES and VERTRES: the size of what the context draws on

enum : int { TRANSPARENT = 1, OPAQUE = 2 };
enum : int { R2_NOT = 6, R2_MASKPEN = 9, R2_COPYPEN = 13, R2_MERGEPEN = 15 };
enum : int { COLORONCOLOR = 3, HALFTONE = 4 };  // stretching drops pixels, or blends them

// The setters return the value before.
COLORREF SetTextColor(HDC dc, COLORREF color);
COLORREF SetBkColor(HDC dc, COLORREF color);
int SetBkMode(HDC dc, int mode);
int SetROP2(HDC dc, int operation);
int SetStretchBltMode(HDC dc, int mode);

// Smooth edges for lines, polygons and round shapes; off in a new context, and never with another operation than
// R2_COPYPEN.
bool SetSmoothing(HDC dc, bool on);

bool SetWindowOrgEx(HDC dc, int x, int y, POINT* before = nullptr);  // this point is drawn at the top left corner
bool SetBrushOrgEx(HDC dc, int x, int y, POINT* before = nullptr);

// Clipping

bool IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
bool ExcludeClipRect(HDC dc, int left, int top, int right, int bottom);
bool GetClipBox(HDC dc, RECT* box);

// Lines and shapes. A line leaves out its last pixel, a box its right and bottom edge; without a pen it is one pixel
// smaller.

bool MoveToEx(HDC dc, int x, int y, POINT* before = nullptr);
bool LineTo(HDC dc, int x, int y);
bool Polyline(HDC dc, const POINT* points, int count);

// Many lines in one call, which is the fastest way to draw them; counts holds the number of points of each.
bool PolyPolyline(HDC dc, const POINT* points, const DWORD* counts, int lineCount);

bool Polygon(HDC dc, const POINT* points, int count);  // filled odd-even
bool Rectangle(HDC dc, int left, int top, int right, int bottom);
bool RoundRect(HDC dc, int left, int top, int right, int bottom, int cornerWidth, int cornerHeight);
bool Ellipse(HDC dc, int left, int top, int right, int bottom);

// Counter-clockwise from the ray through the first point to that through the second; the whole ellipse when they are
// equal.
bool Chord(HDC dc, int left, int top, int right, int bottom, int x1, int y1, int x2, int y2);

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);
COLORREF GetPixel(HDC dc, int x, int y);  // CLR_INVALID outside

bool FillRect(HDC dc, const RECT* rect, HBRUSH brush);
bool FillSolidRect(HDC dc, const RECT& rect, COLORREF color);
bool TintRect(HDC dc, const RECT& rect, COLORREF color, uint8_t opacity);  // what lies there shows through
bool FrameRect(HDC dc, const RECT* rect, HBRUSH brush);
bool InvertRect(HDC dc, const RECT* rect);
bool DrawFocusRect(HDC dc, const RECT* rect);  // a second call takes it away

// Copying. From a monochrome bitmap 0 bits arrive in the target's text colour and 1 bits in its background colour;
// into one, pixels of the source's background colour arrive as 1.

inline constexpr DWORD SRCCOPY = 0x00CC0020;
inline constexpr DWORD SRCPAINT = 0x00EE0086;
inline constexpr DWORD SRCAND = 0x008800C6;
inline constexpr DWORD PATCOPY = 0x00F00021;
inline constexpr DWORD PATINVERT = 0x005A0049;
inline constexpr DWORD DSTINVERT = 0x00550009;
inline constexpr DWORD WHITENESS = 0x00FF0062;

bool PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation);
bool BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation);

// A negative width or height mirrors.
bool StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation);

// Text, in code page 1255 and logical order. It runs from the right when it begins with the mark 0xFE.

enum : UINT {
    TA_LEFT = 0,
    TA_RIGHT = 2,
    TA_CENTER = 6,
    TA_BOTTOM = 8,
    TA_BASELINE = 24,
    TA_RTLREADING = 256,
    TA_VISUALORDER = 0x10000,  // the text is in display order already: its letters go from left to right as they come
};
UINT SetTextAlign(HDC dc, UINT align);

// Gives every text a rim of this colour that keeps it readable on a map; CLR_INVALID, as in a new context, gives none.
COLORREF SetTextHalo(HDC dc, COLORREF color);

bool TextOut(HDC dc, int x, int y, std::string_view text);
inline bool TextOut(HDC dc, int x, int y, const char* text, size_t length) {
    return TextOut(dc, x, y, {text, length});
}

enum : UINT {
    DT_LEFT = 0,
    DT_CENTER = 1,
    DT_RIGHT = 2,
    DT_VCENTER = 4,
    DT_BOTTOM = 8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_NOCLIP = 0x100,
    DT_CALCRECT = 0x400,
    DT_NOPREFIX = 0x800,  // an ampersand is never special here
    DT_END_ELLIPSIS = 0x8000,
    DT_RTLREADING = 0x20000,
};

// Returns the height of the text. A length of -1 means all of it.
int DrawText(HDC dc, std::string_view text, int length, RECT* rect, UINT format);

// Of the text as if it were not turned.
SIZE GetTextExtent(HDC dc, std::string_view text);

struct TEXTMETRIC {
    int tmHeight = 0;
    int tmAscent = 0;
    int tmDescent = 0;
    int tmInternalLeading = 0;
    int tmExternalLeading = 0;
    int tmAveCharWidth = 0;
    int tmMaxCharWidth = 0;
};
bool GetTextMetrics(HDC dc, TEXTMETRIC* metrics);

// The colour dialog. It starts on the given colour and returns false, leaving it alone, when cancelled.
bool ChooseColor(HWND owner, COLORREF* color, COLORREF* sixteenCustomColors = nullptr);

// The font dialog, with the scalable fonts of the screen. It changes face, height, weight and style and returns false,
// leaving the font alone, when cancelled.
bool ChooseFont(HWND owner, LOGFONT* font);
