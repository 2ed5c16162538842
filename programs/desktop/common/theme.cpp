/*
 * Keeps the user's choice and the system's appearance, and signals only when the resulting light
 * or dark mode changes.
 */
#include "desktop/common/theme.h"

#include "desktop/common/log.h"

namespace Webcam {

using platform::Appearance;

Theme::Theme()
    : watch_(platform::AppearanceWatch::create([this](Appearance appearance) {
          QMetaObject::invokeMethod(this, [=, this] {
              LOG_I() << (appearance == Appearance::Light ? "Light paletteChanged" : "Deep paletteChanged");
              change(system_, appearance);
          });
      })) {}

void Theme::choose(std::optional<Appearance> appearance) {
    change(chosen_, appearance);
}

template <class Value>
void Theme::change(Value& value, Value changed) {
    // With Dark chosen, a system change to Light is stored, but the result stays dark and nothing
    // is emitted.
    const bool before = isLightMode();
    value = changed;
    if (isLightMode() != before) emit isLightModeChanged();
}

}  // namespace Webcam

#include "moc_theme.cpp"
