/*
 * Keeps a panorama on disk as four mirrored JPEG pictures, two raw float maps and a YAML
 * description that ties the maps together. Saving writes all seven files through one
 * files::Replacement and commits it at the very end. Loading starts from the description, checks
 * its fields, then reads both maps with the size it gives. When that fails, the whole set is
 * deleted, so that pictures and maps exist together or not at all.
 */
#include "desktop/areas/sweep/panorama_files.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImage>

#include <opencv2/core.hpp>

#include "desktop/areas/sweep/panorama.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"

namespace Webcam {
namespace {

// The spellings are those of the files that users have.
constexpr const char* kDescription = "yaw_pich.yml";
constexpr const char* kYawMap = "yaw_map.bin";
constexpr const char* kPitchMap = "pitch_map.bin";
constexpr const char* kFrameHeightKey = "cur_hegiht";

constexpr int kJpegQuality = 95;
// Bounds the picture size that a description may claim; a longer side makes it count as damaged.
constexpr int kLongestFrameSide = 16384;

// Sorts a picture size into one of four shapes, by cross-multiplying so that no rounding is
// involved: 1440x1080 gives 4320 on both sides of the second test and is "4_3". A 1088x1920
// picture misses the first test, with 17408 against 17280, and is caught by the list. Whatever
// fits nowhere is "16_9".
const char* aspectWord(QSize size) {
    const auto [width, height] = std::pair(size.width(), size.height());
    // The cameras round the width of a portrait picture up.
    const QList<QSize> nearlyTall{{1088, 1920}, {736, 1280}, {2176, 3840}};
    if (width * 16 == height * 9 || nearlyTall.contains(size)) return "9_16";
    if (width * 3 == height * 4) return "4_3";
    return width * 4 == height * 3 ? "3_4" : "16_9";
}

std::filesystem::path pathOf(const QString& file) {
    return QFileInfo(file).filesystemFilePath();
}

// The picture is encoded in memory first, so that the replacement gets finished bytes and a failed
// encoding writes nothing.
bool SaveMatToJpegFile(const QString& file, const QImage& picture, files::Replacement& stored) {
    QBuffer jpeg;
    if (!picture.save(&jpeg, "JPG", kJpegQuality)) {
        LOG_E() << "failed to save pano image: " << file;
        return false;
    }
    return stored.write(pathOf(file), {jpeg.data().data(), static_cast<std::size_t>(jpeg.size())});
}

bool WriteMatAtomically(const QString& file, const cv::Mat& map, files::Replacement& stored) {
    // The rows of a matrix can have gaps between them in memory. A clone has none, and
    // LoadFloatMat() accepts only a file of exactly rows x cols floats.
    const cv::Mat whole = map.isContinuous() ? map : map.clone();
    return stored.write(pathOf(file), {whole.ptr<char>(), whole.total() * whole.elemSize()});
}

/// Empty on failure.
cv::Mat LoadFloatMat(const QString& path, int rows, int cols) {
    if (path.isEmpty() || rows <= 0 || cols <= 0) {
        LOG_E() << "Invalid pano map metadata, path=" << path << ", rows=" << rows << ", cols=" << cols;
        return {};
    }
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QFile::ReadOnly)) {
        LOG_E() << "Pano map file missing or unreadable: " << path;
        return {};
    }
    // Widened before the multiplication, which could overflow an int. A map of 100 rows and 200
    // columns must have 80000 bytes. The check comes before the matrix is allocated, so a wrong
    // description can't cause a huge allocation.
    const auto expected = static_cast<quint64>(rows) * static_cast<quint64>(cols) * sizeof(float);
    if (static_cast<quint64>(file.size()) != expected) {
        LOG_E() << "Unexpected pano map file size, path=" << path << ", expected=" << expected
                << ", actual=" << file.size();
        return {};
    }
    cv::Mat map(rows, cols, CV_32FC1);
    // checkRange() refuses maps with a NaN or an infinity, which raw bytes of the right length can
    // still contain.
    if (file.read(map.ptr<char>(), file.size()) == file.size() && cv::checkRange(map)) return map;
    LOG_E() << "Pano map file is damaged: " << path;
    return {};
}

// A key that is absent is neither a string nor an integer, so this finds missing fields as well as
// those of a wrong type.
bool isComplete(const cv::FileStorage& description) {
    return description["yaw_map"].isString() && description["pitch_map"].isString() &&
           description["pano_width"].isInt() && description["pano_height"].isInt() &&
           description["cur_width"].isInt() && description[kFrameHeightKey].isInt();
}

