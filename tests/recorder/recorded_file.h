#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

/// A video file, read and decoded to its end.
struct RecordedFile {
    struct Picture {
        double time;          ///< In seconds of the file.
        std::string packet;   ///< As it lies in the file.
        std::int64_t number;  ///< The camera's number of the picture.
        bool flash;
    };
    explicit RecordedFile(const std::filesystem::path& path);

    /// When the camera's flashes began, in seconds of the file, by the numbers of the pictures nearby: right
    /// even where the picture itself was left out.
    std::vector<double> flashes(int fps) const;
    /// When the beeps began.
    std::vector<double> beeps() const;

    bool opened = false;
    std::string videoCodec;
    std::string audioCodec;
    std::vector<Picture> pictures;
    int rate = 0;
    std::vector<float> sound;  ///< The left channel.
};
