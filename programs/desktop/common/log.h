#pragma once

#include <QString>

#include "foundation/log.h"

/// Qt's texts in log lines.
inline std::ostream& operator<<(std::ostream& stream, const QString& text) {
    return stream << text.toStdString();
}
