#pragma once

#include <QStringList>
#include <QTest>
#include <QVariantMap>
#include <functional>
#include <memory>

#include <gtest/gtest.h>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

/// Writes down the names of all signals that some objects send, in their order.
class SignalRecorder : public QObject {
    Q_OBJECT

public:
    SignalRecorder(std::initializer_list<const QObject*> senders);
    /// What came since the last call.
    QStringList take() { return std::exchange(names_, {}); }

private slots:
    void note();

private:
    QStringList names_;
};

/// Milliseconds between two reports of a camera in these tests.
inline constexpr int kPollInterval = 100;
/// For a test to which a report would only add signals.
inline constexpr int kNoReports = 3'600'000;

/// One simulated camera, connected and initialised as the program does it, with all that it needs around it.
class ConnectedCamera {
public:
    /// `product` as camsim knows it, as "4c06" or "4c04::v3.2.0.8_build1"; `prepare` changes the camera
    /// before it is initialised.
    explicit ConnectedCamera(const std::string& product, const std::vector<std::string>& prepare = {},
                             int pollInterval = kPollInterval);
    /// Fails the test if the camera was asked for what its model doesn't have.
    ~ConnectedCamera();

    Webcam::CameraKorva& operator*() { return *camera_; }
    Webcam::CameraKorva* operator->() { return camera_.get(); }

    /// Returns when the monitor has done what it was given, and what came of that.
    void settle();
    /// Changes the camera itself, as {"A7=01"}.
    void set(std::vector<std::string> changes);
    /// The writes that the camera received since the last call.
    QStringList commands();
    /// What it was asked for and doesn't have, since the last call.
    QStringList takeUnknown();
    /// The signals, also those of the camera's reset, and the usage events since the last call, by name.
    QStringList told() { return signals_->take(); }
    QStringList events() { return std::exchange(events_, {}); }

    const std::string& serial() const { return camsim_.serial(); }
    void disconnect() { camera_.reset(); }

private:
    ScratchPc pc_;
    Webcam::AppSettings settings_;
    Webcam::EventTracker tracker_;
    Camsim camsim_;
    qsizetype seen_commands_ = 0;
    QStringList seen_unknown_;
    QStringList events_;
    std::unique_ptr<Webcam::CameraKorva> camera_;
    std::unique_ptr<SignalRecorder> signals_;
};
