#pragma once

#include <QDir>
#include <QProcess>
#include <QTest>
#include <cmath>
#include <complex>
#include <numbers>
#include <span>
#include <vector>

#include <gmock/gmock.h>

#include "desktop/common/app_settings.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

using Sound = std::vector<float>;  ///< Mono, at 48 kHz unless said otherwise.

inline constexpr int kRate = 48000;

inline float toneSample(double hertz, std::int64_t index, int rate) {
    return 0.1f *
           static_cast<float>(std::sin(2 * std::numbers::pi * hertz * static_cast<double>(index) / rate));
}

/// With an amplitude of 0.1.
inline Sound tone(double hertz, double seconds) {
    Sound sound(static_cast<std::size_t>(seconds * kRate));
    for (std::size_t i = 0; i < sound.size(); ++i)
        sound[i] = toneSample(hertz, static_cast<std::int64_t>(i), kRate);
    return sound;
}

/// For how many seconds a tone of this pitch, a multiple of 100 Hz, is heard.
inline double secondsOfTone(std::span<const float> sound, double hertz) {
    constexpr std::size_t kWindow = kRate / 100;
    double seconds = 0;
    for (; sound.size() >= kWindow; sound = sound.subspan(kWindow)) {
        std::complex<double> sum;
        for (std::size_t i = 0; i < kWindow; ++i)
            sum += std::polar(1.0, 2 * std::numbers::pi * hertz * static_cast<double>(i) / kRate) *
                   double{sound[i]};
        if (2 * std::abs(sum) / kWindow > 0.025) seconds += 0.01;
    }
    return seconds;
}

inline double secondsOf(const Sound& sound) {
    return static_cast<double>(sound.size()) / kRate;
}

/// A file as another program decodes it.
inline Sound decoded(const QString& file) {
    QProcess ffmpeg;
    ffmpeg.start("ffmpeg", {"-v", "error", "-i", file, "-ac", "1", "-ar", "48000", "-f", "f32le", "-"});
    EXPECT_TRUE(ffmpeg.waitForFinished() && ffmpeg.exitCode() == 0) << ffmpeg.readAllStandardError().data();
    const QByteArray bytes = ffmpeg.readAllStandardOutput();
    const auto* samples = reinterpret_cast<const float*>(bytes.data());
    return {samples, samples + bytes.size() / 4};
}

/// A home with settings and an empty folder for a meeting.
class InMeetingFolder : public testing::Test {
protected:
    InMeetingFolder() { QDir().mkpath(folder); }

    [[nodiscard]] QStringList files() const { return QDir(folder).entryList(QDir::Files); }

    ScratchPc pc;
    Webcam::AppSettings settings;
    const QString folder = QString::fromStdString(pc.folder() / "meeting");
};
