#pragma once

#include <string>
#include <utility>
#include <vector>

#include "tracking/configurations/head_param.h"
#include "tracking/configurations/model_info.h"

namespace vexa::mmdet {

namespace models {
struct Family;
}

/// Describes one version of a model from the rows of its family (`models/families.h`). The calls return 0;
/// or, for a version that the family doesn't have, they log that, change none of their arguments and return
/// -1.
class CustomConfig {
public:
    CustomConfig(const models::Family& family, int aspectRatio, std::string version)
        : aspect_ratio(aspectRatio), version(std::move(version)), family_(family) {}

    /// The family's version for frames of this code. If it has none, that is logged and the result is empty.
    [[nodiscard]] std::string GetReleaseVersion(int aspectRatio) const;

    /// Replaces the fields that the version names, and no others. A model with several heads fails silently.
    [[nodiscard]] int SetParam(MMDetectionModelInfo& info, HeadParam& head) const;
    /// The same for a model with several heads, which it appends. Any other model does nothing and returns 0.
    [[nodiscard]] int MultiSetParam(MMDetectionModelInfo& info, std::vector<HeadParam>& heads) const;

    /// These make an empty `version` the release version, and then replace all of the description but its
    /// name.
    [[nodiscard]] int Fill(MMDetectionModelDescription& description, HeadParam& head);
    [[nodiscard]] int MultiFill(MMDetectionModelDescription& description, std::vector<HeadParam>& heads);

    int aspect_ratio;     ///< Only chooses the release version, and says nothing of the input's size.
    std::string version;  ///< Compared as a whole; letter case counts.

private:
    template <class Setter>
    int fillWith(MMDetectionModelDescription& description, Setter setParam);
    int refuseVersion() const;

    const models::Family& family_;
};

}  // namespace vexa::mmdet
