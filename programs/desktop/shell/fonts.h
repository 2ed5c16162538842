#pragma once

namespace Webcam {

/// Brings the program's own font and sets the default one. Where a font that the theme asks for isn't
/// installed, the program's own takes its place.
void loadFonts();

}  // namespace Webcam
