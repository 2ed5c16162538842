#pragma once

#include <QSize>
#include <QString>
#include <optional>

#include "desktop/areas/gimbal.h"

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

    /// Each file is replaced whole or not at all; the first failure ends it.
    [[nodiscard]] bool save(const Panorama& panorama) const;
    /// Nothing when there are none. Damaged ones are deleted, and the pictures with them.
    [[nodiscard]] std::optional<AngleMaps> loadMaps() const;
    void remove() const;

private:
    [[nodiscard]] QString picture(bool mirrored, bool mirroredVertically) const;
    [[nodiscard]] bool SavePanoImage(const Panorama& panorama) const;
    [[nodiscard]] bool saveMaps(const AngleMaps& maps) const;
    void RemovePanoMapFiles() const;

    QString base_;
};

}  // namespace Webcam
