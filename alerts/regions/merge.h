// Puts together what two operators have changed in the same regions at the same time.
#pragma once

#include "alerts/regions/record.h"
#include "gateway/files/merge.h"

// Their version with our changes. What both have changed, such as the shape, is disputed.
AlertRegion MergeRegion(const AlertRegion& before, const AlertRegion& ours, const AlertRegion& theirs,
                        Disputes& disputes);

// A FileMerger. Each set lies in its folder as "alerts".
bool MergeRegionSets(const std::string& table, const FileVersions& versions, Disputes& disputes);
