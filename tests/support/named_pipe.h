#pragma once

#include <filesystem>

#include <gtest/gtest.h>
#include <sys/stat.h>

/// A file that makes whoever reads it wait for a writer.
inline void makeNamedPipe(const std::filesystem::path& file) {
    ASSERT_EQ(mkfifo(file.c_str(), 0600), 0);
}
