// The open and save dialogs, and what follows from a choice.
#include "shell/view/file_choosers.h"

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/network_config.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/code_page.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/register.h"
#include "shell/startup/config.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

const BelongsToOperator kOwner{gShapefilePath};

namespace {

constexpr int kHistoryFolderText = 605, kWarningText = 648;

bool IsInCurrentFolder(const std::string& path) {
    return EqualsNoCase(GetFullPathName(path), GetFullPathName(FileNamePart(path)));
}

std::string ShortestName(const std::string& path) {
    return !path.empty() && IsInCurrentFolder(path) ? FileNamePart(path) : path;
}

// Programs have no extension here, so every file is offered.
std::string ChooseProgram(const char* title, const std::string& folder) {
    OPENFILENAME request{.owner = gMainWindow,
                         .filter = Translate("All files") + "|*|",
                         .initialFolder = folder,
                         .flags = OFN_FILEMUSTEXIST};
    request.title = Translate(title);
    return GetOpenFileName(request).value_or("");
}

// Empty for a link that the list does not know.
std::string RemoteTrackLine(const TrackRecord& track) {
    switch (track.linkType) {
        case 0: return Format("Automatic\t%s", track.name);
        case kFixedIpLink: return Format("%s\t%s\t%s", track.unitId, track.address, track.name);
        case kVariableIpLink: return Format("VarIP\t%s/%lu\t%s", track.address, track.unitNumber, track.name);
        default: return "";
    }
}

// What is asked for, by the text of the filter.
constexpr std::pair<int, const char*> kFileKinds[] = {
    {kObjectFiles, "map objects"},
    {kPseudoRangeFiles, "pseudo ranges"},
    {kAlertFiles, "alert regions"},
    {kEventFiles, "a list of events"},
    {kHistoryFiles, "a history"},
    {kDigitalMapFiles, "a street map"},
    {kLegendFiles, "a map legend"},
    {kScannedMapFiles, "a scanned map"},
    {kSoundFiles, "a sound"},
    {kTrackListFiles, "a list of vehicles"},
    {kUnitApplicationFiles, "a unit application"},
    {kShapeFiles, "a shapefile"},
    {kProjectionFiles, "a projection"},
    {kRouteFiles, "a route"},
    {kScheduleFiles, "a schedule"},
    {kMessageLogFiles, "a message log"},
    {kTextFiles, "a text file"},
};

std::string ChooserTitle(const char* form, int filter) {
    const auto kind = std::ranges::find(kFileKinds, filter, &std::pair<int, const char*>::first);
    return Format(Translate(form), Translate(kind == std::end(kFileKinds) ? "a file" : kind->second));
}

void ChooseEditor() {
    const std::string program = ChooseProgram("Choose the text editor", "/usr/bin");
    if (program.empty()) return;
    if (ReplaceFile("useredit", program + '\0'))
        gEditorPath = program;
    else
        ComplainNotWritten(gMainWindow, "useredit");
}

void ChooseShapeFile() {
    const std::string path = ChooseFileToOpen(gMainWindow, kShapeFiles);
    if (path.empty()) return;
    gShapefilePath = path;
    RedrawBaseMap();
}

void ChooseProjectionFile() {
    const std::string path = ChooseFileToOpen(gMainWindow, kProjectionFiles);
    if (path.empty()) return;
    gProjectionFile = path;
    NoteSettingsChanged();
    RedrawBaseMap();
}

}  // namespace

std::string ChooseFileToOpen(HWND owner, int filter, const std::string& folder) {
    OPENFILENAME request{
        .owner = owner, .filter = LoadResString(filter), .initialFolder = folder, .flags = OFN_FILEMUSTEXIST};
    request.title = ChooserTitle("Open %s", filter);
    return request.filter.empty() ? "" : GetOpenFileName(request).value_or("");
}

