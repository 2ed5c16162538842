#pragma once

#include <QSize>
#include <QString>
#include <optional>
#include <stop_token>

#include "desktop/areas/gimbal.h"

namespace files {
class Replacement;
}

namespace Webcam {

struct AngleMaps;
struct Panorama;

/// The stored panorama of one camera for one shape of picture: four JPEG files, one for each way of
/// mirroring, its two angle maps as bare floats, and a YAML file that describes these. Any thread may use it.
class PanoramaFiles {
public:
    PanoramaFiles(const QString& serial, QSize frameSize);

    /// What the names of all its files begin with.
    [[nodiscard]] const QString& PanoBasePath() const { return base_; }
    /// The file that looks like a picture of this form. It need not exist.
    [[nodiscard]] QString pictureFor(const PictureForm& form) const;

    /// A stored panorama stays when one of the files can't be written, or a stop is requested meanwhile.
    [[nodiscard]] bool save(const Panorama& panorama, const std::stop_token& stop = {}) const;
    /// Nothing when there are none. Damaged ones are deleted, and the pictures with them.
    [[nodiscard]] std::optional<AngleMaps> loadMaps() const;
    void remove() const;

private:
    [[nodiscard]] QString picture(bool mirrored, bool mirroredVertically) const;
    [[nodiscard]] bool SavePanoImage(const Panorama& panorama, files::Replacement& stored) const;
    [[nodiscard]] bool saveMaps(const AngleMaps& maps, files::Replacement& stored) const;
    void RemovePanoMapFiles() const;

    QString base_;
};

}  // namespace Webcam
