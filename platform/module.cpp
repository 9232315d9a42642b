// Shared libraries, loaded by file name.
#include "platform/module.h"

#include <dlfcn.h>
#include <link.h>

#include "platform/file.h"
#include "platform/internal/handle_table.h"

namespace {

struct Module {
    void* library;
};

platform::HandleTable<HMODULE, Module> gModules;

// The loader may end the program at a library that was copied only in part. The table of its sections comes last.
bool IsWhole(TextArg path) {
    const auto library = ReadWholeFile(path);
    ElfW(Ehdr) header{};
    if (!library || library->copy(reinterpret_cast<char*>(&header), sizeof header) < sizeof header) return false;
    return header.e_shoff + size_t{header.e_shnum} * header.e_shentsize <= library->size();
}

}  // namespace

HMODULE LoadLibrary(TextArg path) {
    if (!IsWhole(path)) return nullptr;
    void* library = dlopen(NativePath(path).c_str(), RTLD_NOW | RTLD_LOCAL);
    return library ? gModules.Add(std::make_shared<Module>(library)) : nullptr;
}

void* GetProcAddress(HMODULE module, TextArg name) {
    const auto found = gModules.Find(module);
    void* address = found ? dlsym(found->library, name.chars) : nullptr;
    void *own = nullptr, *home = nullptr;
    Dl_info info;
    if (!address || dlinfo(found->library, RTLD_DI_LINKMAP, &own) != 0 ||
        !dladdr1(address, &info, &home, RTLD_DL_LINKMAP))
        return nullptr;
    return home == own ? address : nullptr;
}

void FreeLibrary(HMODULE module) {
    if (const auto found = gModules.Find(module)) dlclose(found->library);
    gModules.Remove(module);
}
