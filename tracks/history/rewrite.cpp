// Copies records between history files, a block at a time.
#include "tracks/history/rewrite.h"

#include "base/files.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/ui/long_work.h"
#include "shell/view/file_choosers.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"

namespace {

constexpr int kTextCannotOpen = 696;
constexpr size_t kBlockRecords = 4096;

std::string CannotRead(const std::string& path) {
    return Format(LoadResString(kTextCannotOpen), path);
}

std::string CannotWrite(const std::string& path) {
    return Format("Error creating %s", path);
}

// Hands the source's records on in blocks. False when it could not be read to its end, or `take` refuses.
bool ReadRecords(const HistorySource& source, const std::function<bool(std::span<const PositionFix>)>& take) {
    const File file(source.path, FileMode::Read);
    std::vector<PositionFix> block;
    for (i64 done = 0, count = file.Size() / kFixSize; done < count; done += kBlockRecords) {
        block.resize(std::min<i64>(count - done, kBlockRecords));
        if (file.ReadAt(done * kFixSize, block.data(), block.size() * kFixSize) != block.size() * kFixSize)
            return false;
        // Each by itself, for a crash leaves a file out of order.
        std::erase_if(block,
                      [&](const PositionFix& fix) { return fix.time < source.from || fix.time >= source.before; });
        if (!take(block)) return false;
    }
    return bool(file);
}

std::string WriteBeside(const std::string& draft, const std::string& target,
                        const std::vector<HistorySource>& sources) {
    File file(draft, FileMode::Create);
    bool written = bool(file);
    for (const HistorySource& source : sources) {
        const bool copied = ReadRecords(source, [&](std::span<const PositionFix> block) {
            return written = file.Write(block.data(), block.size_bytes());
        });
        if (!written) return CannotWrite(target);
        if (!copied) return CannotRead(source.path);
    }
    if (!file.Sync()) return CannotWrite(target);
    file.Close();
    return SortHistoryQuietly(draft) ? "" : CannotWrite(target);
}

}  // namespace

std::string WriteHistoryFile(const std::string& target, const std::vector<HistorySource>& sources) {
    const std::string draft = target + ".new~";
    // Renaming would also replace a file that was protected against writing.
    const bool isProtected = FileExists(target) && !File(target, FileMode::Update);
    std::string failure = isProtected ? CannotWrite(target) : WriteBeside(draft, target, sources);
    ReleaseHistoryFile(target);
    if (failure.empty() && !ChangeBelowReplays(target, [&] { return MoveFile(draft, target); }))
        failure = CannotWrite(target);
    DeleteFile(draft);
    return failure;
}

std::string PurgeHistoryFile(const std::string& fileName, int64_t breakOff) {
    const HistorySource newer{fileName, breakOff};
    i64 kept = 0;
    const auto count = [&](std::span<const PositionFix> block) {
        kept += block.size_bytes();
        return true;
    };
    if (!ReadRecords(newer, count)) return CannotRead(fileName);
    if (kept == 0) {
        ReleaseHistoryFile(fileName);
        return DeleteFile(fileName) ? "" : CannotWrite(fileName);
    }
    const bool removes = File(fileName, FileMode::Read).Size() / kFixSize * kFixSize > kept;
    return removes ? WriteHistoryFile(fileName, {newer}) : "";
}

void MergeTrackHistories(HWND owner) {
    const OPENFILENAME request{.owner = owner,
                               .title = "Merge Track History Files",
                               .filter = LoadResString(kHistoryFiles),
                               .defaultExtension = "bin"};
    std::vector<HistorySource> sources;
    for (const std::string& path : GetOpenFileNames(request)) {
        if (!HasExtension(path, ".bin")) {
            MessageBox(owner, "Extensions other than .BIN are not valid", "", MB_ICONSTOP);
            return;
        }
        sources.push_back({path});
    }
    const std::string target = sources.empty() ? "" : ChooseFileToSave(owner, kHistoryFiles);
    if (target.empty()) return;

    ShowWaitCursor();
    const std::string failure = WriteHistoryFile(target, sources);
    HideWaitCursor();
    if (failure.empty())
        PostIncomingMessage(Format(Translate("%s has been sorted"), FileNamePart(target)), kTransientMessage);
    else
        MessageBox(owner, failure, "", MB_ICONSTOP);
}
