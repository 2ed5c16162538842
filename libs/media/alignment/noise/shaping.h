#pragma once

#include "media/alignment/noise/suppressor.h"

/// Steps that reshape a suppressor's spectrum beyond its noise gain.
namespace vexa::asp {

/// Looks for a voice's evenly spaced overtones, and leaves what it finds in `harmonicIndicator`.
void aspNsHarmonicity(aspNs& ns);
/// Turns down the whistling of wind: narrow peaks above 3 kHz that weren't there before. Up to 8 kHz a voice
/// weakens it. It only learns the background during the first 1000 frames, and at a strength below 0.25.
void aspNsTonalSuppress(aspNs& ns, float strength, float harmonicIndicator);
/// Lowers the high frequencies while they are strong beside the low ones.
void aspNsHfTilt(aspNs& ns);
/// Lowers the high frequencies while they are very loud. Returns its gain at the top.
float aspNsHfLimit(aspNs& ns);

enum class NotchWidth { Narrow, Wide };
/// Takes out a tone at `toneHertz`, when there is one.
void aspNsToneNotch(aspNs& ns, NotchWidth width);

}  // namespace vexa::asp
