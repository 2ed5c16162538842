#pragma once

#include <QDeadlineTimer>
#include <functional>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/settings/setting.h"

namespace Webcam {

class CameraMonitor;

/// The settings that the camera keeps, as it last told or took them. What is said of a setting in its row
/// needs no code here; what follows knows single ones only where they have a will of their own.
///
/// The monitor sends each value. It counts at once, and goes back when the camera refuses it to the last.
class CameraSettings : public CameraPart {
    Q_OBJECT

public:
    /// How much of a person AI zoom shows, by the camera's numbers.
    enum Composition : int { Head = 1, HalfBody = 2, WholeBody = 3 };
    Q_ENUM(Composition)

    CameraSettings(const CameraLink& link, CameraMonitor& monitor);

    /// Reads them all; false when one that must be known couldn't be read.
    [[nodiscard]] bool Init();

    [[nodiscard]] double value(CameraSetting setting) const { return at(setting).value; }
    [[nodiscard]] bool on(CameraSetting setting) const { return value(setting) != 0; }
    [[nodiscard]] int number(CameraSetting setting) const { return static_cast<int>(value(setting)); }
    /// For manual exposure. The values of these settings are places in their lists.
    [[nodiscard]] int iso() const {
        return isoValues()[static_cast<std::size_t>(number(CameraSetting::Iso))];
    }
    /// The denominator of a second.
    [[nodiscard]] int shutter() const {
        return shutterSpeeds()[static_cast<std::size_t>(number(CameraSetting::Shutter))];
    }
    /// What the camera said of it, with its limits.
    [[nodiscard]] const Reading& told(CameraSetting setting) const { return at(setting).camera; }

    void set(CameraSetting setting, double value, Asker asker = Asker::User);
    /// The camera has this value already.
    void assume(CameraSetting setting, double value);
    /// Asks the camera, which may have changed them. If the change is its own (Asker::Camera), it may end the
    /// preset in use. `ended` hears the names of those that the camera didn't tell.
    void readAgain(
        const std::vector<CameraSetting>& settings, Asker changedBy = Asker::User,
        std::function<void(const QStringList& untold)> ended = [](const QStringList&) {});
    void readPictureAgain();

    void resetImageSettings(Asker asker = Asker::User);
    /// Sends the value of the factory.
    void reset(CameraSetting setting);

    /// Takes the value from the camera's regular report, which lags by one question.
    void privacyReported(bool on);
    /// The camera can't correct any further: the user is told once after each time it was switched on.
    void horizontalCorrectionExceeded();

signals:
    void changed(Webcam::CameraSetting setting);
    /// The camera has taken a value that somebody asked for.
    void taken(Webcam::CameraSetting setting, Webcam::Asker asker);
    /// It went back to what the camera has.
    void refused(Webcam::CameraSetting setting, Webcam::Asker asker);
    /// Something that presets remember. It may belong to one to which the camera is on its way.
    void changedByCamera();
    void horizontalLimitReached();

    /// Every parameter of the picture was read again.
    void pictureRefreshed();
    /// The tone curve must be read from the camera again.
    void toneCurveOutdated();
    /// The tone curve is to become a straight line.
    void toneCurvePointsReset();
    /// Somebody at this PC reset the picture.
    void imageReset();

private:
    struct State {
        double value = 0;
        Reading camera;        ///< What the camera last told or took.
        unsigned changes = 0;  ///< So that an answer from before a change doesn't take it back.
    };
    [[nodiscard]] State& at(CameraSetting setting) { return states_[static_cast<std::size_t>(setting)]; }
    [[nodiscard]] const State& at(CameraSetting setting) const {
        return states_[static_cast<std::size_t>(setting)];
    }
    [[nodiscard]] bool isThere(const SettingRow& row) const;
    [[nodiscard]] bool isTold(const SettingRow& row) const;

    void switchOffMasterGestures();
    void answerUnchanged(const SettingRow& row, Asker asker);
    void send(const SettingRow& row, double value, Asker asker);
    void count(const SettingRow& row, double value, Asker asker);
    void noteTaken(const SettingRow& row, double value, Asker asker);
    bool store(CameraSetting setting, double value);
    void takeOver(CameraSetting setting, const Reading& reading, Asker changedBy);

    [[nodiscard]] std::vector<CameraSetting> broughtBy(CameraSetting setting) const;
    void readComposition(Asker asker);
    void alignMasterGesture();

    CameraMonitor& monitor_;
    std::vector<State> states_;
    bool warnOfHorizontalLimit_ = false;
    bool nextPrivacyIsOld_ = false;
    QDeadlineTimer privacyIgnored_;  ///< The camera takes a second to leave its privacy mode.
};

}  // namespace Webcam
