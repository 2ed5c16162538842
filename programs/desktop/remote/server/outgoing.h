#pragma once

#include <QString>
#include <vector>

#include "WebTransport.pb.h"

namespace Webcam {

/// A message for the page. The GUI thread builds it and only names its pictures; the server's thread reads
/// their files.
class Outgoing {
public:
    Outgoing() = default;
    Outgoing(const Outgoing&) = delete;
    Outgoing& operator=(const Outgoing&) = delete;

    /// The record is a part of `response`.
    void attach(PresetPosInfo& preset, const QString& file) { thumbnails_.emplace_back(&preset, file); }
    void attach(BackgroundTemplate& background, const QString& file) {
        backgrounds_.emplace_back(&background, file);
    }

    /// A record whose file can't be used goes without a picture.
    void readPictures();

    Response response;

private:
    std::vector<std::pair<PresetPosInfo*, QString>> thumbnails_;
    std::vector<std::pair<BackgroundTemplate*, QString>> backgrounds_;
};

}  // namespace Webcam
