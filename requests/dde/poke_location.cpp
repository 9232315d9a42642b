// The window that waits while the operator marks the place, and the answer.
#include "requests/dde/poke_location.h"

#include "base/scan.h"
#include "mapobjects/map_places.h"
#include "mapobjects/places/location_text.h"
#include "platform/dde.h"
#include "platform/dialog.h"
#include "search/geocode.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"

namespace {

constexpr char kTemplate[] = "PokeLoc";
constexpr int kServiceText = 282;

struct Question {
    HWND caller{};
    bool maximised = false;
    std::string service{};
    double miles = 0;
};

Question gQuestion;

void Answer(const Question question) {
    if (question.caller) ShowWindow(question.caller, question.maximised ? SW_MAXIMIZE : SW_RESTORE);
    const std::string place = DescribeLocationShort(gMapCentreLat, gMapCentreLon, LocationForm::PassedOn);
    PokeDdeItem(question.service, "Location", "Info", PositionWithRadius(MarkedPoint(), question.miles) + ',' + place);
}

INT_PTR PokeLocDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        SetDlgItemText(dialog, kServiceText, gQuestion.service);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    if (id == IDOK) Answer(gQuestion);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void ShowPokeLocDialog(HWND caller, const std::string& text) {
    DestroyWindow(FindDialog(kTemplate));
    if (caller == gMainWindow) caller = nullptr;  // the map is what the operator needs
    gQuestion = {caller, IsZoomed(caller)};
    Scan(text, "%s %f", gQuestion.service, gQuestion.miles);
    ShowWindow(caller, SW_MINIMIZE);
    ShowWindow(CreateDialogParam(kTemplate, gMainWindow, PokeLocDialogProc), SW_SHOW);
}
