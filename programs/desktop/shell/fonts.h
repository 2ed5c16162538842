#pragma once

namespace Webcam {

/// Brings the program's own fonts, which have the letters of all its languages, and sets the default one.
/// Where a font that the theme asks for isn't installed, they take its place.
void loadFonts();

}  // namespace Webcam
