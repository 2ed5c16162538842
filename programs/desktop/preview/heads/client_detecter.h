#pragma once

#include "desktop/preview/heads/head_watcher.h"

namespace Webcam {

/// Shows all heads in the preview.
class ClientDetecter final : public HeadWatcher {
    Q_OBJECT

public:
    explicit ClientDetecter(QObject* parent = nullptr);

    /// Off at first.
    void setEnabled(bool on) { setPaused(!on); }

private:
    void look(const cv::Mat& image) override;
};

}  // namespace Webcam
