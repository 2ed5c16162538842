#pragma once

namespace Webcam {

/// An object that sets translated texts itself. The translator calls it after every change of language.
class IDynamicUpdate {
public:
    virtual ~IDynamicUpdate() = default;
    virtual void UpdateTranslation() = 0;
};

}  // namespace Webcam
