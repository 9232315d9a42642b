// A file managed like a heap: callers get blocks of any length, keep their positions, and give them back.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>

#include "platform/file.h"

// For reading and writing; false when it can be neither opened nor made.
File OpenOrCreateDataFile(const std::string& path);

// Makes it an empty heap.
bool ResetDataFile(File& file);

// The position of room for so many bytes, where the file then stands; 0 when the file cannot be written.
uint32_t AllocDataBlock(File& file, uint32_t length);

// A new block with these bytes in it; 0 when that fails.
uint32_t StoreDataBlock(File& file, std::string_view bytes);

// A position that cannot be a block's is ignored.
void FreeDataBlock(File& file, uint32_t position);

// Frees every block but those at these positions; 0 stands for none. Nothing is done when they cannot all be blocks.
void FreeDataBlocksExcept(File& file, const std::set<uint32_t>& positions);

// Texts are stored with a NUL behind them. Reading gives at most `limit` bytes, and nothing for position 0.
uint32_t StoreDataText(File& file, const std::string& text);
std::string ReadDataText(const File& file, uint32_t position, size_t limit);

// Tells the operator of a file whose blocks overlap; a message box unless it is replaced.
extern void (*gReportDataFileFault)(const std::string& text);
