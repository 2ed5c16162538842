#include "desktop/common/theme.h"

#include "desktop/common/log.h"
#include "platform/system/registry.h"

namespace Webcam {

void Theme::setIsLightMode(bool light) {
    if (std::exchange(light_, light) != light) emit isLightModeChanged();
}

bool Theme::IsWinDefaultLightMod() {
    using namespace platform::registry;
    const auto stored =
        readU32(Hive::CurrentUser, "Software/Microsoft/Windows/CurrentVersion/Themes/Personalize",
                "AppsUseLightTheme");
    const std::uint32_t* const value = std::get_if<std::uint32_t>(&stored);
    const bool light = !value || *value != 0;
    LOG_I() << (light ? "Light paletteChanged" : "Deep paletteChanged");
    return light;
}

}  // namespace Webcam

#include "moc_theme.cpp"
