// What the three databases of the object document have in common: a table file, and for two of them a data file that
// is changed as a working copy. The files are named after gObjectFilePath.
#pragma once

#include <algorithm>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "mapengine/store/record_table.h"
#include "platform/file.h"

// The document that the server keeps for the operator.
inline constexpr char kServerDocument[] = "client.idb";
bool IsServerDocument();

struct ObjectFileKind {
    const char* table;           // the extensions, without their dots
    const char* data = nullptr;  // null: it has no data file
    const char* workingCopy = nullptr;
};

class ObjectFiles {
public:
    bool IsOpen() const { return open_; }
    std::string TablePath() const;

    // Whether the operator, asked about a changed database, wants it saved now.
    bool IsSaveWanted() const;

    // Whether no table, on the disk or on the server, names other blocks of the data file than the open one does.
    bool MayReuseBlocks() const;

    File data;  // the working copy

protected:
    explicit ObjectFiles(ObjectFileKind kind) : kind_(kind) {}

    bool OpenData();
    void CloseFiles();
    bool HasLengthOf(size_t count, size_t recordSize) const;
    void ReportDamage();
    bool Write(const void* records, size_t count, size_t recordSize);
    bool IsWritten() const { return !unwritten_ && writtenTo_ == TablePath(); }

    bool open_ = false;
    bool changed_ = false;    // since it was opened or saved
    bool unwritten_ = false;  // a deletion has not reached the files yet
    std::string writtenTo_;

private:
    std::string DataPath() const;
    bool DeleteFiles() const;  // the table goes first, for it names blocks of the other

    ObjectFileKind kind_;
};

// A record says with IsSound(size of the data file) whether it can be believed.
template <class Record>
class ObjectDatabase : public ObjectFiles {
public:
    explicit ObjectDatabase(ObjectFileKind kind) : ObjectFiles(kind) {}

    const RecordTable<Record>& Records() const { return records_; }

    // Missing files give an empty database. Damaged ones are reported and leave it closed, so that nothing replaces
    // them.
    bool Open() {
        Close();
        if (!OpenData()) return false;
        auto table = LoadRecordTable<Record>(TablePath(), TableLength::MustMatch);
        open_ = table && HasLengthOf(table->size(), sizeof(Record)) &&
                std::ranges::all_of(*table, [size = data.Size()](const Record& one) { return one.IsSound(size); });
        if (!open_) ReportDamage();
        if (open_) records_ = std::move(*table);
        return open_;
    }

    void Close() {
        records_ = {};
        CloseFiles();
    }

    // `edit` changes a copy of the table, adds its blocks to `data`, and returns false to give up. The change takes
    // effect only when it is on the disk.
    template <class Edit>
    bool Change(Edit edit) {
        RecordTable<Record> table = records_;
        if (!open_ || !edit(table) || !Write(table.data(), table.size(), sizeof(Record))) return false;
        records_ = std::move(table);
        changed_ = true;
        return true;
    }

    // Reaches the files with the next change or save.
    bool Delete(int index) {
        if (index < 0 || !open_) return false;
        DeleteRecord(records_, index);
        changed_ = unwritten_ = true;
        return true;
    }

    // An empty database has no files. True also when none is open.
    bool Save() {
        if (open_ && !IsWritten() && !Write(records_.data(), records_.size(), sizeof(Record))) return false;
        changed_ = false;
        return true;
    }

    void SortByLatitude() {
        std::ranges::stable_sort(records_, {}, [](const Record& record) { return KeysOfRecord(&record).key; });
    }

    // Each once, whatever its letter case, in alphabetical order.
    std::vector<std::string> Names() const {
        const auto before = [](const std::string& a, const std::string& b) { return CompareNoCase(a, b) < 0; };
        std::set<std::string, decltype(before)> names;
        for (const Record& record : records_)
            if (record.name[0]) names.insert(FieldText(record.name));
        return {names.begin(), names.end()};
    }

private:
    RecordTable<Record> records_;
};
