// A map's legend while it is being edited: its table, and the names of its street types in the ".lgt" file beside it.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "mapengine/legend.h"

inline constexpr size_t kMaxTypeName = 79;

// What stands for "no colour".
COLORREF NoLegendColour();

class EditedLegend {
public:
    enum class Failure { None, Table, Names };
    Failure Load(const std::string& path);

    const StreetStyleRecord& Style(int type) const { return styles_[type]; }
    const std::string& Name(int type) const { return names_[type]; }

    // A new colour that is not of the palette turns a short table into a long one.
    void SetStyle(int type, const StreetStyleRecord& style);
    void SetName(int type, const std::string& name);

    // After a failure, or a crash at any step, the table on the disk still has its own names.
    bool Save();

private:
    bool IsShort() const;
    void ConvertLegendToLongLayout();
    void Encode(int type);

    std::string path_;
    std::string bytes_;  // the types that are not edited keep theirs
    std::vector<StreetStyleRecord> styles_;
    std::vector<std::string> names_;
    std::map<int, uint32_t> renamed_;  // with the position of the old name
};
