// alertwriter: gives a stand-in server its alert regions, and a data folder its sounds.
#include <cstdio>
#include <exception>

#include "platform/file.h"
#include "platform/resource.h"
#include "samples/alerts/alert_writer.h"

int main(int argc, char** argv) {
    if (argc != 4) {
        std::fputs("usage: alertwriter REGIONS.txt SERVER-FILES-FOLDER DATA-FOLDER\n", stderr);
        return 2;
    }
    try {
        InstallAlertRegions(PathFromArgument(argv[1]), PathFromArgument(argv[2]));
        InstallSounds(PathFromArgument(argv[3]));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "alertwriter: %s\n", ToUtf8(error.what()).c_str());
        return 1;
    }
}
