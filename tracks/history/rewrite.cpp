// Copies records between history files, a block at a time.
#include "tracks/history/rewrite.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "platform/window.h"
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

// Reads a source record by record. Its file may grow meanwhile; if it is sorted, the reading fails.
class SourceReader {
public:
    explicit SourceReader(const HistorySource& source) : source_(source) { ReadOn(); }

    const std::string& Path() const { return source_.path; }
    bool HasFailed() const { return failed_; }
    bool HasRecord() const { return next_ < block_.size(); }
    uint32_t Time() const { return block_[next_].time; }
    PositionFix Take() {
        const PositionFix fix = block_[next_++];
        if (!HasRecord()) ReadOn();
        return fix;
    }

    // False when there is no more.
    bool ReadOn() {
        const File file(source_.path, FileMode::Read);
        PositionFix last = last_;
        if (done_ > 0) file.ReadAt((done_ - 1) * kFixSize, &last, sizeof last);
        failed_ |= !file || last != last_;
        block_.clear();
        next_ = 0;
        for (i64 left; block_.empty() && !failed_ && (left = file.Size() / kFixSize - done_) > 0;) {
            block_.resize(std::min<i64>(left, kBlockRecords));
            const size_t size = block_.size() * kFixSize;
            failed_ = file.ReadAt(done_ * kFixSize, block_.data(), size) != size;
            done_ += block_.size();
            last_ = block_.back();
            // Each by itself, for a crash leaves a file out of order.
            std::erase_if(
                block_, [&](const PositionFix& fix) { return fix.time < source_.from || fix.time >= source_.before; });
        }
        return HasRecord();
    }

private:
    HistorySource source_;
    std::vector<PositionFix> block_;
    size_t next_ = 0;
    i64 done_ = 0;      // records of the file
    PositionFix last_;  // of these
    bool failed_ = false;
};

SourceReader* Earliest(std::vector<SourceReader>& readers) {
    SourceReader* earliest = nullptr;
    for (SourceReader& reader : readers)
        if (reader.HasRecord() && (!earliest || reader.Time() < earliest->Time())) earliest = &reader;
    return earliest;
}

std::string WriteBeside(const std::string& draft, const std::string& target, const std::vector<HistorySource>& sources,
                        LongWork* turns) {
    File file(draft, FileMode::Create);
    std::vector<SourceReader> readers(sources.begin(), sources.end());
    std::vector<PositionFix> block;
    bool written = bool(file), more = true;
    while (written && more) {
        while (SourceReader* reader = block.size() < kBlockRecords ? Earliest(readers) : nullptr)
            block.push_back(reader->Take());
        written = file.Write(block.data(), block.size() * kFixSize);
        block.clear();
        // Synced bit by bit, or the last time would hold everything up.
        if (turns && turns->IsPauseDue()) written = written && file.Sync() && turns->Pause();
        // At their ends the files are looked at once more, for what has been recorded in a pause.
        more = Earliest(readers) || std::ranges::count_if(readers, &SourceReader::ReadOn) > 0;
    }
    for (const SourceReader& reader : readers)
        if (reader.HasFailed()) return CannotRead(reader.Path());
    if (!written || !file.Sync()) return CannotWrite(target);
    file.Close();
    return SortHistoryQuietly(draft) ? "" : CannotWrite(target);  // a source may have been out of order
}

}  // namespace

std::string WriteHistoryFile(const std::string& target, const std::vector<HistorySource>& sources, LongWork* turns) {
    const std::string draft = target + ".new~";
    // Renaming would also replace a file that was protected against writing.
    const bool isProtected = FileExists(target) && !File(target, FileMode::Update);
    std::string failure = isProtected ? CannotWrite(target) : WriteBeside(draft, target, sources, turns);
    ReleaseHistoryFile(target);
    if (failure.empty() && !ChangeBelowReplays(target, [&] { return MoveFile(draft, target); }))
        failure = CannotWrite(target);
    DeleteFile(draft);
    return failure;
}

std::string PurgeHistoryFile(const std::string& fileName, int64_t breakOff) {
    const HistorySource newer{fileName, breakOff};
    i64 kept = 0;
    SourceReader reader(newer);
    for (; reader.HasRecord(); reader.Take()) kept += kFixSize;
    if (reader.HasFailed()) return CannotRead(fileName);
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
    EnableWindow(owner, false);  // else he could begin another change of the same files
    LongWork turns(owner);
    const std::string failure = WriteHistoryFile(target, sources, &turns);
    EnableWindow(owner, true);
    HideWaitCursor();
    if (!IsWindow(owner)) return;
    if (failure.empty())
        PostIncomingMessage(Format(Translate("%s has been sorted"), FileNamePart(target)), kTransientMessage);
    else
        MessageBox(owner, failure, "", MB_ICONSTOP);
}
