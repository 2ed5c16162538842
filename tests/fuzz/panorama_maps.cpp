// The description of a stored panorama's maps, and the maps.
#include <QImage>

#include "desktop/areas/sweep/panorama.h"
#include "desktop/areas/sweep/panorama_files.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

// Two rows of three equal values: little to write, as tryInput stores them anew for each input.
const AngleMaps kMaps{
    .yaw = cv::Mat1f(2, 3, 1.5F), .pitch = cv::Mat1f(2, 3, 0.5F), .frameSize = {1920, 1080}};

/// Stands in the inputs for what the paths of the maps begin with.
constexpr const char* kBase = "BASE";

QString description(const PanoramaFiles& store) {
    return store.PanoBasePath() + "yaw_pich.yml";
}

}  // namespace

// The scratch folder's path has no place in a corpus, so it is swapped for kBase here and put back
// by tryInput.
std::vector<std::string> samples() {
    const ScratchPc pc;
    const PanoramaFiles store("SN", {1920, 1080});
    LOG_CHECK(store.save({.picture = cv::Mat3b(2, 3), .maps = kMaps}));
    const std::string text = files::read(description(store).toStdU16String()).value();
    return {QString::fromStdString(text).replace(store.PanoBasePath(), kBase).toStdString()};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    const PanoramaFiles store("SN", {1920, 1080});
    // Has to come before the input is written, since saving writes the description too and would
    // replace it. It also undoes what the input before has left there.
    LOG_CHECK(store.save({.picture = cv::Mat3b(2, 3), .maps = kMaps}));
    QByteArray text(input.data(), static_cast<qsizetype>(input.size()));
    text.replace(kBase, store.PanoBasePath().toUtf8());
    pc.write(description(store).toStdString(), text.toStdString());
    (void)store.loadMaps();
}
