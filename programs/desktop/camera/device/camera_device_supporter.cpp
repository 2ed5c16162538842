/*
 * Derives picture paths and the type number from two facts of the link: the model and the colour
 * of the casing. Both are fixed once the camera has been identified, which is why the properties
 * can be CONSTANT.
 */
#include "desktop/camera/device/camera_device_supporter.h"

namespace Webcam {
namespace {

/// How the files of a generation are told apart.
struct PictureNames {
    const char* film;
    const char* filmType;
    const char* guide;
    const char* backdrop;
};
constexpr PictureNames kFirstTwo{"", "gif", "", "_vzt2"};
constexpr PictureNames kThird{"3", "webp", "vzt3_", ""};

}  // namespace

QVariantMap CameraDeviceSupporter::pictures() const {
    const uvc::CameraModel& model = link().model();
    const PictureNames& names = model.generation < 3 ? kFirstTwo : kThird;
    const QString folder = "qrc:/image/images/";
    const QString colour = link().isWhite() ? "white" : "black";
    const QString host = model.host ? "_host" : "";
    // Casing part of several file names: a white host of generation 3 gives "host3_white", a black
    // one "host3".
    const QString body =
        (model.host ? "host" : "ptz") + QString(names.film) + (link().isWhite() ? "_white" : "");
    // The %1 stays open for arg() below, so one template serves both themes, while colour is that
    // of the camera.
    const QString backdrop = folder + "background/background_%1_" + colour + names.backdrop + host + ".png";
    return {
        {"darkBackdrop", backdrop.arg("black")},
        {"lightBackdrop", backdrop.arg("white")},
        {"welcome", folder + "guide/guide_background_" + names.guide + colour + host + ".png"},
        {"closing", folder + "privacymode/privacy_" + body + "_close." + names.filmType},
        {"upright", folder + "popup/verticalresolution/vertical_switch_" + body + "." + names.filmType},
        {"noDeskView", folder + "popup/deskview_fail/deskview_fail_" + body + ".png"},
    };
}

int CameraDeviceSupporter::GetCameraType() const {
    // Each model holds its black type at index 0 and its white one at 1.
    return link().model().types[link().isWhite() ? 1 : 0];
}

}  // namespace Webcam

#include "moc_camera_device_supporter.cpp"
