#pragma once

#include <functional>
#include <memory>

namespace platform {

enum class Appearance { Light, Dark };

/// Tells while it lives whether the user has chosen light or dark windows for all programs: the present
/// choice first, then each change. Called on a thread of its own. A desktop that doesn't say is light.
class AppearanceWatch {
public:
    static std::unique_ptr<AppearanceWatch> create(std::function<void(Appearance)> onAppearance);
    virtual ~AppearanceWatch() = default;
};

}  // namespace platform