/// `path` is where the text comes from, for the log.
std::optional<AngleMaps> readMaps(const std::string& text, const QString& path) try {
    if (text.empty()) {
        LOG_E() << "pano map yml is empty, drop it: " << path;
        return std::nullopt;
    }
    // OpenCV throws on text that it can't parse. The handler around the whole function turns that
    // into an empty result, which loadMaps() treats as damage.
    const cv::FileStorage description(text, cv::FileStorage::READ | cv::FileStorage::MEMORY);
    if (!description.isOpened() || !isComplete(description)) {
        LOG_E() << "Incomplete or malformed pano map yml: " << path;
        return std::nullopt;
    }
    const cv::Size frame(description["cur_width"], description[kFrameHeightKey]);
    if (frame.empty() || std::max(frame.width, frame.height) > kLongestFrameSide) {
        LOG_E() << "invalid pano map preview size: " << frame.width << "x" << frame.height;
        return std::nullopt;
    }
    // The maps are looked for at the paths that the description holds. Both are read with the same
    // size, so they match pixel for pixel.
    const auto load = [&](const char* key) {
        return LoadFloatMat(QString::fromStdString(description[key].string()), description["pano_height"],
                            description["pano_width"]);
    };
    AngleMaps maps{.yaw = load("yaw_map"), .pitch = load("pitch_map"), .frameSize = frame};
    if (maps.yaw.empty() || maps.pitch.empty()) return std::nullopt;
    return maps;
} catch (const std::exception& error) {
    LOG_E() << "exception while reading pano map yml: " << path << ", error: " << error.what();
    return std::nullopt;
}

}  // namespace

// Sizes of the same shape share one panorama: 1920x1080 and 1280x720 both lead to the files with
// "16_9".
PanoramaFiles::PanoramaFiles(const QString& serial, QSize frameSize)
    : base_(PathHelper::GetUserDataDir(PathHelper::SafeFileName(serial) + '_' + aspectWord(frameSize) +
                                       "_pano")) {}

QString PanoramaFiles::picture(bool mirrored, bool mirroredVertically) const {
    // The flags become digits, so the picture that is mirrored only from left to right ends in
    // "_1_0.jpg".
    return base_ + QString("_%1_%2.jpg").arg(int{mirrored}).arg(int{mirroredVertically});
}

QString PanoramaFiles::pictureFor(const PictureForm& form) const {
    // Whether the picture appears mirrored from left to right is asked of SweepPath, which gets
    // the whole form; the vertical flag is taken as it is.
    return picture(SweepPath(form).showsMirrored(), form.mirroredVertically);
}

bool PanoramaFiles::save(const Panorama& panorama, const std::stop_token& stop) const {
    files::Replacement stored;
    // The order matters: a stop is looked for after the slow writing and just before the commit.
    // Each failure before that leaves the replacement uncommitted.
    return saveMaps(panorama.maps, stored) && SavePanoImage(panorama, stored) && !stop.stop_requested() &&
           stored.commit();
}

bool PanoramaFiles::SavePanoImage(const Panorama& panorama, files::Replacement& stored) const {
    const cv::Mat& pixels = panorama.picture;
    // The image only borrows the pixels, so the panorama must outlive it. The step is passed
    // because OpenCV's rows needn't be padded as Qt expects.
    const QImage image(pixels.data, pixels.cols, pixels.rows, static_cast<qsizetype>(pixels.step),
                       QImage::Format_BGR888);
    for (const bool vertically : {false, true}) {
        for (const bool mirrored : {false, true}) {
            const QImage asSeen = image.mirrored(mirrored, vertically);
            if (!SaveMatToJpegFile(picture(mirrored, vertically), asSeen, stored)) return false;
        }
    }
    return true;
}

bool PanoramaFiles::saveMaps(const AngleMaps& maps, files::Replacement& stored) const {
    cv::FileStorage description(".yml", cv::FileStorage::WRITE | cv::FileStorage::MEMORY);
    description.write("yaw_map", (base_ + kYawMap).toStdString());
    description.write("pitch_map", (base_ + kPitchMap).toStdString());
    description.write("cur_width", maps.frameSize.width);
    description.write(kFrameHeightKey, maps.frameSize.height);
    description.write("pano_width", maps.pitch.cols);
    description.write("pano_height", maps.pitch.rows);
    // Releasing the storage finishes the YAML text, so this must follow the last field.
    return stored.write(pathOf(base_ + kDescription), description.releaseAndGetString()) &&
           WriteMatAtomically(base_ + kYawMap, maps.yaw, stored) &&
           WriteMatAtomically(base_ + kPitchMap, maps.pitch, stored);
}

std::optional<AngleMaps> PanoramaFiles::loadMaps() const {
    const QString path = base_ + kDescription;
    const auto text = files::read(pathOf(path));
    // No description means that nothing was stored, and nothing is deleted. Only one that was read
    // and found bad leads to the removal below.
    if (!text) return std::nullopt;
    auto maps = readMaps(*text, path);
    if (!maps) remove();  // With its pictures left, the editor would offer no new sweep.
    return maps;
}

// Files that don't exist are passed over, so this also clears an incomplete set.
void PanoramaFiles::remove() const {
    for (const bool vertically : {false, true}) {
        for (const bool mirrored : {false, true})
            QFile::remove(picture(mirrored, vertically));
    }
    RemovePanoMapFiles();
}

void PanoramaFiles::RemovePanoMapFiles() const {
    for (const char* name : {kDescription, kYawMap, kPitchMap}) {
        QFile::remove(base_ + name);
        QFile::remove(base_ + name + ".tmp");  // Earlier versions could leave it behind.
    }
}

}  // namespace Webcam
