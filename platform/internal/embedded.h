// The files of resources/, compiled into the program.
#pragma once

namespace platform {

struct EmbeddedFile {
    const char* name;  // relative to resources/; null ends the table
    const char* begin;
    const char* end;
};

extern const EmbeddedFile kEmbeddedFiles[];

}  // namespace platform
