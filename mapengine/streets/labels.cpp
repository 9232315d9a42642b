// Chooses the stretch of each street that carries its label.
#include "mapengine/streets/labels.h"

#include <cstdlib>

#include "base/text.h"
#include "mapengine/legend.h"
#include "mapengine/streets/markers.h"

namespace {

// The middles of the labels of classes 1 to 6 keep this far from each other and from the edges of the window.
constexpr int kLabelSpacing = 10;

bool IsLabelWorthy(int streetClass) {
    return streetClass != kPathClass && streetClass != kRailwayClass;
}

bool IsOneOf(std::string_view word, std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view other) { return EqualsNoCase(word, other); });
}

bool SameStretch(const StreetLabelEntry& a, const StreetLabelEntry& b) {
    return (a.from == b.from && a.to == b.to) || (a.from == b.to && a.to == b.from);
}

}  // namespace

bool IsRouteShield(std::string_view name, int streetClass, MapVersion version) {
    if (name.empty() || RoadShieldSize(streetClass).cx == 0) return false;
    if (version == MapVersion::Three && (IsHebrewLetter(name.front()) || name.find(',') != name.npos)) return false;
    const std::string_view lastWord = name.substr(name.find_last_of(version == MapVersion::Two ? " -" : " ") + 1);
    if (name.find_first_of("0123456789") != name.npos) return !IsOneOf(lastWord, {"St", "Av", "Ave"});
    return IsOneOf(lastWord, {"PKWY", "EXWY", "TPKE"});
}

StreetLabelCollector::StreetLabelCollector(MapVersion version, const std::string& basePath,
                                           const StreetDrawing& drawing)
    : basePath_(basePath), drawing_(drawing) {
    while (node_ < gStreetLabelCache.size() && !Node()) ++node_;
    if (!drawing.names) return;
    if (!Node()) gStreetLabelCache.emplace_back();
    const MapFile names = OpenMapFile(basePath + (version == MapVersion::Two ? ".nam" : ".names"));
    gStreetLabelCache[node_] = {drawing.window, basePath, version, names, {drawing.width, drawing.height}};
}

StreetLabelCollector::~StreetLabelCollector() {
    if (Node() && Node()->entries.empty()) gStreetLabelCache.erase(gStreetLabelCache.begin() + node_);
}

StreetLabelNode* StreetLabelCollector::Node() {
    if (node_ >= gStreetLabelCache.size()) return nullptr;
    StreetLabelNode& node = gStreetLabelCache[node_];
    return node.window == drawing_.window && node.basePath == basePath_ ? &node : nullptr;
}

bool StreetLabelCollector::Wants(uint32_t nameOffset, int streetClass, bool shieldsOnly) {
    const StreetLabelNode* node = Node();
    if (!node || nameOffset == 0) return false;
    if (!shieldsOnly) return true;
    return IsLabelWorthy(streetClass) &&
           IsRouteShield(StreetNameAt(node->names.Bytes(), nameOffset), streetClass, node->version);
}

bool StreetLabelCollector::HasRoomFor(const StreetLabelEntry& label, const StreetLabelEntry* replaced) const {
    const POINT middle = label.Middle();
    if (middle.x < kLabelSpacing || middle.x > drawing_.width - kLabelSpacing) return false;
    if (middle.y < kLabelSpacing || middle.y > drawing_.height - kLabelSpacing) return false;
    const auto isInTheWay = [&](const StreetLabelEntry& other) {
        return &other != replaced && other.streetClass != kPathClass &&
               std::abs(other.Middle().x - middle.x) < kLabelSpacing &&
               std::abs(other.Middle().y - middle.y) < kLabelSpacing;
    };
    return std::ranges::none_of(gStreetLabelCache, [&](const StreetLabelNode& node) {
        return node.window == drawing_.window && std::ranges::any_of(node.entries, isInTheWay);
    });
}

void StreetLabelCollector::AddStreetLabel(const StreetLabelEntry& label) {
    StreetLabelNode* node = Node();
    if (!node) return;
    std::vector<StreetLabelEntry>& entries = node->entries;
    const auto placeOfName = [&] {
        return std::ranges::lower_bound(entries, label.nameOffset, {}, &StreetLabelEntry::nameOffset);
    };
    const auto place = placeOfName();
    StreetLabelEntry* replaced = place != entries.end() && place->nameOffset == label.nameOffset ? &*place : nullptr;
    const bool worthy = IsLabelWorthy(label.streetClass);
    const bool full = !replaced && entries.size() >= kMaxStreetLabels;

    if (replaced && (!drawing_.names || label.SquaredLength() <= replaced->SquaredLength())) return;
    if (worthy ? !HasRoomFor(label, replaced) : full) return;
    if (node->version == MapVersion::Two &&
        std::ranges::any_of(entries, [&](const StreetLabelEntry& other) { return SameStretch(other, label); })) {
        return;
    }
    if (replaced) {
        *replaced = label;
        return;
    }
    if (full) {
        const auto least = std::ranges::find(entries, kPathClass, &StreetLabelEntry::streetClass);
        if (least == entries.end()) return;
        entries.erase(least);
    }
    entries.insert(placeOfName(), label);
}

void ClearCollectedLabels(MapVersion version, HWND window) {
    std::erase_if(gStreetLabelCache,
                  [&](const StreetLabelNode& node) { return node.window == window && node.version == version; });
}
