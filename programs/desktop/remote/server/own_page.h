#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace Webcam {

struct PageFile {
    QByteArray content;
    QByteArray type;
};

/// A file of the page that comes with the program, for a target such as "/v3/ostrel/page.css?a=1". Nothing
/// else of this PC can be reached by it.
[[nodiscard]] std::optional<PageFile> ownPageFile(const QString& target);

}  // namespace Webcam
