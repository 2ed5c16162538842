#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include <gtest/gtest.h>

/// Lets the ffmpeg command make a file from these arguments; returns its path.
inline std::string madeByFfmpeg(const std::filesystem::path& file, const std::string& arguments) {
    const std::string command = "ffmpeg -v error -y " + arguments + " 'file:" + file.string() + "'";
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    return file.string();
}
