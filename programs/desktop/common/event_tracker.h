#pragma once

#include <QObject>
#include <QPointer>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "desktop/common/analytics/track_event.h"
#include "desktop/common/single.h"

namespace Webcam {

class AnalyticsClient;

/// Properties that one feature knows and the events of another carry.
enum class EventBlock {
    Connection,         ///< What the program's features are set to when a camera comes.
    Background,         ///< A camera's blur, replacement and beauty filter.
    Presets,            ///< How many a camera has, and which is its default.
    GreenScreen,        ///< A camera's key colour and its parameters.
    GreenScreenSource,  ///< The picture behind the green screen.
    ExposureCurve,      ///< The points of the tone curve, as "curve".
};

/// The camera that a block is asked for.
struct EventCamera {
    QString devicePath;
    QString serial;
};

/// Usage events. Each feature composes its own; here they are stopped unless the user lets the program send
/// them, and handed to the analytics client. Any thread may provide and report; all else is for the GUI
/// thread.
class EventTracker : public QObject, public Single<EventTracker> {
    Q_OBJECT

public:
    EventTracker();
    ~EventTracker() override;

    /// From now on the analytics client runs whenever the user allows it. When the user takes that back, the
    /// events that still wait are deleted.
    void Init();
    /// For the end of the program: what can't be sent within a second waits for the next run.
    void Terminate();

    /// Whether the user allows events. Whoever has work to compose one asks first.
    [[nodiscard]] static bool isOn();

    // These two stay when the camera has gone.
    void SetCameraSerialNumber(const QString& serial) { Provide("camera_serial_number", serial); }
    void SetCameraModel(const QString& model) { Provide("camera_model", model); }
    /// The active camera's firmware; nothing while there is no camera.
    void setFirmwareVersion(const std::optional<QString>& version) { firmwareVersion_ = version; }

    /// A property that events of other features carry too; its last value counts.
    void Provide(const QString& property, const QVariant& value);
    /// Invalid when nobody provides it.
    [[nodiscard]] QVariant provided(const QString& property);

    using Contribution = std::function<EventProperties(const EventCamera&)>;
    /// Adds to a block for as long as the owner lives. It is asked only when an event needs the block.
    void contribute(EventBlock block, const QObject& owner, Contribution contribution);
    [[nodiscard]] EventProperties collect(EventBlock block, const EventCamera& camera = {}) const;

    /// What the PC and the program are; for the events that begin and end a run.
    void AddSystemContextProperties(EventProperties& properties) const;

    /// `others` names provided properties; those that nobody provides are left out.
    void Report(const QString& event, EventProperties properties = {}, const QStringList& others = {});
    /// With serial number and model of the camera that was active last; they are empty before the first.
    void ReportEventWithCameraInfo(const QString& event, const EventProperties& properties = {});
    /// With its firmware's version too; nothing without an active camera. GUI thread.
    void reportWithFirmwareVersion(const QString& event, EventProperties properties = {});
    /// Forwards an event that a camera wrote: a JSON object with the event's name under "Name".
    void ReportFirmwareData(const std::string& json);

signals:
    /// An event that may be sent.
    void reported(const QString& event, const QVariantMap& properties);

private:
    struct Contributor {
        EventBlock block;
        QPointer<const QObject> owner;
        Contribution contribution;
    };

    void followConsent();
    void SendEvent(const EventProperties& properties, const QString& event);
    std::unique_ptr<AnalyticsClient> replaceClient(std::unique_ptr<AnalyticsClient> client);

    std::optional<QString> firmwareVersion_;
    std::vector<Contributor> contributors_;
    /// Gathered on another thread when the client starts, since asking the system takes milliseconds.
    std::shared_future<EventProperties> systemContext_;

    std::mutex mutex_;  ///< Guards what follows.
    EventProperties provided_{
        {"camera_serial_number", ""}, {"camera_model", ""}, {"app_status", "main_window"}};
    std::unique_ptr<AnalyticsClient> client_;
};

}  // namespace Webcam
