// Puts together what two stations have made of the operator's icons, shapes and texts.
#include <optional>

#include "base/files.h"
#include "gateway/server_files.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"
#include "mapobjects/register.h"

namespace {

template <class Record>
struct Version {
    RecordTable<Record> records;
    File data;
};

// An object's data are its block in the data file; icons have none.
std::string DataOf(const File&, const ClientObjectRecord&) {
    return {};
}

std::string DataOf(const File& data, const ShapeRecord& record) {
    const std::vector<GeoPoint> points = ReadRecordPoints(data, record);
    return {reinterpret_cast<const char*>(points.data()), points.size() * sizeof(GeoPoint)};
}

std::string DataOf(const File& data, const TextLabelRecord& record) {
    return ReadDataText(data, record.textPosition, kMaxLabelText);
}

bool StoreData(const File&, File&, ClientObjectRecord&) {
    return true;
}

bool StoreData(const File& from, File& to, ShapeRecord& record) {
    return StoreRecordPoints(to, record, ReadRecordPoints(from, record));
}

bool StoreData(const File& from, File& to, TextLabelRecord& record) {
    record.textPosition = StoreDataText(to, DataOf(from, record));
    return record.textPosition != 0;
}

std::string NameOf(const File&, const ClientObjectRecord& record) {
    return FieldText(record.name);
}

std::string NameOf(const File&, const ShapeRecord& record) {
    return FieldText(record.name);
}

std::string NameOf(const File& data, const TextLabelRecord& record) {
    return DataOf(data, record);
}

void ForgetPosition(ClientObjectRecord&) {}

void ForgetPosition(ShapeRecord& record) {
    record.dataPosition = 0;
}

void ForgetPosition(TextLabelRecord& record) {
    record.textPosition = 0;
}

template <class Record>
std::vector<FilePart> PartsOf(const Version<Record>& version) {
    std::vector<FilePart> parts;
    for (Record record : version.records) {
        const std::string name = NameOf(version.data, record), data = DataOf(version.data, record);
        ForgetPosition(record);
        parts.push_back({name, std::string(reinterpret_cast<const char*>(&record), sizeof record) + data});
    }
    return parts;
}

template <class Record>
bool MergeObjects(const std::string& table, const char* dataExtension, const FileVersions& versions,
                  Disputes& disputes) {
    bool sound = true;
    const auto read = [&](const std::string& folder, FileMode mode) {
        Version<Record> version;
        if (dataExtension && (mode != FileMode::Read || FileExists(folder + WithoutExtension(table) + dataExtension)))
            version.data = mode == FileMode::Read
                               ? File(folder + WithoutExtension(table) + dataExtension, mode)
                               : OpenOrCreateDataFile(folder + WithoutExtension(table) + dataExtension);
        auto records = LoadRecordTable<Record>(folder + table, TableLength::MustMatch);
        sound = sound && records &&
                std::ranges::all_of(*records, [&](const Record& one) { return one.IsSound(version.data.Size()); });
        version.records = std::move(records).value_or(RecordTable<Record>{});
        return version;
    };
    const Version<Record> before = read(versions.before, FileMode::Read), ours = read(versions.ours, FileMode::Read);
    Version<Record> theirs = read(versions.theirs, FileMode::Update);
    if (!sound) return false;

    RecordTable<Record> merged;
    for (const auto [isOurs, i] :
         MergeParts(PartsOf(before), PartsOf(ours), PartsOf(theirs), Namesakes::Allowed, disputes)) {
        Record record = (isOurs ? ours : theirs).records[i];
        if (isOurs && !StoreData(ours.data, theirs.data, record)) return false;
        merged.push_back(record);
    }
    return merged.empty() ? ReplaceFile(versions.theirs + table, "") : SaveRecordTable(merged, versions.theirs + table);
}

}  // namespace

void RegisterObjectMerge() {
    SetServerFileMerger("client.idb", [](const std::string& table, const FileVersions& versions, Disputes& disputes) {
        return MergeObjects<ClientObjectRecord>(table, nullptr, versions, disputes);
    });
    SetServerFileMerger("client.sdb", [](const std::string& table, const FileVersions& versions, Disputes& disputes) {
        return MergeObjects<ShapeRecord>(table, ".crd", versions, disputes);
    });
    SetServerFileMerger("client.tdb", [](const std::string& table, const FileVersions& versions, Disputes& disputes) {
        return MergeObjects<TextLabelRecord>(table, ".ttx", versions, disputes);
    });
}
