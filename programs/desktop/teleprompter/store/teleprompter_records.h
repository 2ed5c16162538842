#pragma once

#include <QList>
#include <QString>

namespace Webcam {

struct TeleprompterScript {
    /// In UTF-16 code units, like every length of a script.
    static constexpr int kMaxChars = 100000;

    int id = -1;
    QString title;
    QString content;
    qint64 createdAt = 0;  ///< Milliseconds since 1970; 0 when unknown.
    qint64 updatedAt = 0;
};

/// The title of a script that its user hasn't named.
[[nodiscard]] QString defaultScriptTitle(int id);

/// How the player looks and plays, whichever script it shows.
struct TeleprompterSettings {
    static constexpr double kSlowest = 0.3;
    static constexpr double kFastest = 2.5;
    static constexpr int kSmallestFont = 24;

    double scrollSpeed = 1.0;  ///< Lines a second.
    bool countdownEnabled = true;
    int countdownSec = 3;
    bool guideLineEnabled = true;
    bool loopEnabled = false;
    int fontSize = 32;
    QString textColor = "default";  ///< That word for the theme's colour, or a colour that QML can read.
    QString backgroundColor = "default";
    double backgroundOpacity = 1.0;
    bool playerAlwaysOnTop = true;

    /// With each number in its range.
    [[nodiscard]] TeleprompterSettings bounded() const;
    bool operator==(const TeleprompterSettings&) const = default;
};

/// All that the teleprompter keeps from one run to the next. A copy is cheap, since it shares the texts.
struct TeleprompterData {
    QList<TeleprompterScript> scripts;
    int currentScriptId = -1;
    TeleprompterSettings settings;
};

}  // namespace Webcam
