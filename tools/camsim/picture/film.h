#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>

#include "camsim/picture/picture.h"
#include "camsim/view.h"

/// A picture or video file, cut to fill a stream's pictures. The program ffmpeg decodes it: loading its
/// libraries would make every start of camsim slow.
class Film {
public:
    enum class Kind { Unreadable, Still, Moving };
    [[nodiscard]] static Kind kindOf(const std::filesystem::path& file);

    Film(const std::filesystem::path& file, PictureSize size, int fps);

    /// The whole picture, cut in the same way; null for a video.
    [[nodiscard]] static std::shared_ptr<const Picture> still(const std::filesystem::path& file,
                                                              PictureSize size);

    /// Reads the next picture; a video starts again at its end. False when no further one comes.
    [[nodiscard]] bool next(Picture& picture);

private:
    using Output = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
    static Output decode(const std::string& before, const std::filesystem::path& file,
                         const std::string& after);

    Output output_;
};
