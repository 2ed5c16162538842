#pragma once

#include <optional>
#include <string>

/// Each prints its results, and throws a `std::exception` with the reason if it can't go on.
namespace tracklab {

void detect(const std::string& picturePath, const std::optional<std::string>& pngPath);

}  // namespace tracklab
