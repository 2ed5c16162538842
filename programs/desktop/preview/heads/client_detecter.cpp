/*
 * Publishes the heads that the detector finds in each frame, and starts paused until it is
 * enabled.
 */
#include "desktop/preview/heads/client_detecter.h"

#include <opencv2/core/mat.hpp>

namespace Webcam {

ClientDetecter::ClientDetecter(QObject* parent) : HeadWatcher(parent) {
    setEnabled(false);
}

void ClientDetecter::look(const cv::Mat& image) {
    publishHeads(detect(image), image.size());
}

}  // namespace Webcam

#include "moc_client_detecter.cpp"
