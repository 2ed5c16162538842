/*
 * Translates one control message into a change request, in which just the fields that the message
 * touches are set. The control type picks a resolver, and the parameter type then tells which
 * value the text fields hold. Beauty and chroma key settings travel as whole groups, so a copy of
 * the current group is taken and one part of it replaced. Numbers arrive as text and are read
 * leniently, so a bad one doesn't reject the message.
 */
#include "service/control/resolve_change_request.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "foundation/log.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

/// The leading number of a text, 0 without one. Numbers out of range end at the limit.
int number(const std::string& text) {
    // Parsing stops at the first character that isn't a digit: "42px" gives 42 and "abc" gives 0.
    // The wide type leaves room to clamp, so "99999999999" becomes 2147483647 rather than
    // wrapping.
    const long long value = std::strtoll(text.c_str(), nullptr, 10);
    return static_cast<int>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
}

void resolveBlur(const CameraControl& control, ChangeRequest& request) {
    request.type = control.type();
    switch (control.param_type()) {
        case ADJUST_BLUR_RADIUS:
            request.blurRadius = number(control.param());
            break;
        case ENABLE_SPOT:
            // Anything but exactly "0" switches it on, an empty text included.
            request.enableSpot = control.param() != "0";
            break;
        case CHANGE_BOKEH_MODE:
            // This message carries two values: the mode in the parameter, the radius in the
            // reserved field.
            request.blurMode = number(control.param());
            request.blurRadius = number(control.reserved());
            break;
        default:
            break;
    }
}

void resolveFile(const CameraControl& control, ControlParamType expected, ChangeRequest& request) {
    request.type = control.type();
    // With another parameter type, or without a parameter, the effect type is still requested but
    // the path stays unset. A parameter that is present but empty is passed on.
    if (control.param_type() == expected && control.has_param()) request.path = control.param();
}

// The settings come by value, so this edits a copy. A similarity of "40" sends 40 together with
// the current smoothness, spill, edge enhancement and colour.
void resolveChromaKey(const CameraControl& control, ChromaKeyConfig chromaKey, ChangeRequest& request) {
    request.type = control.type();
    switch (control.param_type()) {
        case CHROMA_KEY_SIMILARITY:
            chromaKey.similarity = number(control.param());
            break;
        case CHROMA_KEY_SMOOTHNESS:
            chromaKey.smoothness = number(control.param());
            break;
        case CHROMA_KEY_SPILL:
            chromaKey.spill = number(control.param());
            break;
        case CHROMA_KEY_EDGE_ENHANCEMENT:
            chromaKey.edgeEnhancement = number(control.param());
            break;
        case CHROMA_KEY_COLOR:
            chromaKey.keyColor = control.param();
            break;
        case CHROMA_KEY_BACKGROUD_IMAGE:
            request.path = control.param();
            // Returning here skips the assignment at the end: an image changes the path and leaves
            // the key settings out of the request. An unknown parameter does the same without a
            // path.
            return;
        default:
            return;
    }
    request.chromaKey = std::move(chromaKey);
}

void resolveTemplate(const CameraControl& control, BeautyConfig beauty, ChangeRequest& request) {
    // The template is replaced whatever the parameter type is; an unknown one changes the template
    // alone and keeps the three strengths.
    beauty.beautyTemplate = control.param();
    switch (control.param_type()) {
        case BEAUTY_WHITENING:
            beauty.beautyWhiten = number(control.reserved());
            break;
        case BEAUTY_SMOOTH:
            beauty.beautySmooth = number(control.reserved());
            break;
        case BEAUTY_CLEAR:
            beauty.beautyClear = number(control.reserved());
            break;
        default:
            break;
    }
    request.beauty = std::move(beauty);
}

void resolveOverlay(const CameraControl& control, ChangeRequest& request) {
    request.overlayEnabled = control.open_vb();
    // Switching overlays off needs no item, and one that came along is ignored.
    if (!control.open_vb() || !control.has_overlay_item()) return;
    const OverlayItem& item = control.overlay_item();
    // An item is removed when the message is about visibility and the item is hidden. A hidden
    // item in any other message is passed on as a layer with its settings.
    if (control.param_type() == OVERLAY_VISIBLE && !item.visible()) {
        request.overlayRemoveId = item.id();
    } else {
        request.overlayLayer = ToOverlayLayerSettings(item);
    }
}

}  // namespace

// Several cases leave the effect type unset on purpose of their content: resolution, beauty,
// template, overlay and paused type travel in fields of their own. Nothing is applied here; the
// result just describes the change.
ChangeRequest ResolveChangeRequest(const CameraControl& control, const CameraConfig& current) {
    LOG_V() << "ResolveChangeRequest, param->type: " << ControlType_Name(control.type());
    ChangeRequest request;
    switch (control.type()) {
        case USE_NORMAL:
        case SHUTDOWN_SERVICE:
        case PAUSE_APPLY_EFFECT:
            request.type = control.type();
            break;
        case USE_BACKGROUND_BLUR:
            resolveBlur(control, request);
            break;
        case USE_BACKGROUND_REPLACE_IMAGE:
        case USE_BACKGROUND_REPLACE_VIDEO:
            resolveFile(control, IMAGE_VIDEO_PATH, request);
            break;
        case USE_SMART_WHITEBOARD:
            resolveFile(control, WHITEBOARD_JSON_PATH, request);
            break;
        case CHANGE_RESOLUTION:
            request.resolution = {control.res_width(), control.res_height(), control.frame_rate()};
            break;
        case USE_BYTEDANCE_EFFECT:
            // The whole current group is copied first, so that template and strengths survive a
            // change of name and strength.
            request.beauty = current.beauty;
            request.beauty->beautyName = control.param();
            request.beauty->beautyStrength = number(control.reserved());
            break;
        case USE_CHROMA_KEY:
            resolveChromaKey(control, current.chromaKey, request);
            break;
        case USE_BYTEDANCE_TEMEPLATE:
            resolveTemplate(control, current.beauty, request);
            break;
        case USE_OVERLAY:
            resolveOverlay(control, request);
            break;
        case PAUSE_BLUR_REPLACE:
            // The parameter holds the name of a control type, not its number. An unknown name
            // leaves the paused type unset.
            if (ControlType paused{}; ControlType_Parse(control.param(), &paused))
                request.pausedType = paused;
            break;
        // These carry nothing to change, so the request stays empty.
        case ALL_TAKE_EFFECT:
        case START_SERVICE:
        case SWITCH_DEVICE:
            break;
    }
    return request;
}

}  // namespace korva::vcam
