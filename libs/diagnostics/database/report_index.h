#pragma once

#include <string_view>
#include <vector>

#include "diagnostics/database/report.h"

/// The form of the file "metadata": a header, a record for each report, and the texts that these point to.
namespace crashpad {

[[nodiscard]] std::string encodeIndex(const std::vector<Report>& reports);

/// No reports, and a line in the log, when the bytes are no index of this version. A record whose dump would
/// lie outside `reportsFolder` is left out.
[[nodiscard]] std::vector<Report> decodeIndex(std::string_view bytes,
                                              const std::filesystem::path& reportsFolder);

}  // namespace crashpad
