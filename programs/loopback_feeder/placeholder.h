#pragma once

#include <cstddef>
#include <vector>

namespace korva::vcam {

/// The picture that stands for a camera without one, in YUY2; black when its file can't be read.
[[nodiscard]] std::vector<std::byte> readPlaceholder(int width, int height);

}  // namespace korva::vcam
