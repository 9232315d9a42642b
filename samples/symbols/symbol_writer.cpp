// Makes the program's symbol and pattern libraries from pictures drawn in text.
#include "samples/symbols/symbol_writer.h"

#include <stdexcept>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "platform/file.h"

namespace {

struct Picture {
    int code = 0;
    std::vector<std::string> rows{};
};

std::vector<Picture> ReadPictures(std::string_view text) {
    std::vector<Picture> pictures;
    for (std::string line; ReadTextLine(text, line);) {
        if (line.empty() || line[0] == ';') continue;
        if (int code = 0; Scan(line, "%d", code) == 1) {
            pictures.push_back({code});
            continue;
        }
        if (pictures.empty() || line.size() > UINT8_MAX) throw std::runtime_error("not a row of a picture: " + line);
        std::vector<std::string>& rows = pictures.back().rows;
        rows.push_back(line);
        if (line.size() != rows[0].size() || rows.size() > UINT8_MAX)
            throw std::runtime_error("this row does not fit: " + line);
    }
    return pictures;
}

}  // namespace

void WritePictureLibrary(const std::string& text, const std::string& indexPath) {
    ByteWriter index, data;
    data.U8(0);  // offset 0 marks an empty record
    for (const Picture& picture : ReadPictures(text)) {
        const size_t width = picture.rows.empty() ? 0 : picture.rows[0].size();
        index.U32(data.Size()).U8(width).U8(picture.rows.size()).Zeros(2).U8(picture.code);
        for (const std::string& row : picture.rows) {
            for (size_t x = 0; x < width; ++x) {
                if (x % 8 == 0) data.U8(0);
                if (row[x] == '#') data.bytes.back() |= 0x80 >> x % 8;
            }
        }
    }
    if (!ReplaceFile(indexPath, AsText(index.bytes)) || !ReplaceFile(indexPath + ".dat", AsText(data.bytes)))
        throw std::runtime_error("cannot write " + indexPath);
}

void InstallPictureLibraries(const std::string& sourceFolder, const std::string& dataFolder) {
    for (const std::string name : {"/symbols", "/patterns"}) {
        const std::optional<std::string> text = ReadWholeFile(sourceFolder + name + ".txt");
        if (!text) throw std::runtime_error("cannot read " + sourceFolder + name + ".txt");
        WritePictureLibrary(*text, dataFolder + name);
    }
}
