#pragma once

#include <QColor>
#include <QObject>
#include <QTimer>
#include <QUrl>

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"
#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"
#include "desktop/virtual_camera/effects/background_blur_view_model.h"
#include "desktop/virtual_camera/effects/green_screen.h"
#include "desktop/virtual_camera/effects/preset_effects.h"
#include "desktop/virtual_camera/service/vcam_client.h"
#include "desktop/virtual_camera/service/virtual_cam_install_zeruzezera.h"

namespace Webcam {

/// What the effects must know of the live picture.
struct VirtualPreview {
    bool isVirtual = false;
    bool is4k = false;
    bool vertical = false;
};

/// A setting as QML knows it: its property, and its signal, which tellChanges() emits. The getter gives what
/// is `shown`, and the setter does `change` with its `value`.
#define EFFECT_SETTING(type, getter, setter, signal, shown, change) \
    Q_PROPERTY(type getter READ getter WRITE setter NOTIFY signal)  \
public:                                                             \
    type getter() const {                                           \
        return shown;                                               \
    }                                                               \
    void setter(type value) {                                       \
        change;                                                     \
    }                                                               \
    Q_SIGNAL void signal();

/// The virtual camera's effects for the active camera, as the views and the other features see them. The work
/// is done by its parts, to which most members only forward; here stands what concerns several of them.
/// Without a camera every property has a fixed value and nothing can be changed. QML knows this object as
/// "VirtualZeruzezera".
class VirtualCameraZeruzezera : public QObject {
    Q_OBJECT
    /// No background effect is chosen. Writing true switches the present one off.
    Q_PROPERTY(
        bool useVirtualParam READ useVirtualParam WRITE setUseVirtualParam NOTIFY useVirtualParamChanged)
    Q_PROPERTY(bool isBlurred READ isBlurred WRITE setIsBlurred NOTIFY isBlurredChanged)
    Q_PROPERTY(int blurredMode READ blurredMode WRITE setBlurredMode NOTIFY blurredModeChanged)
    Q_PROPERTY(bool isBackReplace READ isBackReplace WRITE setIsBackReplace NOTIFY isBackReplaceChanged)
    Q_PROPERTY(int imageBackgroundCount READ imageBackgroundCount NOTIFY imageBackgroundCountChanged)
    Q_PROPERTY(bool pauseBlurred READ pauseBlurred NOTIFY pauseBlurredChanged)
    Q_PROPERTY(bool pauseBackRed READ pauseBackRed NOTIFY pauseBackRedChanged)
    // A view writes these when the camera's mode forbids what the user clicked; every write brings a notice.
    Q_PROPERTY(bool noUseBlurTimeLine MEMBER noUseBlurTimeLine_ WRITE setNoUseBlurTimeLine NOTIFY
                   noUseBlurTimeLineChanged)
    Q_PROPERTY(bool noUseBackTimeLine MEMBER noUseBackTimeLine_ WRITE setNoUseBackTimeLine NOTIFY
                   noUseBackTimeLineChanged)

    Q_PROPERTY(bool supportChromaKey READ supportChromaKey NOTIFY supportChromaKeyChanged)
    Q_PROPERTY(bool computerSupportChromeKey MEMBER computerSupportChromeKey_ CONSTANT)
    Q_PROPERTY(
        bool chromaKeyEnabled READ chromaKeyEnabled WRITE setChromaKeyEnabled NOTIFY chromaKeyEnabledChanged)
    Q_PROPERTY(QColor keyColor READ keyColor WRITE setKeyColor NOTIFY keyColorChanged)
    /// The factory's values of the key colour, by the names of their settings.
    Q_PROPERTY(QVariantMap chromaKeyDefaults READ chromaKeyDefaults NOTIFY keyColorChanged)
    /// The user is picking a colour from the preview.
    Q_PROPERTY(bool enableManualColorPicking READ enableManualColorPicking WRITE setEnableManualColorPicking
                   NOTIFY enableManualColorPickingChanged)
    Q_PROPERTY(ColorPickPurpose colorPickPurpose MEMBER colorPickPurpose_ NOTIFY colorPickPurposeChanged)

