#pragma once

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

#include "support/command_output.h"

/// The WAV files of five sentences that a person reads, 3 to 7 s each.
inline std::vector<std::filesystem::path> speechFiles() {
    std::vector<std::filesystem::path> files;
    for (const auto& entry :
         std::filesystem::directory_iterator("/usr/share/pocketsphinx/test/data/librivox"))
        if (entry.path().extension() == ".wav") files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

/// All of them, one after the other: 25 s of mono at 48 kHz.
inline std::vector<float> realSpeech() {
    std::string command = "ffmpeg -v error -nostdin";
    const auto files = speechFiles();
    for (const auto& file : files)
        command += " -i '" + file.string() + "'";
    const std::string bytes =
        commandOutput(command + " -filter_complex concat=v=0:a=1:n=" + std::to_string(files.size()) +
                      " -ar 48000 -ac 1 -f f32le -");
    std::vector<float> samples(bytes.size() / sizeof(float));
    std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
    return samples;
}
