#pragma once

#include <QPoint>

#include "platform/devices/window_frame.h"

class QWindow;

namespace Webcam {

/// Opens the menu that a window's caption has: restore, move, size, minimise, maximise and close.
void showSystemMenu(QWindow& window, QPoint onScreen, const platform::frame::MenuState& enabled);

}  // namespace Webcam
