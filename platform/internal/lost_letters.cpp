#include "platform/internal/lost_letters.h"

#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "platform/resource.h"

namespace platform {
namespace {

// Native names by their folder and the name that is seen. A whole extension is no part of either: the program may give
// the name another.
struct Names {
    std::mutex mutex;
    std::unordered_map<std::string, std::string> native;
};

Names& KnownNames() {
    static Names& names = *new Names;  // files are still opened while the program ends
    return names;
}

size_t StemLength(const std::string& seenName) {
    const size_t dot = seenName.rfind('.');
    return dot == std::string::npos || seenName.find('?', dot) != std::string::npos ? seenName.size() : dot;
}

std::string SeenName(const std::string& folder, const std::string& name) {
    const std::string seen = ToUtf8(FromUtf8(name));
    if (seen.find('?') == std::string::npos) return seen;
    std::string stem = seen.substr(0, StemLength(seen));
    const std::string extension = seen.substr(stem.size()), native = name.substr(0, name.size() - extension.size());
    Names& known = KnownNames();
    const std::lock_guard lock(known.mutex);
    const auto isAnother = [&] {
        return (stem != native && access((folder + stem + extension).c_str(), F_OK) == 0) ||
               known.native.try_emplace(folder + stem, native).first->second != native;
    };
    while (isAnother()) stem += '?';
    return stem + extension;
}

}  // namespace

std::string PathFromNative(const std::string& native) {
    std::string path = FromUtf8(native);
    if (path.find('?') == std::string::npos) return path;
    path.clear();
    for (size_t start = 1, end; start <= native.size(); start = end + 1) {
        end = std::min(native.find('/', start), native.size());
        path += '/' + FromUtf8(SeenName(native.substr(0, start), native.substr(start, end - start)));
    }
    return path;
}

std::string RestoreLostLetters(const std::string& folder, const std::string& seenName) {
    if (seenName.find('?') == std::string::npos) return seenName;
    const size_t length = StemLength(seenName);
    Names& known = KnownNames();
    const std::lock_guard lock(known.mutex);
    const auto found = known.native.find(folder + seenName.substr(0, length));
    return found == known.native.end() ? seenName : found->second + seenName.substr(length);
}

}  // namespace platform
