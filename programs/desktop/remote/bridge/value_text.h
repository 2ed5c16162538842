#pragma once

#include <string>
#include <string_view>

/// Values travel between the page and the program as texts. Every text can be read: what follows a number is
/// ignored, and a text that doesn't begin with one is 0.
namespace Webcam::value_text {

/// Only "0" is false.
[[nodiscard]] bool toTruth(std::string_view text);
/// Beyond the range of int it gives that range's end.
[[nodiscard]] int toInteger(std::string_view text);
/// Always finite.
[[nodiscard]] double toNumber(std::string_view text);

[[nodiscard]] std::string from(bool truth);
[[nodiscard]] std::string from(int integer);
/// With six decimals behind a point, in every language.
[[nodiscard]] std::string from(double number);

}  // namespace Webcam::value_text
