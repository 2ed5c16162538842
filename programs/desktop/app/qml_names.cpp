/*
 * Gives the program's objects and types the names by which QML imports them, all as version 1.0 of
 * their module. registerQmlNames() hands the parts of Program to one function per subject, and
 * those use three small helpers for live objects, QML files and enums, or call Qt directly for
 * types. QML gets the live objects, not copies, so they must outlast the engine. Names are plain
 * strings: a misspelt one compiles, and shows only when a view that uses it is loaded.
 */
#include "desktop/app/qml_names.h"

#include <QQmlEngine>

#include "desktop/app/program.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/motion/detected_rect.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/overlays/editor/font_sample.h"
#include "desktop/remote/qr_code.h"
#include "desktop/shell/system_tray_icon.h"
#include "desktop/shell/window/flu_frameless.h"
#include "desktop/shell/window/window_shape.h"
#include "desktop/whiteboard/board_shape.h"

namespace Webcam {
namespace {

/// An object that is there already, and stays the program's.
void registerObject(const char* module, const char* name, QObject& object) {
    // Otherwise the engine may take an object without a parent for its own, for instance when an
    // invokable method returns it, and delete it during garbage collection.
    QQmlEngine::setObjectOwnership(&object, QQmlEngine::CppOwnership);
    // The address is fixed from here on. If the object were replaced later, views would still
    // reach the old one, so pass only objects that stay for the whole run and live on the engine's
    // thread.
    qmlRegisterSingletonInstance(module, 1, 0, name, &object);
}

void registerFile(const char* module, const char* name, const char* file) {
    qmlRegisterSingletonType(QUrl(QString("qrc:/qml/qml/custom/") + file), module, 1, 0, name);
}

/// Lets the views use the names of the enums that this class or namespace holds.
void registerEnums(const char* module, const char* name, const QMetaObject& owner) {
    // A namespace has a meta-object but no C++ type to register, so this form serves namespaces
    // and classes alike. The empty text is the reason QML would give for refusing to create one.
    qmlRegisterUncreatableMetaObject(owner, module, 1, 0, name, {});
}

void nameCommon(AppSettings& settings, KorTranslator& translator, Theme& theme) {
    registerObject("Webcam", "Settings", settings);
    registerObject("Webcam", "Theme", theme);
    // The module is part of the name: a view that imports only Webcam finds neither this object
    // nor the four QML singletons below.
    registerObject("Korva.ts", "KorvaTS", translator);
    registerFile("KorUI", "KorUI", "KorUI.qml");
    registerFile("KorIcon", "KorIcon", "KorIcon.qml");
    registerFile("KorTS", "TS", "CustomTranslation.qml");
    registerFile("KorViews", "Views", "Views.qml");
}

void nameCameras(CameraZeruzezera& cameras, AudioZeruzezera& microphones) {
    registerObject("Webcam", "Zeruzezera", cameras);
    registerObject("Webcam", "CameraDeviceInfo", cameras.deviceInfo());
    registerObject("Webcam", "AudioZeruzezera", microphones);
    registerObject("Webcam", "AudioInputDeviceZeruzezera", microphones.inputDevice());
    // Views may name this type but not create it; the text is the error they get if they try.
    qmlRegisterUncreatableType<CameraKorva>("Webcam", 1, 0, "CameraKorva", "CameraKorva cannot be created");
    registerEnums("Webcam", "Capability", CapabilityEnums::staticMetaObject);
    registerEnums("Webcam", "VideoModes", VideoModes::staticMetaObject);
    // The name in QML needn't match the class. Views reach these enums as CameraSwitches, so a
    // search for CameraSettings won't find their uses.
    registerEnums("Webcam", "CameraSwitches", CameraSettings::staticMetaObject);
    registerEnums("Webcam", "DetectedRect", DetectedRect::staticMetaObject);
}

void namePreview(CameraPreviewer& previewer, AiRecordSurface& meetingPicture) {
    registerObject("Webcam", "Previewer", previewer);
    registerObject("Webcam", "PreviewFormat", previewer.formats());
    registerObject("Webcam", "LandscapeScreenProxyModel", previewer.landscapeFormats());
    registerObject("Webcam", "VerticalScreenProxyModel", previewer.uprightFormats());
    registerObject("Webcam", "AiRecordSurface", meetingPicture);
    registerEnums("Webcam", "PreviewRecordEnums", PreviewRecordEnums::staticMetaObject);
}

void nameVirtualCamera(VirtualCameraZeruzezera& effects, ColorPicker& picker) {
    registerObject("Webcam", "ColorPicker", picker);
    registerObject("Webcam", "VirtualZeruzezera", effects);
    registerObject("Webcam", "VirtualCamInstall", effects.virtualCamInstallZeruzezera());
    registerObject("Webcam", "BackgroundBlur", effects.backgroundBlurViewModel());
    registerObject("Webcam", "BeautyInfo", effects.beautyInfoViewModel());
    registerObject("Webcam", "BeautyTemplateInfo", effects.beautyTemplateInfoViewModel());
}

void nameCameraControls(CameraControls& controls) {
    registerObject("Webcam", "PtzZeruzezera", controls.ptz());
    registerObject("Webcam", "ImageParamZeruzezera", controls.picture());
    registerObject("Webcam", "ImgFilterManager", controls.picture().filters());
    registerObject("Webcam", "SplineManager", controls.curve());
    registerObject("Webcam", "PresetSceneManager", controls.presets());
    registerObject("Webcam", "PresetSceneProxyModel", controls.presetsByAge());
    // An anonymous type can't be named or created in QML, but the engine has to know it to handle
    // properties of that type.
    qmlRegisterAnonymousType<ControlPoint>("Webcam", 1);
}

void nameAreas(AreasFeature& areas) {
    registerObject("Webcam", "TrackForbiddenAreaSurface", areas.forbiddenAreas());
    registerObject("Webcam", "TrackAreaSurface", areas.trackingArea());
}

void nameOverlays(OverlayFeature& overlays) {
    registerObject("Webcam", "OverlayZeruzezera", overlays.controller);
    // viewModel() returns a pointer, which is dereferenced at once, so the view model has to exist
    // before the names are registered.
    registerObject("Webcam", "OverlayViewModel", *overlays.controller.viewModel());
    registerObject("Webcam", "OverlayEditor", overlays.editor);
    registerObject("Webcam", "CursorShapeHelper", overlays.cursor);
    qmlRegisterType<FontSample>("Webcam", 1, 0, "FontSample");
    qmlRegisterAnonymousType<OverlayItemModel>("Webcam", 1);
    registerEnums("Webcam", "OverlayKind", OverlayKind::staticMetaObject);
}

void nameWhiteboard(WhiteboardFeature& whiteboard) {
    registerObject("Webcam", "SmartVideo", whiteboard.surface());
    qmlRegisterType<BoardShape>("Webcam", 1, 0, "BoardShape");
}

void nameMeetings(AllMeetingManager& meetings) {
    registerObject("Webcam", "AiRecordingViewModel", meetings.viewModel);
    registerObject("Webcam", "UserInformation", meetings.account);
    // These enums have a module of their own, which a view must import besides Webcam.
    registerEnums("Webcam.AiRecordingEnums", "AiRecordingEnums", AiRecordingEnums::staticMetaObject);
}

void nameTeleprompter(Teleprompter& teleprompter) {
    registerObject("Webcam", "TeleprompterViewModel", teleprompter.viewModel);
    registerObject("Webcam", "TeleprompterZeruzezera", teleprompter.player);
    registerObject("Webcam", "TeleprompterTextLayout", teleprompter.textLayout);
}

void nameUpdates(UpdatesFeature& updates, Develop& develop) {
    registerObject("Webcam", "FWTask", updates.firmware());
    registerObject("Webcam", "AppUpgradeTask", updates.client());
    registerObject("Webcam", "Website", updates.website());
    registerObject("Webcam", "Develop", develop);
}

void nameLogs(CameraLogUploader& uploader) {
    registerObject("Webcam", "CameraLogUploader", uploader);
}

void nameHotkeys(HotkeyManager& hotkeys) {
    registerObject("Webcam", "HotkeyManager", hotkeys);
    qmlRegisterAnonymousType<Hotkey>("Webcam", 1);
}

void nameRemoteControl(RemoteControl& remote) {
    registerObject("Webcam", "RemoteControl", remote);
    qmlRegisterType<QRCode>("Webcam", 1, 0, "QRCode");
}

void nameShell(Shell& shell) {
    registerObject("Webcam", "QmlHelper", shell.helper);
    registerObject("Webcam", "BeginnerGuide", shell.guide);
    qmlRegisterType<FluFrameless>("FluFrameless", 1, 0, "FluFrameless");
    qmlRegisterType<WindowShape>("FluFrameless", 1, 0, "WindowShape");
    qmlRegisterType<SystemTrayIcon>("SystemTrayIcon", 1, 0, "SystemTrayIcon");
}

}  // namespace

// A new object or type stays unknown to QML until one of these functions names it. Each name
// occurs once in its module and should stay unique, since two registrations would compete for it.
void registerQmlNames(Program& program) {
    nameCommon(program.settings, program.translator, program.cameras.theme());
    nameCameras(program.cameras, program.microphones);
    namePreview(program.previewer, program.meetingPicture);
    nameVirtualCamera(program.virtualCamera, program.virtualCameraFeature.colorPicker());
    nameCameraControls(program.controls);
    nameAreas(program.areas);
    nameOverlays(program.overlays);
    nameWhiteboard(program.whiteboard);
    nameMeetings(program.meetings);
    nameTeleprompter(program.teleprompter);
    nameUpdates(program.updates, program.develop);
    nameLogs(program.logUploader);
    nameHotkeys(program.hotkeys);
    nameRemoteControl(program.remote);
    nameShell(program.shell);
}

}  // namespace Webcam
