// A natural two-way merge sort. Each pass merges the runs of two files and deals the longer runs out to two others,
// until one run is left. Records wait in a sorted window before they are written, so that a file in which they came
// only a little late takes one pass. The file itself is only read until the result takes its place.
#include "mapengine/store/file_sorter.h"

#include <algorithm>
#include <array>
#include <deque>
#include <optional>

#include "base/files.h"
#include "base/scan.h"
#include "platform/clock.h"
#include "platform/file.h"

namespace {

constexpr size_t kBufferSize = 10240;
constexpr DWORD kProgressInterval = 250;
constexpr int kMostPasses = 64;  // each halves the runs, unless the comparison contradicts itself

struct Rules {
    const std::string& path;
    size_t headerSize;
    size_t recordSize;
    const RecordLength& length;
    const RecordCompare& compare;
    const SortProgress& progress;
    bool dropDuplicates;

    bool Below(std::string_view a, std::string_view b) const {
        return compare(reinterpret_cast<const uint8_t*>(a.data()), reinterpret_cast<const uint8_t*>(b.data())) < 0;
    }
    void Tell(const std::string& text) const {
        if (progress) progress(text);
    }
};

class Reader {
public:
    Reader(const Rules& rules, const File& file, i64 start)
        : rules_(rules), file_(file), offset_(start), end_(file.Size()) {
        Advance();
    }

    bool HasRecord() const { return !record_.empty(); }
    bool Failed() const { return !HasRecord() && offset_ != end_; }
    std::string_view Record() const { return record_; }

    void Advance() {
        offset_ += record_.size();
        rest_.remove_prefix(record_.size());
        if (rest_.size() < rules_.recordSize) {
            buffer_.assign(kBufferSize + 2 * rules_.recordSize, '\0');  // zeros follow the last record
            rest_ = {buffer_.data(), file_.ReadAt(offset_, buffer_.data(), kBufferSize + rules_.recordSize)};
        }
        const size_t length = rules_.length && !rest_.empty()
                                  ? rules_.length(reinterpret_cast<const uint8_t*>(rest_.data()))
                                  : rules_.recordSize;
        record_ = rest_.substr(0, length <= rest_.size() ? length : 0);
    }

private:
    const Rules& rules_;
    const File& file_;
    i64 offset_;  // of the record
    i64 end_;
    std::string buffer_;
    std::string_view rest_, record_;
};

// Takes records in any order and writes runs, to its two files in turn.
class RunWriter {
public:
    RunWriter(const Rules& rules, File* outputs, std::string header)
        : rules_(rules), outputs_(outputs), pending_(std::move(header)) {}

    bool ContinuesRun(std::string_view record) const { return lowMark_.empty() || !rules_.Below(record, lowMark_); }

    void Add(std::string_view record) {
        if (!ContinuesRun(record)) Split();
        const auto below = [&](std::string_view a, std::string_view b) { return rules_.Below(a, b); };
        auto place = window_.end();
        if (!window_.empty() && below(record, window_.back())) {
            place = std::upper_bound(window_.begin(), window_.end(), record, below);
            changed = true;
        }
        if (rules_.dropDuplicates) {
            const auto equal = std::lower_bound(window_.begin(), place, record, below);
            if (record == lowMark_ || std::find(equal, place, record) != place) {
                changed = true;
                return;
            }
        }
        window_.emplace(place, record);
        for (windowBytes_ += record.size(); windowBytes_ > kBufferSize;) WriteSmallest();
    }

    // Whether everything so far has been written.
    bool Flush() {
        while (!window_.empty()) WriteSmallest();
        WritePending();
        return written_;
    }

    unsigned splits = 0;
    bool changed = false;  // a record was moved or dropped

private:
    void WriteSmallest() {
        lowMark_ = std::move(window_.front());
        window_.pop_front();
        windowBytes_ -= lowMark_.size();
        pending_ += lowMark_;
        if (pending_.size() >= kBufferSize) WritePending();
    }

