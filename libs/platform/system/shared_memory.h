#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "platform/system/access_rule.h"

namespace platform {

/// Memory that processes share by its name, mapped whole. It lives until its last user closes it. When a call
/// gives nothing, errno tells why.
class SharedMemory {
public:
    /// New memory is all zeros, existing memory keeps its content and must be as large as asked for.
    [[nodiscard]] static std::optional<SharedMemory> createOrOpen(const std::string& name, std::size_t size,
                                                                  const AccessRule& access = {});
    /// Nothing when nobody has created it.
    [[nodiscard]] static std::optional<SharedMemory> open(const std::string& name, std::size_t size);

    SharedMemory(SharedMemory&&) noexcept;
    SharedMemory& operator=(SharedMemory&&) noexcept;
    ~SharedMemory();

    std::span<std::byte> bytes() const;

private:
    struct State;
    explicit SharedMemory(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

}  // namespace platform
