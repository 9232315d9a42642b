// Which control of a window stands for which bytes of a message. A unit reports its settings in the layout in which it
// takes them, so one table serves both ways:
//
//     constexpr Field kDelays[] = {U16Field(1206, 10).WhenEmpty(15), U16Field(1207, 12), CheckField(1191, 14, 0)};
//     FillForm(page, kDelays, report);
//     if (ReadForm(page, kDelays, command)) SendNow(track, command);
#pragma once

#include <span>

#include "model/unit_message.h"
#include "platform/types.h"

struct Field {
    enum Kind : uint8_t { Number, Check, Choice, Text, Address };

    Kind kind;
    int control;
    size_t offset;
    int firstBit = 0;
    int width = 0;  // in bits; of a text in bytes

    // What is stored. A typed number outside the limits becomes the nearer one, and a text is cut at `most`.
    int64_t least = 0, most = 0, whenEmpty = 0;

    // What is shown: the stored number times `scale`, plus `bias`.
    double scale = 1;
    int bias = 0;
    const char* format = "%d";
    bool roundsDown = true;
    bool optional = false;  // a stored 0 leaves the control as it is; an address may be left out

    template <class Value>
    constexpr Field With(Value Field::*member, Value value) const {
        Field changed = *this;
        changed.*member = value;
        return changed;
    }
    constexpr Field WhenEmpty(int64_t stored) const { return With(&Field::whenEmpty, stored); }
    constexpr Field Between(int64_t from, int64_t to) const { return With(&Field::least, from).With(&Field::most, to); }
    constexpr Field Plus(int shownMore) const { return With(&Field::bias, shownMore); }
    constexpr Field ShownAs(const char* text) const { return With(&Field::format, text); }
    constexpr Field Optional() const { return With(&Field::optional, true); }
    // What is typed becomes the nearest step, or with RoundedDown the one below.
    constexpr Field InStepsOf(double step, const char* text) const {
        return With(&Field::scale, step).With(&Field::roundsDown, false).ShownAs(text);
    }
    constexpr Field RoundedDown() const { return With(&Field::roundsDown, true); }
};

// Numbers are little-endian; bits are counted from the lowest of the byte at `offset`.
constexpr Field BitsField(int control, size_t offset, int firstBit, int bits) {
    return {Field::Number, control, offset, firstBit, bits, 0, (int64_t{1} << bits) - 1};
}
constexpr Field SignedField(int control, size_t offset, int bits) {
    return BitsField(control, offset, 0, bits).Between(-(int64_t{1} << (bits - 1)), (int64_t{1} << (bits - 1)) - 1);
}
constexpr Field U8Field(int control, size_t offset) {
    return BitsField(control, offset, 0, 8);
}
constexpr Field U16Field(int control, size_t offset) {
    return BitsField(control, offset, 0, 16);
}
constexpr Field U32Field(int control, size_t offset) {
    return BitsField(control, offset, 0, 32);
}
constexpr Field CheckField(int control, size_t offset, int bit) {
    return {Field::Check, control, offset, bit, 1, 0, 1};
}
// The index of a combo box's selection.
constexpr Field ChoiceField(int control, size_t offset, int firstBit = 0, int bits = 8) {
    return {Field::Choice, control, offset, firstBit, bits, 0, (int64_t{1} << bits) - 1};
}
// The last byte is kept for the terminator.
constexpr Field TextField(int control, size_t offset, int bytes) {
    return {Field::Text, control, offset, 0, bytes, 0, bytes - 1};
}
constexpr Field AddressField(int control, size_t offset) {
    return {Field::Address, control, offset, 0, 32};
}

using FieldTable = std::span<const Field>;

void FillForm(HWND window, FieldTable fields, UnitMessageView report);
// For a window that asks the unit while it opens: what the operator has entered before the answer stays.
void FillRest(HWND window, FieldTable fields, UnitMessageView report);

// Changes only the bits of the fields. At a wrong address, and at a number that is none, it tells the operator, leaves
// the focus there and returns false.
bool ReadForm(HWND window, FieldTable fields, UnitMessage& command);

// A command that has nothing but these fields, of which none is an address or a number.
UnitMessage FormCommand(HWND window, FieldTable fields, uint8_t type, size_t length);

// Lets the operator type no more into the text fields than they carry.
void LimitForm(HWND window, FieldTable fields);

// The stored number of one field.
int64_t StoredValue(const Field& field, UnitMessageView message);
void StoreValue(const Field& field, UnitMessage& message, int64_t value);  // within the field's limits

// Whether the control holds a number and nothing else, or is empty or disabled. CheckNumber also tells the operator,
// and leaves the focus there.
bool HoldsNumber(HWND window, int control);
bool CheckNumber(HWND window, int control);

// The whole number that a control begins with, brought within the limits; 0 without one.
int64_t TypedNumber(HWND window, int control, int64_t least, int64_t most);
bool IsFilled(HWND window, int control);
