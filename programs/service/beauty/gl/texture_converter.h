#pragma once

#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "service/beauty/gl/color_converters.h"

/// Brings pictures into textures, converts them and reads them back. Sizes are those of the pictures, and
/// rows have no padding. Its context must be current for all of it, also for its end.
class BEFTextureConverter {
public:
    explicit BEFTextureConverter(const gl::GlesApi& api) : api_(api), readBack_(api) {}

    /// Without bytes the texture only gets its room.
    static void UploadTexture(const void* bytes, cv::Size size, gl::Texture& texture, BEF::Format format);

    /// Between RGBA and BGRA, BGR or I420. The texture that it returns is valid until the next conversion of
    /// the same pair. Nothing for another pair, and when GL fails.
    [[nodiscard]] std::optional<GLuint> ConvertTexture(GLuint input, BEF::Format from, BEF::Format to,
                                                       cv::Size size);

    /// I420 comes as it is, all else with four bytes a pixel.
    [[nodiscard]] bool ReadPixels(GLuint texture, void* buffer, cv::Size size, BEF::Format format);

private:
    using Pair = std::pair<BEF::Format, BEF::Format>;

    struct ConverterSlot {
        ConverterSlot(const gl::GlesApi& api, Pair pair);

        std::unique_ptr<BEF::BEFColorConverter> converter;
        gl::Texture output;
    };

    const gl::GlesApi& api_;
    std::map<Pair, ConverterSlot> slots_;
    gl::Framebuffer readBack_;
};
