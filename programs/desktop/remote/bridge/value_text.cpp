#include "desktop/remote/bridge/value_text.h"

#include <QString>
#include <charconv>
#include <cmath>
#include <limits>

namespace Webcam::value_text {
namespace {

/// Without the white space and the plus sign before a number, which from_chars doesn't take.
std::string_view fromTheNumberOn(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    return text;
}

}  // namespace

bool toTruth(std::string_view text) {
    return text != "0";
}

int toInteger(std::string_view text) {
    text = fromTheNumberOn(text);
    int value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc::result_out_of_range)
        return value;
    return text.starts_with('-') ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
}

double toNumber(std::string_view text) {
    text = fromTheNumberOn(text);
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return std::isfinite(value) ? value : 0;
}

std::string from(bool truth) {
    return truth ? "1" : "0";
}

std::string from(int integer) {
    return std::to_string(integer);
}

std::string from(double number) {
    return QString::number(number, 'f', 6).toStdString();
}

}  // namespace Webcam::value_text
