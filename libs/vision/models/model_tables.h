#pragma once

#include <string>

/// The built-in tables of the detectors' and trackers' models, as the JSON texts that ModelForm reads. Where
/// a file has no name of its own, it is called after its platform and id: "dekto_13.kor".
namespace vexa {

[[nodiscard]] std::string androidModelTable();
[[nodiscard]] std::string iosModelTable();
[[nodiscard]] std::string dektoModelTable();

}  // namespace vexa
