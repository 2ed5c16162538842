#pragma once

#include <QStringList>

#include "desktop/preview/preview_record_enums.h"

namespace Webcam {

class CameraKorva;

/// What the window says in the place of a picture, as translation keys. All are empty while a picture is
/// shown or on its way.
struct PreviewNotice {
    QString main;
    QString use;  ///< What the user can do.
    QString useArgument;
};

/// What the notice follows from.
struct PreviewObstacle {
    PreviewState state = PreviewState::PreviewNull;
    const CameraKorva* camera = nullptr;
    bool streamFailed = false;  ///< The preview was closed because no picture came.
    QStringList otherPrograms;  ///< Those that have the camera's picture, as far as it is known.
};

[[nodiscard]] PreviewNotice noticeOf(const PreviewObstacle& obstacle);

}  // namespace Webcam
