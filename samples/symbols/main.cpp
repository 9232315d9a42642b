// symbolwriter: turns pictures drawn in text into the symbol and pattern libraries of a data folder.
#include <cstdio>
#include <exception>

#include "platform/file.h"
#include "platform/resource.h"
#include "samples/symbols/symbol_writer.h"

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fputs("usage: symbolwriter SOURCE-FOLDER DATA-FOLDER\nReads symbols.txt and patterns.txt.\n", stderr);
        return 2;
    }
    try {
        InstallPictureLibraries(PathFromArgument(argv[1]), PathFromArgument(argv[2]));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "symbolwriter: %s\n", ToUtf8(error.what()).c_str());
        return 1;
    }
}
