#include "desktop/app/qml_names.h"

#include <QQmlEngine>

#include "desktop/app/program.h"
#include "desktop/shell/system_tray_icon.h"
#include "desktop/shell/window/flu_frameless.h"
#include "desktop/shell/window/window_shape.h"

namespace Webcam {
namespace {

/// An object that is there already, and stays the program's.
void registerObject(const char* module, const char* name, QObject& object) {
    QQmlEngine::setObjectOwnership(&object, QQmlEngine::CppOwnership);
    qmlRegisterSingletonInstance(module, 1, 0, name, &object);
}

void registerFile(const char* module, const char* name, const char* file) {
    qmlRegisterSingletonType(QUrl(QString("qrc:/qml/qml/custom/") + file), module, 1, 0, name);
}

void nameCameraControls(CameraControls& controls) {
    registerObject("Webcam", "PtzZeruzezera", controls.ptz());
    registerObject("Webcam", "ImageParamZeruzezera", controls.picture());
    registerObject("Webcam", "ImgFilterManager", controls.picture().filters());
    registerObject("Webcam", "SplineManager", controls.curve());
    registerObject("Webcam", "PresetSceneManager", controls.presets());
    registerObject("Webcam", "PresetSceneProxyModel", controls.presetsByAge());
    qmlRegisterAnonymousType<ControlPoint>("Webcam", 1);
}

void nameShell(Shell& shell) {
    registerObject("Webcam", "QmlHelper", shell.helper);
    registerObject("Webcam", "BeginnerGuide", shell.guide);
    qmlRegisterType<FluFrameless>("FluFrameless", 1, 0, "FluFrameless");
    qmlRegisterType<WindowShape>("FluFrameless", 1, 0, "WindowShape");
    qmlRegisterType<SystemTrayIcon>("SystemTrayIcon", 1, 0, "SystemTrayIcon");
}

void registerVirtualCamera(VirtualCameraZeruzezera& effects) {
    registerObject("Webcam", "VirtualZeruzezera", effects);
    registerObject("Webcam", "VirtualCamInstall", effects.virtualCamInstallZeruzezera());
    registerObject("Webcam", "BackgroundBlur", effects.backgroundBlurViewModel());
    registerObject("Webcam", "BeautyInfo", effects.beautyInfoViewModel());
    registerObject("Webcam", "BeautyTemplateInfo", effects.beautyTemplateInfoViewModel());
}

}  // namespace

void registerQmlNames(Program& program) {
    registerObject("Webcam", "Zeruzezera", program.cameras);
    registerObject("Webcam", "CameraDeviceInfo", program.cameras.deviceInfo());
    registerObject("Webcam", "AudioZeruzezera", program.microphones);
    registerObject("Webcam", "AudioInputDeviceZeruzezera", program.microphones.inputDevice());
    registerObject("Webcam", "Previewer", program.previewer);
    registerObject("Webcam", "PreviewFormat", program.previewer.formats());
    registerObject("Webcam", "LandscapeScreenProxyModel", program.previewer.landscapeFormats());
    registerObject("Webcam", "VerticalScreenProxyModel", program.previewer.uprightFormats());
    registerVirtualCamera(program.virtualCamera);
    registerObject("Webcam", "AiRecordSurface", program.meetingPicture);
    registerObject("Webcam", "HotkeyManager", program.hotkeys);
    qmlRegisterAnonymousType<Hotkey>("Webcam", 1);
    registerObject("Webcam", "Settings", program.settings);
    registerObject("Webcam", "Theme", program.cameras.theme());
    registerObject("Korva.ts", "KorvaTS", program.translator);

    qmlRegisterUncreatableType<CameraKorva>("Webcam", 1, 0, "CameraKorva", "CameraKorva cannot be created");
    qmlRegisterUncreatableMetaObject(PreviewRecordEnums::staticMetaObject, "Webcam", 1, 0,
                                     "PreviewRecordEnums", {});

    registerFile("KorUI", "KorUI", "KorUI.qml");
    registerFile("KorIcon", "KorIcon", "KorIcon.qml");
    registerFile("KorTS", "TS", "CustomTranslation.qml");
    registerFile("KorViews", "Views", "Views.qml");
    nameCameraControls(program.controls);
    nameShell(program.shell);
}

}  // namespace Webcam
