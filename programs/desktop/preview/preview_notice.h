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

/// `streamFailed`: the preview was closed because no picture came. `otherPrograms`: those that have the
/// camera's picture, as far as it is known.
[[nodiscard]] PreviewNotice noticeOf(PreviewState state, const CameraKorva* camera, bool streamFailed,
                                     const QStringList& otherPrograms);

}  // namespace Webcam
