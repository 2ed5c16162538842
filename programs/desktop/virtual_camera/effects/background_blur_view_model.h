#pragma once

#include <QObject>
#include <thread>

#include "desktop/virtual_camera/service/setup_program.h"

namespace Webcam {

/// Whether this PC is fast enough for the strong blur. Some graphics cards are known to be; on all others a
/// benchmark decides, once for each set of cards. QML knows this object as "BackgroundBlur".
class BackgroundBlurViewModel : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool needBokehTest READ needBokehTest NOTIFY needBokehTestChanged)
    Q_PROPERTY(bool supportBokeh READ supportBokeh NOTIFY supportBokehChanged)
    Q_PROPERTY(bool support4KBokeh READ support4KBokeh NOTIFY support4KBokehChanged)
    /// The strong blur can be chosen at the preview's size, if only to start the benchmark.
    Q_PROPERTY(bool bokehEnabled READ bokehEnabled NOTIFY bokehEnabledChanged)
    /// A translation key.
    Q_PROPERTY(QString bokehToolTip READ bokehToolTip NOTIFY bokehToolTipChanged)

public:
    explicit BackgroundBlurViewModel(SetupProgram setup);

    [[nodiscard]] bool needBokehTest() const { return needTest_; }
    [[nodiscard]] bool supportBokeh() const { return known_.fullHd || tested_.fullHd; }
    [[nodiscard]] bool support4KBokeh() const { return known_.ultraHd || tested_.ultraHd; }
    [[nodiscard]] bool bokehEnabled() const {
        return needTest_ || (supportBokeh() && (support4KBokeh() || !previewIs4k_));
    }
    [[nodiscard]] QString bokehToolTip() const;

    void setPreviewIs4k(bool is4k);
    /// Starts the benchmark if it is needed; bokehTestResultChanged() tells its end.
    Q_INVOKABLE void amdBokehTest();

signals:
    void needBokehTestChanged();
    void supportBokehChanged();
    void support4KBokehChanged();
    void bokehToolTipChanged();
    void bokehEnabledChanged();
    void bokehTestResultChanged();
    /// Sent by the view that starts the benchmark, for the notice that it runs.
    void showAmdBokehTost();
    void showMainWindow();

private:
    struct Support {
        bool fullHd = false;
        bool ultraHd = false;
    };

    void readResult();
    void onTestEnded();

    const SetupProgram setup_;
    const Support known_;
    Support tested_;
    bool needTest_ = false;
    bool previewIs4k_ = false;
    std::jthread benchmark_;  ///< Only waits for the setup program; it touches no other member.
};

}  // namespace Webcam
