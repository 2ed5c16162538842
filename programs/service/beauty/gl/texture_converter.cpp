/*
 * Converts textures between RGBA and other pixel formats, with one converter and one output
 * texture kept for each pair of formats in use. A conversion finds or makes its slot, gives the
 * output its room and draws into it.
 */
#include "service/beauty/gl/texture_converter.h"

using BEF::Format;

namespace {

GLenum glFormatOf(Format format) {
    // The channels keep their byte order: Bgr goes up as GL_RGB and Bgra as GL_RGBA, so swapping
    // them is left to a converter.
    if (format == Format::Rgb || format == Format::Bgr) return GL_RGB;
    return format == Format::I420 ? GL_RED : GL_RGBA;
}

}  // namespace

BEFTextureConverter::ConverterSlot::ConverterSlot(const gl::GlesApi& api, Pair pair)
    : converter(BEF::CreateConverter(api, pair.first, pair.second)), output(api) {
    converter->CreateProgram();
}

void BEFTextureConverter::UploadTexture(const void* bytes, cv::Size size, gl::Texture& texture,
                                        Format format) {
    texture.define(BEF::textureSize(size, format), glFormatOf(format), bytes);
}

std::optional<GLuint> BEFTextureConverter::ConvertTexture(GLuint input, Format from, Format to,
                                                          cv::Size size) {
    if (from == Format::Bgr) from = Format::Bgra;
    if (to == Format::Bgr) to = Format::Bgra;
    const auto hasSlot = [](Format format) { return format == Format::Bgra || format == Format::I420; };
    // Exactly one side must be Rgba. Bgr to Rgba passes as Bgra to Rgba, while Rgba to Rgba gives
    // nothing.
    if (!(to == Format::Rgba && hasSlot(from)) && !(from == Format::Rgba && hasSlot(to))) return std::nullopt;

    const Pair pair(from, to);
    // Built in place, as a slot's texture can be neither copied nor moved.
    ConverterSlot& slot = slots_.try_emplace(pair, api_, pair).first->second;
    UploadTexture(nullptr, size, slot.output, to);
    if (slot.converter->Convert(input, slot.output.name(), size) != 0) return std::nullopt;
    return slot.output.name();
}

bool BEFTextureConverter::ReadPixels(GLuint texture, void* buffer, cv::Size size, Format format) {
    const Format read = format == Format::I420 ? Format::I420 : Format::Rgba;
    return readBack_.read(texture, BEF::textureSize(size, read), glFormatOf(read), buffer);
}
