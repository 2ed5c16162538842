#include "vcam/picture_effects.h"

#include "vcam/picture_effect_names.h"

namespace korva::vcam {

bool PictureEffects::any() const {
    bool isOn = false;
    forEachPictureEffect(*this, [&]<class T>(const auto&, const T& value) {
        if constexpr (!std::is_same_v<T, std::int32_t>) isOn |= value != T();
    });
    return isOn;
}

}  // namespace korva::vcam
