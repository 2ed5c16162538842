#pragma once

class QObject;

namespace Webcam {

/// Brings a control that has been reached by the keyboard into sight, if it lies in a page or list that
/// scrolls.
void scrollToFocus(const QObject* focused);

}  // namespace Webcam
