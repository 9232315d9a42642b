// mapwriter: turns a town in text form into a map in a data folder of the program.
#include <cstdio>
#include <stdexcept>

#include "base/files.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "samples/mapwriter/map_writer.h"

int main(int argc, char** argv) {
    const std::string version = argc >= 4 ? argv[3] : "3";
    if (argc < 3 || argc > 5 || (version != "2" && version != "3")) {
        std::fputs(
            "usage: mapwriter TOWN DATA-FOLDER [2|3 [NAME]]\n"
            "Reads TOWN.streets, .areas and .places, writes a map of version 3 or 2 and adds it to the map list.\n"
            "Addresses end with the name of their map, which is that of TOWN unless NAME is given.\n",
            stderr);
        return 2;
    }
    try {
        const std::string source = PathFromArgument(argv[1]), folder = PathFromArgument(argv[2]);
        const Town town = ReadTown(source);
        if (!CreateDirectory(folder) || !SetCurrentDirectory(folder))
            throw std::runtime_error("cannot enter " + folder);
        InstallMap(town, argc == 5 ? FromUtf8(argv[4]) : FileNamePart(source), std::stoi(version));
        InstallPlaces(town.places);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "mapwriter: %s\n", ToUtf8(error.what()).c_str());
        return 1;
    }
}
