#pragma once

#include <QSize>
#include <QString>
#include <memory>
#include <mutex>
#include <optional>

namespace media {
class FontCache;
}

namespace Webcam {

/// Tells how large the service will draw a text, with the service's own text engine and fonts. Any thread.
class TextMeasurer {
public:
    TextMeasurer();
    ~TextMeasurer();

    /// In pixels; one point is one pixel. `style` is a value of OverlayFontStyle. Nothing for an empty path
    /// or a size below 1, and after a failure, which is logged.
    [[nodiscard]] std::optional<QSize> Measure(const QString& text, const QString& fontPath, int points,
                                               int style);

private:
    std::mutex mutex_;  ///< Guards the fonts.
    std::unique_ptr<media::FontCache> fonts_;
};

}  // namespace Webcam