    Q_PROPERTY(bool supportBeauty READ supportBeauty NOTIFY supportBeautyChanged)
    /// Others see black, because the camera that hid the user is gone. The user ends that by choosing one.
    Q_PROPERTY(bool privacyKept READ privacyKept NOTIFY privacyKeptChanged)
    /// Others see the virtual camera.
    Q_PROPERTY(bool inCall READ inCall NOTIFY inCallChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(int currentBackgroundId READ currentBackgroundId NOTIFY backgroundTemplateChanged)
    Q_PROPERTY(
        QString backgroundImage READ backgroundImage WRITE setBackgroundImage NOTIFY backgroundImageChanged)
    Q_PROPERTY(bool supportSupperBokeh MEMBER supportSupperBokeh_ NOTIFY supportSupperBokehChanged)

public:
    enum ColorPickPurpose { KeyColor, Overlay };
    Q_ENUM(ColorPickPurpose)

    explicit VirtualCameraZeruzezera(VirtualCamParams& store, const SetupProgram& setup = {});

    // Its parts
    [[nodiscard]] VcamClient& client() { return client_; }
    [[nodiscard]] const BoundCamera& boundCamera() const { return camera_; }
    [[nodiscard]] VirtualCamInstallZeruzezera& virtualCamInstallZeruzezera() { return installation_; }
    [[nodiscard]] BackgroundBlurViewModel& backgroundBlurViewModel() { return blurSupport_; }
    [[nodiscard]] BeautyInfoRoleViewModel& beautyInfoViewModel() { return filters_; }
    [[nodiscard]] BeautyTemplateInfoRoleViewModel& beautyTemplateInfoViewModel() { return templates_; }
    Q_INVOKABLE Webcam::BackgroundTemplateManager* backgroundSingleton() { return &library_; }
    Q_INVOKABLE QSortFilterProxyModel* backgroundSortListSingleton() { return &sortedLibrary_; }

    // What it is told
    /// The active camera is another one, or gone.
    void setCamera(const std::shared_ptr<CameraKorva>& camera);
    /// The user has chosen it, or has begun to use it where it only stood in.
    void confirmCamera(bool chosenByUser) const { camera_.confirm(chosenByUser); }
    void setPreview(const VirtualPreview& preview);

    /// Returns when all that was set is on disk, if there is room by now.
    void flush() {
        if (store_.isStale()) store_.Save();
        store_.writer().flush();
    }

    // Presets
    /// What a preset remembers of this camera's effects. It may be about to become the active one.
    [[nodiscard]] VirtualCameraInfo GetCurrentVirtualCameraInfo(const CameraKorva& camera) const;
    /// `delayed`: the preset is one of the desk view.
    void UseVirtualCameraInfo(const VirtualCameraInfo& info, bool delayed);

    // Resets
    /// No effect and the factory's values for the active camera, in the service too. In a call its background
    /// stays.
    void resetVirtualCameraParams();
    /// The record's part in the reset of any camera.
    void resetRecordOf(const CameraKorva& camera);

    [[nodiscard]] bool hasVirtualCamera() const { return installation_.hasVirtualCamera(); }

    [[nodiscard]] bool privacyKept() const { return client_.status().privacyKept; }
    [[nodiscard]] bool inCall() const { return client_.inCall(); }

    // Blur and replacement
    [[nodiscard]] bool useVirtualParam() const { return !background_.chosen().hidesRoom(); }
    void setUseVirtualParam(bool none) {
        if (none) background_.bareRoom(kByPreset);
    }
    /// Like isBackReplace() it is false while the effect rests.
    [[nodiscard]] bool isBlurred() const { return background_.chosen().isBlur() && !background_.resting(); }
    void setIsBlurred(bool on) { on == isBlurred() ? void() : setEnableBlurred(on); }
    Q_INVOKABLE void setEnableBlurred(bool is_blurred) {
        is_blurred ? setBlurredMode(blurredMode()) : background_.bareRoom({.byUser = true});
    }
    [[nodiscard]] bool supportSupperBokeh() const { return supportSupperBokeh_; }
    [[nodiscard]] int blurredMode() const;
    /// Also switches the blur on.
    void setBlurredMode(int mode) { background_.blur(mode, kByUser); }
    EFFECT_SETTING(int, blurRadius, setBlurRadius, blurRadiusChanged, background_.strength(kStandardBlur),
                   background_.setStrength(kStandardBlur, value, kByUser))
    EFFECT_SETTING(int, blurRadiusPro, setBlurRadiusPro, blurRadiusProChanged, background_.strength(kProBlur),
                   background_.setStrength(kProBlur, value, kByUser))
    // No view reads these; their names are kept.
    EFFECT_SETTING(int, blurRadiusGPU, setBlurRadiusGPU, blurRadiusGPUChanged, background_.strength(kGpuBlur),
                   background_.setStrength(kGpuBlur, value, {.report = true}))
    EFFECT_SETTING(bool, useSpot, setUseSpot, spotTypeChanged, values().enable_spot,
                   background_.setSpot(value))

    [[nodiscard]] bool isBackReplace() const {
        return background_.chosen().isReplaced() && !background_.resting();
    }
    void setIsBackReplace(bool on);
    /// False when the file is gone; the effect that is on stays then.
    Q_INVOKABLE bool backgroundReplace(bool is_back_rep, int id = -1, const QString& url = {});
    [[nodiscard]] int currentBackgroundId() const { return library_.currentBackgroundId(); }
    [[nodiscard]] bool pauseBlurred() const { return background_.chosen().isBlur() && background_.resting(); }
    [[nodiscard]] bool pauseBackRed() const {
        return background_.chosen().isReplaced() && background_.resting();
    }
    void setNoUseBlurTimeLine(bool refused);
    void setNoUseBackTimeLine(bool refused);

    // The user's own backgrounds
    [[nodiscard]] int imageBackgroundCount() const { return library_.imageBackgroundCount(); }
    /// Adds the files and chooses the last of them, if the camera's mode allows a background; says whether it
    /// did.
    Q_INVOKABLE bool appendFiles(const QList<QUrl>& urls);
    Q_INVOKABLE void removeCustomReplace(int id);
    Q_INVOKABLE void reportAddBackground();
    /// Gives `picture` back while its file exists, else an empty address: the user may have deleted it.
    Q_INVOKABLE QUrl presentPicture(const QUrl& picture) const;

    // Green screen
    [[nodiscard]] bool supportChromaKey() const;
    [[nodiscard]] bool chromaKeyEnabled() const { return values().chromaKeyEnabled; }
    void setChromaKeyEnabled(bool enable);
    [[nodiscard]] ChromaKeyConfig key() const { return background_.chosen().key; }
    /// The colour and all its values at once.
    void setKey(const ChromaKeyConfig& key, bool isReset = false);
    [[nodiscard]] QColor keyColor() const { return QColor(QString::fromStdString(values().keyColor)); }
    void setKeyColor(const QColor& color);
    EFFECT_SETTING(int, similarity, setSimilarity, similarityChanged, values().similarity,
                   setKeyValue(&ChromaKeyConfig::similarity, value))
    EFFECT_SETTING(int, smoothness, setSmoothness, smoothnessChanged, values().smoothness,
                   setKeyValue(&ChromaKeyConfig::smoothness, value))
    EFFECT_SETTING(int, spill, setSpill, spillChanged, values().spill,
                   setKeyValue(&ChromaKeyConfig::spill, value))
    EFFECT_SETTING(int, edgeEnhancement, setEdgeEnhancement, edgeEnhancementChanged, values().edgeEnhancement,
                   setKeyValue(&ChromaKeyConfig::edgeEnhancement, value))
    [[nodiscard]] QVariantMap chromaKeyDefaults() const;
    [[nodiscard]] QString backgroundImage() const { return QString::fromStdString(values().backgroundImage); }
    void setBackgroundImage(const QString& path) {
        background_.replace({.path = path, .greenScreen = true}, {.byUser = true});
    }
    Q_INVOKABLE void applyCurrentColorParams() { setKey(rememberedKey(values(), key())); }
    Q_INVOKABLE void resetParamsToCurrentColorDefault() { setKey(factoryKey(key()), true); }
    [[nodiscard]] bool enableManualColorPicking() const { return picking_; }
    void setEnableManualColorPicking(bool on);
    [[nodiscard]] ColorPickPurpose colorPickPurpose() const { return colorPickPurpose_; }
    [[nodiscard]] bool picksKeyColorByHand() const { return picking_ && colorPickPurpose_ == KeyColor; }
    /// The service gives this program the camera's own picture as well, for korva::vcam::kLongestEffectPause.
    void PauseApplyEffect() const;
    void endEffectPause() const;

    // Beauty, as the remote control sets it
    [[nodiscard]] bool supportBeauty() const { return installation_.supportVirtualCamera(); }
    void selectBeautyFilter(int id) { filters_.setSelectId(id); }
    void setBeautyFilterParams(int id, int strength);
    void selectBeautyTemplate(int id) { templates_.setSelectId(id); }
    void setBeautyTemplateParams(int id, int whitening, int smooth, int clear);

    // No view calls this; its name is kept.
    Q_INVOKABLE void enableSpot(bool enable) { background_.setSpot(enable); }

signals:
    void isBlurredChanged();
    void pauseBlurredChanged();
    void pauseBackRedChanged();
    void noUseBlurTimeLineChanged();
    void noUseBackTimeLineChanged();
    void blurredModeChanged();
    void isBackReplaceChanged();
    void useVirtualParamChanged();
    void keyColorChanged();
    void backgroundImageChanged();
    void chromaKeyEnabledChanged();
    void enableManualColorPickingChanged();
    void colorPickPurposeChanged();
    void backgroundTemplateChanged();
    void supportSupperBokehChanged();
    void supportChromaKeyChanged();
    void supportBeautyChanged();
    void privacyKeptChanged();
    void inCallChanged();
    void imageBackgroundCountChanged();

    /// The blur, or the replacement, was paused.
    void noticeBlurredTimeLine();
    void noticeBackgroudTimeLine();
    void backgroundFileMissing();
    /// Their file is damaged. Others don't see the room until the user chooses.
    void settingsLost();
    /// The beginning of a later call may show the room, though it is hidden now.
    void settingsNotSaved();
    /// `err` is a BackgroundResult.
    void addBackGroundTemplateFailedToast(int err, bool isVideo);
    /// With a translation key.
    void showToast(const QString& toast);
    /// A preset's effects need the preview to show the virtual camera.
    void virtualPreviewNeeded();
    /// The green screen's colour should be found in the picture: it is on for the first time ever, or the
    /// remote control asks.
    void keyColorNeeded();

private:
    [[nodiscard]] const VirtualCamParam& values() const { return camera_.values(); }
    /// The virtual camera's, by the user or in a call.
    [[nodiscard]] bool pictureIsSeen() const { return preview_.isVirtual || inCall(); }
    /// To the views, whatever they are.
    void tellChanges();
    void followLibrary();
    void followInstallation();
    void followService();
    void keepRoomHidden();
    void followMode(const CameraKorva& camera);
    void tellOfRest();
    void reset(VirtualCamParam& record, const Background& before);
    void contributeToEvents();
    void setKeyValue(std::int32_t ChromaKeyConfig::*value, int to);
    void reportKeyValue(const KeyParameter& parameter, int value, bool isReset) const;
    void dropChromaKeyAt4k();
    void endColorPicking();

    VirtualCamParams& store_;
    VcamClient client_{[this] { store_.awaitFile(); }};
    BoundCamera camera_{store_, client_};
    VirtualCamInstallZeruzezera installation_;
    BackgroundBlurViewModel blurSupport_;
    BackgroundTemplateManager library_;
    BackgroundTemplateProxyModel sortedLibrary_{library_};
    BackgroundEffect background_{camera_, library_, [this] { tellChanges(); }};
    WholePicture picture_{camera_, [this] { tellChanges(); }};
    BeautyInfoRoleViewModel filters_{camera_, picture_};
    BeautyTemplateInfoRoleViewModel templates_{camera_, picture_};
    PresetEffects presets_{{background_, picture_, filters_, templates_}};

    VirtualPreview preview_;
    const bool computerSupportChromeKey_;
    const bool computerSupport4KChromaKey_;
    bool picking_ = false;
    ColorPickPurpose colorPickPurpose_ = KeyColor;
    bool noUseBlurTimeLine_ = false;
    bool noUseBackTimeLine_ = false;
    bool supportSupperBokeh_ = true;
    bool serviceRuns_ = false;
    bool keying_ = false;  ///< There was a green screen when the properties were told last.
    PropertyChanges properties_{*this};
};

#undef EFFECT_SETTING

}  // namespace Webcam
