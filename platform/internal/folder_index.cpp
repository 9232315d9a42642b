// Every new file is first looked for in all spellings. Reading a folder of ten thousand files each time would make
// that quadratic, so its names are kept and the kernel tells us what changes.
#include "platform/internal/folder_index.h"

#include <dirent.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <unordered_map>

namespace platform {
namespace {

// Small folders are read again each time; only large ones are worth one of the user's few inotify instances.
constexpr size_t kLargeFolder = 64;

using Names = std::unordered_multimap<std::string, std::string>;  // by lower-case name

struct Indexes {
    std::mutex mutex;
    pid_t process = 0;
    int notifier = -1;
    std::map<std::string, int> watchOfFolder;
    std::map<int, Names> namesOfWatch;

    void Forget() {
        if (notifier >= 0) close(notifier);
        notifier = -1;
        watchOfFolder.clear();
        namesOfWatch.clear();
    }
};

std::string Lower(std::string name) {
    for (char& letter : name)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return name;
}

Names ReadNames(const std::string& folder) {
    Names names;
    for (const std::string& name : ListFolder(folder)) names.emplace(Lower(name), name);
    return names;
}

void Apply(const inotify_event& event, Names& names) {
    const std::string name = event.name, key = Lower(name);
    for (auto [entry, end] = names.equal_range(key); entry != end;)
        entry = entry->second == name ? names.erase(entry) : std::next(entry);
    if (event.mask & (IN_CREATE | IN_MOVED_TO)) names.emplace(key, name);
}

void CatchUp(Indexes& indexes) {
    // A forked child must not take its parent's events.
    if (indexes.process != getpid()) indexes.Forget();
    indexes.process = getpid();
    alignas(inotify_event) char events[8192];
    for (ssize_t size; indexes.notifier >= 0 && (size = read(indexes.notifier, events, sizeof events)) > 0;)
        for (ssize_t at = 0; at < size;) {
            const auto& event = *reinterpret_cast<const inotify_event*>(events + at);
            if (event.len == 0) return indexes.Forget();  // events were lost, or a folder itself went away
            Apply(event, indexes.namesOfWatch[event.wd]);
            at += sizeof event + event.len;
        }
}

void Keep(Indexes& indexes, const std::string& folder) {
    if (indexes.notifier < 0) indexes.notifier = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    const int watch =
        inotify_add_watch(indexes.notifier, folder.c_str(), IN_CREATE | IN_DELETE | IN_MOVE | IN_MOVE_SELF);
    if (watch < 0) return;
    indexes.watchOfFolder[folder] = watch;
    indexes.namesOfWatch[watch] = ReadNames(folder);
}

std::string Lookup(const Names& names, const std::string& name) {
    std::string found = name;
    for (auto [entry, end] = names.equal_range(Lower(name)); entry != end; ++entry)
        if (found = entry->second; found == name) break;
    return found;
}

}  // namespace

std::vector<std::string> ListFolder(const std::string& folder) {
    std::vector<std::string> names;
    DIR* directory = opendir(folder.c_str());
    if (!directory) return names;
    while (const dirent* entry = readdir(directory))
        if (const std::string_view name = entry->d_name; name != "." && name != "..") names.emplace_back(name);
    closedir(directory);
    return names;
}

std::string NameInFolder(const std::string& folder, const std::string& name) {
    static Indexes& indexes = *new Indexes;  // files are still opened while the program ends
    const std::lock_guard lock(indexes.mutex);
    CatchUp(indexes);
    if (const auto watch = indexes.watchOfFolder.find(folder); watch != indexes.watchOfFolder.end())
        return Lookup(indexes.namesOfWatch[watch->second], name);
    const Names names = ReadNames(folder);
    if (names.size() >= kLargeFolder) Keep(indexes, folder);
    return Lookup(names, name);
}

}  // namespace platform
