/*
 * Makes the title of an unnamed script from a translated text and its id, and brings the player's
 * numbers into range.
 */
#include "desktop/teleprompter/store/teleprompter_records.h"

#include "desktop/common/kor_translator.h"

namespace Webcam {

QString defaultScriptTitle(int id) {
    return KorTranslator::instance()->translateText("default_script_%1").arg(id);
}

TeleprompterSettings TeleprompterSettings::bounded() const {
    TeleprompterSettings result = *this;
    result.scrollSpeed = std::clamp(scrollSpeed, kSlowest, kFastest);
    result.countdownSec = std::max(countdownSec, 0);
    // Without an upper limit, like the countdown: 10 becomes 24, while 500 stays.
    result.fontSize = std::max(fontSize, kSmallestFont);
    result.backgroundOpacity = std::clamp(backgroundOpacity, 0.0, 1.0);
    return result;
}

}  // namespace Webcam
