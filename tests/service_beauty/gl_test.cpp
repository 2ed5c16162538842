/*
 * Converts small noise pictures between pixel formats with OpenGL ES and compares them with
 * OpenCV's conversion of the same bytes. The bytes are uploaded to a texture, converted into
 * another one and read back. GL objects can be made and deleted only while a context is current,
 * so SetUp makes it current before it builds the converter, and TearDown drops the converter
 * first.
 */
#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "platform/system/shared_library.h"
#include "service/beauty/gl/effect_gl_context.h"
#include "service/beauty/gl/texture_converter.h"
#include "support/scratch_pc.h"

using BEF::Format;

namespace {

class Gl : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(egl.load(eglLibrary) && gles.load(glesLibrary));
        ASSERT_TRUE(context.initGLContext() && context.makeCurrent());
        converter.emplace(gles);
    }
    void TearDown() override {
        converter.reset();
        context.doneCurrent();
    }

    // A BGR row here has 54 bytes, but GL's default alignment of 4 would expect 56. An upload that
    // kept the default would skew the picture.
    cv::Mat converted(const cv::Mat& bytes, Format from, Format to) {
        gl::Texture input(gles);
        BEFTextureConverter::UploadTexture(bytes.data, kSize, input, from);
        // value() throws if the conversion was refused, which fails the test instead of reading
        // from no texture.
        return read(converter->ConvertTexture(input.name(), from, to, kSize).value(), to);
    }
    cv::Mat read(GLuint texture, Format format) {
        // I420 is read as single bytes with all three planes below each other: 18 by 12, or 216
        // bytes, for a picture of 18 by 8.
        cv::Mat bytes(BEF::textureSize(kSize, format), format == Format::I420 ? CV_8U : CV_8UC4);
        EXPECT_TRUE(converter->ReadPixels(texture, bytes.data, kSize, format));
        return bytes;
    }
    static cv::Mat byOpenCv(const cv::Mat& bytes, cv::ColorConversionCodes code) {
        cv::Mat result;
        cv::cvtColor(bytes, result, code);
        return result;
    }
    static cv::Mat noise(cv::Size size, int type) {
        cv::Mat bytes(size, type);
        // The upper bound is exclusive, so values run from 16 to 235, the range of luma in video.
        // The fixed seed repeats them on every run.
        cv::RNG(1).fill(bytes, cv::RNG::UNIFORM, 16, 236);
        return bytes;
    }

    const cv::Size kSize{18, 8};  ///< Rows of one or three bytes a pixel aren't aligned.
    ScratchPc pc;
    gl::Resolver eglLibrary = gl::openLibrary(platform::SharedLibrary::eglName());
    gl::Resolver glesLibrary = gl::openLibrary(platform::SharedLibrary::glesName());
    gl::EglApi egl;
    gl::GlesApi gles;
    BYTED_EFFECT::EffectGLContext context{egl};
    // Optional because it can't be built until the context is current.
    std::optional<BEFTextureConverter> converter;
};

TEST_F(Gl, SwapsRedAndBlue) {
    const cv::Mat bgra = noise(kSize, CV_8UC4), bgr = noise(kSize, CV_8UC3);
    const cv::Mat rgba = byOpenCv(bgra, cv::COLOR_BGRA2RGBA);
    // Alpha is noise as well, so a norm of 0 also proves that it was carried over unchanged.
    EXPECT_EQ(cv::norm(converted(bgra, Format::Bgra, Format::Rgba), rgba), 0);
    EXPECT_EQ(cv::norm(converted(rgba, Format::Rgba, Format::Bgra), bgra), 0);
    EXPECT_EQ(cv::norm(converted(bgr, Format::Bgr, Format::Rgba), byOpenCv(bgr, cv::COLOR_BGR2RGBA)), 0);
}

TEST_F(Gl, ConvertsI420BothWays) {
    const cv::Mat i420 = noise(BEF::textureSize(kSize, Format::I420), CV_8U);
    EXPECT_LE(cv::norm(converted(i420, Format::I420, Format::Rgba), byOpenCv(i420, cv::COLOR_YUV2RGBA_I420),
                       cv::NORM_INF),
              2);

    // Doubling a 9 by 4 picture without blending gives each 2 by 2 block one colour. Chroma is
    // stored once per block, so the way it is averaged can't cause a difference.
    cv::Mat blocks;
    cv::resize(byOpenCv(noise(kSize / 2, CV_8UC3), cv::COLOR_RGB2RGBA), blocks, kSize, 0, 0,
               cv::INTER_NEAREST);
    cv::Mat overWhite = blocks.clone();
    // A fully transparent block must come out as if it lay on white, with a luma near 235. If
    // alpha were ignored, the 9s would give about 24.
    blocks(cv::Rect(0, 0, 2, 2)) = cv::Scalar(9, 9, 9, 0);
    overWhite(cv::Rect(0, 0, 2, 2)) = cv::Scalar::all(255);
    EXPECT_LE(cv::norm(converted(blocks, Format::Rgba, Format::I420),
                       byOpenCv(overWhite, cv::COLOR_RGBA2YUV_I420), cv::NORM_INF),
              2);
}

TEST_F(Gl, ConvertsYuy2OnlyThroughAConverterOfItsOwn) {
    const cv::Mat yuy2 = noise(kSize, CV_8UC2);
    gl::Texture input(gles), output(gles);
    BEFTextureConverter::UploadTexture(yuy2.data, kSize, input, Format::Yuy2);
    // Without data this just reserves the storage that the conversion fills.
    BEFTextureConverter::UploadTexture(nullptr, kSize, output, Format::Rgba);
    EXPECT_FALSE(converter->ConvertTexture(input.name(), Format::Yuy2, Format::Rgba, kSize));
    EXPECT_FALSE(BEF::CreateConverter(gles, Format::Yuy2, Format::I420));

    const auto own = BEF::CreateConverter(gles, Format::Yuy2, Format::Rgba);
    // The program has to exist before Convert. Both calls return 0 for success, and an empty width
    // gives -1.
    ASSERT_EQ(own->CreateProgram(), 0);
    EXPECT_EQ(own->Convert(input.name(), output.name(), {0, 8}), -1);
    ASSERT_EQ(own->Convert(input.name(), output.name(), kSize), 0);
    EXPECT_LE(
        cv::norm(read(output.name(), Format::Rgba), byOpenCv(yuy2, cv::COLOR_YUV2RGBA_YUY2), cv::NORM_INF),
        2);
}

TEST_F(Gl, ContextIsMadeOnceAndReleasedOnce) {
    // SetUp has already made the context, so a second attempt must be refused.
    EXPECT_FALSE(context.initGLContext());
    converter.reset();
    EXPECT_TRUE(context.doneCurrent() && context.releaseGLContext());
    // Each call has to return false for the next to be tried, so passing means that all three were
    // refused. TearDown calls doneCurrent once more after this and ignores the result.
    EXPECT_FALSE(context.releaseGLContext() || context.makeCurrent() || context.swapBuffers());
}

}  // namespace
