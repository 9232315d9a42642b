// The records that a client adds to a unit's list, laid out by the kind of the list.
#include <cmath>
#include <functional>

#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/points/named_points.h"
#include "model/field_escape.h"
#include "model/track_types.h"
#include "shell/view/main_map.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/lists/requests.h"
#include "unitcommands/unit_command.h"

namespace {

// Writes one field of the request into the record; false refuses the request.
using Packer = std::function<bool(const std::string& field, UnitMessage& record)>;

// The low bytes of a number within the limits. Those of a byte may share it with others.
Packer Number(const char* format, size_t offset, size_t bytes, int64_t least = INT64_MIN, int64_t most = INT64_MAX,
              int shift = 0) {
    return [=](const std::string& field, UnitMessage& record) {
        int64_t value = 0;
        if (Scan(field, format, value) != 1 || value < least || value > most) return false;
        for (size_t i = 0; i < bytes; ++i) record[offset + i] |= uint64_t(value) << shift >> 8 * i;
        return true;
    };
}
Packer Byte(size_t offset, int most = 255, int shift = 0) {
    return Number("%hd", offset, 1, 0, most, shift);
}
Packer SignedByte(size_t offset) {
    return Number("%hd", offset, 1, INT16_MIN, 255);
}
Packer I16(size_t offset) {
    return Number("%hd", offset, 2);
}
Packer U16(size_t offset) {
    return Number("%hu", offset, 2);
}
Packer I32(size_t offset) {
    return Number("%ld", offset, 4);
}
Packer U32(size_t offset) {
    return Number("%lu", offset, 4);
}

Packer Halved(size_t offset) {
    return [=](const std::string& field, UnitMessage& record) {
        int value = 0;
        if (Scan(field, "%hd", value) != 1) return false;
        record[offset] = value / 2;
        return true;
    };
}

Packer Heading(size_t offset) {
    return [=](const std::string& field, UnitMessage& record) {
        int degrees = 0;
        if (Scan(field, "%d", degrees) != 1 || degrees < -1 || degrees > 359) return false;
        record[offset] = degrees < 0 ? 0xFF : degrees / 2;
        return true;
    };
}

Packer Real(size_t offset, int32_t (*convert)(double), double least = -HUGE_VAL, double below = HUGE_VAL) {
    return [=](const std::string& field, UnitMessage& record) {
        double value = 0;
        if (Scan(field, "%lf", value) != 1 || value < least || value >= below) return false;
        PutField<int32_t>(record, offset, convert(value));
        return true;
    };
}
Packer Latitude(size_t offset) {
    return Real(offset, DmsToLatitude);
}
Packer Longitude(size_t offset) {
    return Real(offset, DmsToLongitude);
}
constexpr double kMoneyLimit = 9'999'999.995;
Packer Money(size_t offset, double least) {
    return Real(
        offset, [](double value) { return NearestInt(value * 100); }, least, kMoneyLimit);
}

Packer Text(size_t offset, size_t width, void (*put)(UnitMessage&, size_t, std::string_view, size_t) = PutDisplayText) {
    return [=](const std::string& field, UnitMessage& record) {
        put(record, offset, field, width);
        return true;
    };
}

// An escaped zero ends the field.
std::string Unescaped(std::string_view field) {
    return UnescapeField(field).c_str();
}
void PutEscapedText(UnitMessage& record, size_t offset, std::string_view text, size_t width) {
    PutDisplayText(record, offset, Unescaped(text), width);
}

Packer Word(size_t offset, size_t most) {
    return [=](const std::string& field, UnitMessage& record) {
        std::string word;
        if (Scan(field, "%s", word) != 1) return false;
        PutText(record, offset, word, most);
        return true;
    };
}

Packer YesOrNo(size_t offset, int bit) {
    return [=](const std::string& field, UnitMessage& record) {
        if (field.empty() || !IsOneOf(field[0], "YyNn")) return false;
        record[offset] |= IsOneOf(field[0], "Yy") << bit;
        return true;
    };
}

// Departure, arrival or both; any other letter stays 0.
Packer StopLetter(size_t offset) {
    return [=](const std::string& field, UnitMessage& record) {
        if (field.size() != 1) return false;
        record[offset] = std::string_view("DAB").find(ToUpperCase(field)) + 1;
        return true;
    };
}

struct Layout {
    std::vector<int> kinds;
    int mostRecords;
    size_t size;
    std::vector<Packer> fields;
};

constexpr int kMapPointsKind = 19;

const std::vector<Layout>& Layouts() {
    static const std::vector<Layout> layouts = {
        {{1}, 20, 28, {I32(24), Text(0, 20), Text(22, 2, PutText), Text(21, 1, PutText)}},
        {{2, 3, 5, 8}, 20, 22, {Byte(21), Text(0, 20)}},
        {{4}, 10, 32, {Byte(9), Text(0, 8), Text(10, 20), Byte(31, 2)}},
        {{7}, 10, 40, {I16(0), Text(2, 27), Byte(30), Money(32, 0), I32(36)}},
        {{9, 10, 13}, 20, 24, {Byte(21), Text(0, 20), Byte(22)}},
        {{11}, 20, 24, {SignedByte(21), Text(0, 20), I16(22)}},
        {{12}, 10, 32, {Byte(0), Text(1, 30), Byte(31)}},
        {{14}, 10, 40, {Byte(0), Text(1, 39)}},
        {{15}, 20, 24, {Byte(21), Text(0, 20), Byte(22), Byte(23)}},
        {{16}, 10, 40, {I16(0), Text(2, 27), Byte(30), Money(32, -kMoneyLimit), I32(36), Byte(31, 9)}},
        {{17}, 20, 26, {SignedByte(21), Text(0, 20), I32(22)}},
        {{18}, 10, 32, {Byte(9), Text(0, 8), Text(10, 20), Byte(31, 2), Byte(31, 1, 2)}},
        {{kMapPointsKind},
         20,
         18,
         {I16(0), Latitude(2), Longitude(6), Halved(10), Halved(11), Halved(12), Halved(13), Halved(14), Halved(15),
          Halved(16), Halved(17)}},
        {{20}, 20, 34, {I32(0), Latitude(4), Longitude(8), Word(12, 21)}},
        {{22}, 20, 56, {Number("%lu", 0, 1), Text(4, 8), Text(13, 10), Text(24, 10), Text(35, 20)}},
        {{23}, 20, 56, {U16(0), U32(2), U32(6), Text(10, 3), YesOrNo(14, 0), YesOrNo(14, 1), Text(15, 40)}},
        {{24}, 20, 16, {U32(0), Latitude(4), Longitude(8), U16(12), Heading(14)}},
        {{25}, 20, 18, {U32(0), Latitude(4), Longitude(8), U16(12), Heading(14), Heading(15), StopLetter(16)}},
        {{26}, 16, 44, {U16(0), Text(4, 8, PutText), Text(13, 30, PutEscapedText)}},
    };
    return layouts;
}

void ShowPointsOnMap(const UnitMessageView& command, size_t recordSize) {
    constexpr COLORREF kRed = 255;
    constexpr int kSymbol = 30;
    for (size_t at = kUnitListHeader; at < command.size(); at += recordSize)
        AddNamedPointToLayer(kRed, kSymbol, command.i32(at + 2), command.i32(at + 6), Format("%hd", command.i16(at)));
    RedrawMap();
}

}  // namespace

bool SendUnitListAddCommand(const UnitListRequest& request) {
    const auto layout =
        std::ranges::find_if(Layouts(), [&](const Layout& row) { return std::ranges::count(row.kinds, request.kind); });
    int count = 0, used = 0;
    if (layout == Layouts().end() || Scan(request.rest, ",%hd%n", count, used) != 1) return false;
    // What stands before the first comma is no field.
    const std::vector<std::string> fields = SplitFields(request.rest.substr(used));
    if (count < 1 || count > layout->mostRecords || fields.size() != 1 + count * layout->fields.size()) return false;

    UnitMessage command = UnitListCommand(request, kListAdd, count);
    for (auto field = fields.begin() + 1; field != fields.end();) {
        UnitMessage record(layout->size);
        for (const Packer& pack : layout->fields)
            if (!pack(Unescaped(*field++), record)) return false;
        command.insert(command.end(), record.begin(), record.end());
    }
    SendToUnit(request.track, command);
    if (request.kind == kMapPointsKind) ShowPointsOnMap(command, layout->size);
    return true;
}
