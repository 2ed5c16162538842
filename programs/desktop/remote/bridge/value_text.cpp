/*
 * Converts between the texts of the page's messages and the program's values, with a fallback
 * value instead of an error.
 */
#include "desktop/remote/bridge/value_text.h"

#include <QString>
#include <cmath>

#include "foundation/number.h"

namespace Webcam::value_text {

bool toTruth(std::string_view text) {
    return text != "0";
}

int toInteger(std::string_view text) {
    return text::leadingNumber<int>(text);
}

double toNumber(std::string_view text) {
    const double value = text::leadingNumber<double>(text);
    // Infinities and NaN end here, so callers can calculate with the result.
    return std::isfinite(value) ? value : 0;
}

std::string from(bool truth) {
    return truth ? "1" : "0";
}

std::string from(int integer) {
    return std::to_string(integer);
}

std::string from(double number) {
    // Unlike printf, QString::number ignores the locale: 0.5 becomes "0.500000".
    return QString::number(number, 'f', 6).toStdString();
}

}  // namespace Webcam::value_text
