#pragma once

namespace qorm::bokeh_blur {

/// What the user sets for a green or blue screen, each from 0 to 100.
struct KeySettings {
    float similarity = 0;  ///< How near to the key a colour must be to go.
    float smoothness = 0;  ///< How gradually the colours beyond that come back.
    float spill = 0;       ///< How far the screen's tint is taken from the edges.
    float edgeEnhancement = 0;
};

}  // namespace qorm::bokeh_blur
