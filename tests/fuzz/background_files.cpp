// Pictures and videos that the service shows, whatever their names say.
#include "foundation/files.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "media/frame_util.h"
#include "media/looping_video.h"
#include "media/sound_length.h"
#include "service/overlay/layers/image_layer.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;

namespace {

constexpr std::chrono::milliseconds kStep(40);

// Input that doesn't open as a video is skipped. Five frames run past the end of the three-picture
// samples, so playing on after the last picture is tried too.
void play(const std::string& path) {
    const auto video = media::LoopingVideo::open(path);
    for (int frame = 0; video && frame < 5; ++frame) {
        const auto picture = video->nextFrame({});
        if (!picture) return;
        LOG_CHECK(video->durationOf(*picture).count() != 0);
        (void)video->timeOf(*picture);
    }
}

}  // namespace

std::vector<std::string> samples() {
    const ScratchPc pc;
    std::vector<std::string> files;
    // At 10 pictures a second, 0.1 s gives a single picture and 0.3 s gives three, enough for an
    // animation.
    for (const auto& [source, name] : {std::pair{"color=red:s=16x16:d=0.1:r=10", "a.png"},
                                       {"color=red:s=16x16:d=0.3:r=10", "a.gif"},
                                       {"color=red:s=16x16:d=0.3:r=10", "a.mp4"},
                                       {"anullsrc=d=0.1", "a.mp3"}}) {
        const std::string file = madeByFfmpeg(pc.folder() / name, std::string("-f lavfi -i ") + source);
        files.push_back(files::read(file).value());
    }
    return files;
}

// The folder is kept between inputs and the file overwritten. It is called a.gif whatever it
// holds, so the PNG, MP4 and MP3 samples also arrive under that name. The image layer is asked for
// pictures at 0, 40 and 80 ms.
void tryInput(std::string_view input) {
    static const ScratchPc pc;
    const std::string file = pc.folder() / "a.gif";
    pc.write(file, std::string(input));
    (void)FrameUtil::ReadImageFile(file);
    ImageLayer layer;
    if (layer.UploadIfNeeded({.content = file})) {
        for (int frame = 0; frame < 3; ++frame)
            (void)layer.GetTexture(frame * kStep);
    }
    play(file);
    (void)media::soundLength(file);
}
