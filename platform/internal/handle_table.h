// Objects by handle. A number is never given twice, so a handle of something destroyed finds nothing.
#pragma once

#include <memory>
#include <unordered_map>

#include "platform/types.h"

namespace platform {

template <class Handle, class Object>
class HandleTable {
public:
    Handle Add(std::shared_ptr<Object> object) {
        objects_.emplace(++last_, std::move(object));
        return HandleFrom<Handle>(last_);
    }

    // Whoever holds the result keeps the object alive, also when it is removed meanwhile.
    std::shared_ptr<Object> Find(Handle handle) const {
        const auto found = objects_.find(reinterpret_cast<std::uintptr_t>(handle));
        return found == objects_.end() ? nullptr : found->second;
    }

    void Remove(Handle handle) { objects_.erase(reinterpret_cast<std::uintptr_t>(handle)); }

private:
    // Never freed: what is left when the program ends must not be destroyed after the toolkit.
    using Objects = std::unordered_map<std::uintptr_t, std::shared_ptr<Object>>;
    Objects& objects_ = *new Objects;
    std::uintptr_t last_ = 0x10000;
};

}  // namespace platform
