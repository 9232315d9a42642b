// Maps files into memory, and survives the signal that touching a lost page of one raises.
#include "platform/file_view.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>

#include "platform/file.h"

namespace {

// Sizes by address. The signal comes from a reader of a view, so never while this changes.
auto& gViews = *new std::map<uintptr_t, size_t>;  // views are still let go while the program ends
struct sigaction gActionBefore;
const uintptr_t kPageSize = sysconf(_SC_PAGESIZE);

void OnBusError(int, siginfo_t* info, void*) {
    const auto address = reinterpret_cast<uintptr_t>(info->si_addr), page = address - address % kPageSize;
    auto view = gViews.upper_bound(address);
    if (view != gViews.begin() && (--view, address < view->first + view->second)) {
        void* zeros = mmap(reinterpret_cast<void*>(page), view->first + view->second - page, PROT_READ,
                           MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED, -1, 0);
        if (zeros != MAP_FAILED) return;
    }
    sigaction(SIGBUS, &gActionBefore, nullptr);  // not ours: it comes again at once, and takes its usual course
}

bool CatchBusErrors() {
    struct sigaction action {};
    action.sa_sigaction = OnBusError;
    action.sa_flags = SA_SIGINFO;
    return sigaction(SIGBUS, &action, &gActionBefore) == 0;
}

void Unmap(const std::string_view* view) {
    gViews.erase(reinterpret_cast<uintptr_t>(view->data()));
    munmap(const_cast<char*>(view->data()), view->size());
    delete view;
}

}  // namespace

std::shared_ptr<const std::string_view> MapViewOfFile(TextArg path) {
    static const bool guarded = CatchBusErrors();
    const int descriptor = guarded ? open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC) : -1;
    if (descriptor < 0) return nullptr;
    struct stat status {};
    fstat(descriptor, &status);
    void* start = mmap(nullptr, status.st_size, PROT_READ, MAP_SHARED, descriptor, 0);
    close(descriptor);
    if (start == MAP_FAILED) return nullptr;
    gViews[reinterpret_cast<uintptr_t>(start)] = status.st_size;
    return {new std::string_view(static_cast<const char*>(start), status.st_size), Unmap};
}
