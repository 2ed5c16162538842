#pragma once

namespace korva::vcam {

/// Measures how many frames a second the blur reaches at 4K and at 1080p, tells the console, and writes the
/// result file; a rate that can't be measured is 0 there. It takes up to five seconds. Where the graphics
/// card is known to be fast enough, it does nothing.
void AMDBokehTest();

}  // namespace korva::vcam
