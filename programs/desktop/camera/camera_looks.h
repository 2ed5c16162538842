#pragma once

namespace Webcam {

class CameraKorva;

/// Ready-made looks that the camera computes itself: its colour filters, and the templates stored in it.
class CameraLooks {
public:
    explicit CameraLooks(CameraKorva& camera) : camera_(camera) {}

    void Init();

    int filterTypeInUse() const { return filter_; }
    bool setFilterMode(int type, bool apply);
    void ClearTemplate();

private:
    CameraKorva& camera_;
    int filter_ = 0;
};

}  // namespace Webcam
