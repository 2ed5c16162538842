#pragma once

namespace korva::vcam {

/// Empties the folder of the model caches and makes each model that the service will make on this machine,
/// so that the service finds their caches. Where the blur isn't known to be fast enough, it ends with the
/// benchmark. A model that can't be made leaves no cache; nothing else comes of it.
void InitSegmentorModel();

}  // namespace korva::vcam
