// The four files of a set of regions:
//
//     <set>.adb  the table of AlertRegionRecord      <set>.crd  heap file of their points
//     <set>.nam  lines "name,display name,"          <set>.dat  heap file of the names of their sounds, 180 bytes each
#pragma once

#include <map>
#include <optional>

#include "alerts/regions/record.h"

struct RegionSet {
    std::vector<AlertRegion> regions;
    std::map<std::string, std::string> displayNames;  // may also name regions that only units hold
};

// `base` is the path of the files without their extension. Missing files are an empty set; a damaged table is none.
// A region whose points are missing, or do not fit the box of its record, has none.
std::optional<RegionSet> ReadRegionSet(const std::string& base);

// What becomes of the blocks that `stored` does not name: an older table elsewhere may still need them.
enum class OldBlocks { Reuse, Keep };

// Makes the files, which hold `stored`, hold `regions` instead, and returns the set as it is then. After a failure,
// or a crash at any moment, the table is either the old or the new one, with all its points and sounds.
std::optional<RegionSet> WriteRegionSet(const std::string& base, const RegionSet& stored,
                                        std::vector<AlertRegion> regions, OldBlocks oldBlocks = OldBlocks::Reuse);

void DeleteRegionSet(const std::string& base);