    void WritePending() {
        written_ = written_ && outputs_[splits % 2].Write(pending_);
        pending_.clear();
    }

    void Split() {
        Flush();
        lowMark_.clear();
        ++splits;
        changed = true;
        if (GetTickCount() - lastProgress_ <= kProgressInterval) return;
        rules_.Tell(Format("Sorting %s: %5u splits\r", rules_.path, splits));
        lastProgress_ = GetTickCount();
    }

    const Rules& rules_;
    File* outputs_;
    std::string pending_;
    std::deque<std::string> window_;
    size_t windowBytes_ = 0;
    std::string lowMark_;  // the record of this run that was written last
    bool written_ = true;
    DWORD lastProgress_ = GetTickCount();
};

struct PassResult {
    unsigned splits;
    bool changed;
};

// The header travels in the first file of each pair.
std::optional<PassResult> MergePass(const Rules& rules, const File& first, const File& second, File* outputs) {
    std::string header(rules.headerSize, '\0');
    if (first.ReadAt(0, header.data(), header.size()) != header.size()) return std::nullopt;
    for (File* output : {outputs, outputs + 1})
        if (!output->Truncate(0) || !output->Seek(0)) return std::nullopt;

    RunWriter writer(rules, outputs, std::move(header));
    Reader a(rules, first, rules.headerSize), b(rules, second, 0);
    while (a.HasRecord() || b.HasRecord()) {
        Reader* taken = a.HasRecord() ? &a : &b;
        if (a.HasRecord() && b.HasRecord()) {
            Reader* larger = &b;
            if (rules.Below(b.Record(), a.Record())) std::swap(taken, larger);
            if (!writer.ContinuesRun(taken->Record()) && writer.ContinuesRun(larger->Record())) taken = larger;
        }
        writer.Add(taken->Record());
        taken->Advance();
    }
    if (a.Failed() || b.Failed() || !writer.Flush()) return std::nullopt;
    return PassResult{writer.splits, writer.changed};
}

bool SortThrough(const Rules& rules, const File& original, const std::array<std::string, 4>& names) {
    std::array<File, 4> work;
    for (size_t i = 0; i < work.size(); ++i)
        if (!(work[i] = File(names[i], FileMode::Create))) return false;

    rules.Tell(Format("Sorting %s\r", rules.path));
    for (int pass = 0; pass < kMostPasses; ++pass) {
        const int from = pass % 2 * 2, to = 2 - from;
        rules.Tell(Format("\nSorting %s:     0 splits\r", rules.path));
        const auto result = MergePass(rules, pass == 0 ? original : work[from], work[from + 1], &work[to]);
        if (!result) return false;
        if (result->splits == 0)
            return (pass == 0 && !result->changed) || (work[to].Sync() && MoveFile(names[to], rules.path));
        rules.Tell(Format("Sorting %s: %5u splits\r", rules.path, result->splits));
    }
    return false;
}

}  // namespace

bool SortFile(const std::string& path, uint32_t headerSize, uint32_t recordSize, const RecordLength& length,
              const RecordCompare& compare, const SortProgress& progress, bool dropDuplicates) {
    const File original(path, FileMode::Update);
    if (!original || recordSize == 0 || original.Size() < headerSize) return false;
    if (!length && (original.Size() - headerSize) % recordSize != 0) return false;

    const Rules rules{path, headerSize, recordSize, length, compare, progress, dropDuplicates};
    std::array<std::string, 4> names;
    for (size_t i = 0; i < names.size(); ++i) names[i] = FolderPart(path) + Format("temp%d.dt1", i);
    const bool sorted = SortThrough(rules, original, names);
    for (const std::string& name : names) DeleteFile(name);
    if (sorted) {
        rules.Tell("\n");
        rules.Tell(Format("%s has been sorted\n", path));
    }
    return sorted;
}
