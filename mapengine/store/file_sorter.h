// Sorts a file of records on the disk, whatever its size, in a fixed amount of memory.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

using RecordLength = std::function<uint32_t(const uint8_t* record)>;
using RecordCompare = std::function<int(const uint8_t* a, const uint8_t* b)>;  // answers like strcmp
using SortProgress = std::function<void(const std::string& text)>;

// The header stays in front. Without `length` every record has `recordSize` bytes; with it none has more.
// `progress` may be empty. Duplicates are records of the same bytes.
// False, with the file as it was, when it is missing, ends in part of a record, or the result cannot be written.
// The sorted file takes the place of the old one, so close the file first.
bool SortFile(const std::string& path, uint32_t headerSize, uint32_t recordSize, const RecordLength& length,
              const RecordCompare& compare, const SortProgress& progress = {}, bool dropDuplicates = false);