std::string ChooseFileToSave(HWND owner, int filter, const std::string& proposal) {
    OPENFILENAME request{
        .owner = owner, .filter = LoadResString(filter), .file = proposal, .flags = OFN_OVERWRITEPROMPT};
    request.title = ChooserTitle("Save %s", filter);
    // Without the extension of its filter the file would not be offered when it is looked for.
    Scan(request.filter, "%*[^|]|*.%[^;|]", request.defaultExtension);
    return request.filter.empty() ? "" : GetSaveFileName(request).value_or("");
}

std::string ChooseHistoryFile(HWND owner) {
    const std::string path = ChooseFileToOpen(owner, kHistoryFiles);
    if (!path.empty() && !IsInCurrentFolder(path))
        MessageBox(owner, LoadResString(kHistoryFolderText), LoadResString(kWarningText));
    return WithoutExtension(FileNamePart(path));
}

std::string ChooseDigitalMapFile(HWND owner, const std::string& folder) {
    return WithoutExtension(ChooseFileToOpen(owner, kDigitalMapFiles, folder));
}

std::string ChooseScannedMapFile(HWND owner) {
    static std::string lastFolder;
    const std::string path = ChooseFileToOpen(owner, kScannedMapFiles, lastFolder);
    if (!path.empty()) lastFolder = FolderPart(path);
    return HasExtension(path, ".bmp") ? path : WithoutExtension(path);
}

std::string ChooseLegendFile(HWND owner) {
    return ShortestName(ChooseFileToOpen(owner, kLegendFiles));
}

std::string ChooseSoundFile(HWND owner) {
    return ShortestName(ChooseFileToOpen(owner, kSoundFiles));
}

void ChooseImportFile() {
    const std::string program = ChooseProgram("Choose the reports program", FolderPart(gNetworkConfig.importPath));
    if (!program.empty()) gNetworkConfig.importPath = program;
}

bool StartOrComplain(const std::string& program, const std::vector<std::string>& arguments) {
    const bool started = StartProgram(program, arguments);
    if (!started) PostMainWindowText(Format(Translate("%s could not be started"), program), MB_ICONEXCLAMATION);
    return started;
}

bool ExportRemoteTracks() {
    const std::string path = ChooseFileToSave(gMainWindow, kTrackListFiles);
    if (path.empty()) return false;
    std::vector<std::string> lines;
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGatewayTrack && gTrackActivity[track].listed)
            lines.push_back(RemoteTrackLine(gTracks[track]));
    std::erase(lines, "");
    return ShowIfWritten(path, WriteTextLines(path, lines));
}

void OpenInEditor(const std::string& path) {
    OpenTextFile(path, gEditorPath, [path] {
        PostMainWindowText(
            Format(Translate("No program here shows the text file %s. Choose one under Settings > System > "
                             "Text editor."),
                   path),
            MB_ICONEXCLAMATION);
    });
}

void ShowWrittenText(const std::string& path, size_t sizeBefore) {
    const std::string text = ReadWholeFile(path).value_or("");
    // Most editors and spreadsheets store UTF-8 without the mark.
    const std::string before = text.substr(0, sizeBefore);
    const bool marked = before.starts_with(kUtf8Mark);
    const size_t readable = marked || IsUtf8(before) ? before.size() : 0;
    if (std::any_of(text.begin() + readable, text.end(), [](char c) { return c & 0x80; }))
        ReplaceFile(path, (marked ? "" : std::string(kUtf8Mark)) + text.substr(0, readable) +
                              ToUtf8(std::string_view(text).substr(readable)));
    OpenInEditor(path);
}

bool ShowIfWritten(const std::string& path, bool written, size_t sizeBefore) {
    if (written)
        ShowWrittenText(path, sizeBefore);
    else
        ComplainNotWritten(gMainWindow, path);
    return written;
}

void OpenHelpDocument(const std::string& path) {
    OpenInEditor(path);
}

void RegisterFileChoosers() {
    SetCommand(kCmdTextEditor, ChooseEditor);
    SetCommand(kCmdReportProgram, ChooseImportFile);
    SetCommand(kCmdOpenShapefile, ChooseShapeFile);
    SetCommand(kCmdProjectionFile, ChooseProjectionFile);
}
