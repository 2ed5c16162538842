#pragma once

#include "desktop/overlays/editor/cursor_shape_helper.h"
#include "desktop/overlays/editor/overlay_editor.h"
#include "desktop/overlays/overlay_zeruzezera.h"

namespace Webcam {

class CameraZeruzezera;

/// Texts, pictures and videos over the virtual camera's picture. It must hear of another camera before the
/// preview does.
class OverlayFeature {
public:
    OverlayFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer, VirtualCameraZeruzezera& effects,
                   PresetSceneManager& presets);

    OverlayZeruzezera controller;
    OverlayEditor editor{controller};
    CursorShapeHelper cursor;
};

}  // namespace Webcam
