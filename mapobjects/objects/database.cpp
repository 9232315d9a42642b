// Opens and writes the files of an object database. A data file is only added to while a table on the disk or on the
// server may name its blocks, and it is replaced before its table: whenever the work stops, the two fit.
#include "mapobjects/objects/database.h"

#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "mapengine/store/heap_file.h"
#include "mapobjects/objects/document_name.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"

bool IsServerDocument() {
    return EqualsNoCase(GetFullPathName(WithoutExtension(gObjectFilePath)),
                        GetFullPathName(WithoutExtension(kServerDocument)));
}

std::string ObjectFiles::TablePath() const {
    return WithoutExtension(gObjectFilePath) + '.' + kind_.table;
}

std::string ObjectFiles::DataPath() const {
    return WithoutExtension(gObjectFilePath) + '.' + kind_.data;
}

bool ObjectFiles::IsSaveWanted() const {
    return open_ && changed_ && OfferSaveObjectDb(kind_.table);
}

bool ObjectFiles::DeleteFiles() const {
    DeleteFile(TablePath());
    if (FileExists(TablePath())) return false;
    if (kind_.data) DeleteFile(DataPath());
    return true;
}

bool ObjectFiles::OpenData() {
    writtenTo_ = TablePath();
    if (!kind_.data) return true;
    DeleteFile(kind_.workingCopy);
    if (!FileExists(DataPath()) || CopyFile(DataPath(), kind_.workingCopy))
        data = OpenOrCreateDataFile(kind_.workingCopy);
    if (!data) NoteNotWritten(kind_.workingCopy);
    return bool(data);
}

void ObjectFiles::CloseFiles() {
    if (data) DeleteFile(kind_.workingCopy);
    data.Close();
    open_ = changed_ = unwritten_ = false;
}

bool ObjectFiles::HasLengthOf(size_t count, size_t recordSize) const {
    const auto file = GetFileInfo(TablePath());
    return !file || file->size == 0 || file->size == i64(sizeof(uint32_t) + count * recordSize);
}

void ObjectFiles::ReportDamage() {
    CloseFiles();
    const std::string text =
        Translate("%s is damaged or cannot be read. It is left as it is, and what it holds is not shown.");
    PostMainWindowText(Format(text, FileNamePart(TablePath())), MB_ICONEXCLAMATION);
}

bool ObjectFiles::MayReuseBlocks() const {
    return IsWritten() && (!IsServerDocument() || IsSameAsOnServer(FileNamePart(TablePath())));
}

bool ObjectFiles::Write(const void* records, size_t count, size_t recordSize) {
    if (IsServerDocument()) MarkServerFileChanged(FileNamePart(TablePath()));
    const bool written = count == 0 ? DeleteFiles()
                                    : (!kind_.data || CopyFile(kind_.workingCopy, DataPath())) &&
                                          WriteTableFile(TablePath(), records, count, recordSize);
    if (!written) return false;
    unwritten_ = false;
    writtenTo_ = TablePath();
    return true;
}
