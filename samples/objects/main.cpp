// objectwriter: gives a stand-in server the files "client.*", from a text in the form of objects.txt.
#include <cstdio>

#include "platform/file.h"
#include "samples/objects/object_writer.h"

int main(int argc, char** argv) {
    if (argc == 3 && WriteMapObjects(PathFromArgument(argv[1]), PathFromArgument(argv[2]))) return 0;
    std::fputs(argc == 3 ? "objectwriter: cannot read or write the objects\n"
                         : "usage: objectwriter OBJECTS.txt SERVER-FILES-FOLDER\n",
               stderr);
    return 1;
}
