#pragma once

// The vector path, written once and compiled once for each instruction set. It must not call an inline
// function that other files call too, since the linker might keep the copy with the newer instructions for
// all of them.
//
// A vector has one or two lanes of 16 bytes. Each lane works on 16 pixels of
// its own, and the comments speak of one lane.

#include <immintrin.h>

#include "image/simd/vector_rows.h"

namespace qorm {
namespace {

using Byte = std::uint8_t;

constexpr int kLane = 16;
constexpr int kNothing = -1;  ///< As the source of a shuffled byte, it gives 0.

__m128i loadLane(const Byte* from) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
}
void storeLane(Byte* to, __m128i lane) {
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), lane);
}

#ifdef __AVX2__

#define QORM_SIMD(instruction) _mm256_##instruction
using Bytes = __m256i;

/// The second lane's bytes lie 16 pixels behind the first one's.
template <int PixelBytes>
Bytes load(const Byte* from) {
    if constexpr (PixelBytes == 1) return _mm256_loadu_si256(reinterpret_cast<const Bytes*>(from));
    return _mm256_set_m128i(loadLane(from + kLane * PixelBytes), loadLane(from));
}
template <int PixelBytes>
void store(Byte* to, Bytes bytes) {
    storeLane(to, _mm256_castsi256_si128(bytes));
    storeLane(to + kLane * PixelBytes, _mm256_extracti128_si256(bytes, 1));
}
/// Eight bytes into the lower half of each lane.
Bytes loadHalves(const Byte* from) {
    return _mm256_set_m128i(_mm_loadu_si64(from + 8), _mm_loadu_si64(from));
}
void storeHalves(Byte* lower, Byte* upper, Bytes bytes) {
    const Bytes sorted = _mm256_permute4x64_epi64(bytes, _MM_SHUFFLE(3, 1, 2, 0));
    storeLane(lower, _mm256_castsi256_si128(sorted));
    storeLane(upper, _mm256_extracti128_si256(sorted, 1));
}

#else

#define QORM_SIMD(instruction) _mm_##instruction
using Bytes = __m128i;

template <int PixelBytes>
Bytes load(const Byte* from) {
    return loadLane(from);
}
template <int PixelBytes>
void store(Byte* to, Bytes bytes) {
    storeLane(to, bytes);
}
Bytes loadHalves(const Byte* from) {
    return _mm_loadu_si64(from);
}
void storeHalves(Byte* lower, Byte* upper, Bytes bytes) {
    _mm_storeu_si64(lower, bytes);
    _mm_storeu_si64(upper, _mm_srli_si128(bytes, 8));
}

#endif

constexpr int kBlock = sizeof(Bytes);  ///< Pixels in one step of a loop.

/// Eight signed 16-bit numbers, with the operators of C++.
using Words [[gnu::vector_size(sizeof(Bytes))]] = std::int16_t;

Words all(int value) {
    return Words(QORM_SIMD(set1_epi16)(static_cast<std::int16_t>(value)));
}
Words evenBytes(Bytes bytes) {
    return Words(bytes) & 0xFF;
}
Words oddBytes(Bytes bytes) {
    return Words(QORM_SIMD(srli_epi16)(bytes, 8));
}
Bytes saturatedBytes(Words first, Words second) {
    return QORM_SIMD(packus_epi16)(Bytes(first), Bytes(second));
}

/// x * weight / kOne, rounded to the nearest integer.
Words roundedProduct(Words x, Words weight) {
    return Words(QORM_SIMD(mulhrs_epi16)(Bytes(x + x), Bytes(weight)));
}

/// Byte i of the result is byte `Source(i)` of the argument.
template <auto Source>
Bytes shuffled(Bytes bytes) {
    struct Order {
        Byte sources[kBlock];
    };
    static constexpr Order kOrder = [] {
        Order order{};
        for (int i = 0; i < kBlock; ++i)
            order.sources[i] = static_cast<Byte>(Source(i % kLane));
        return order;
    }();
    return QORM_SIMD(shuffle_epi8)(bytes, load<1>(kOrder.sources));
}

/// Where the value of a pixel lies in a vector of one channel.
using PixelOrder = int (*)(int pixel);
constexpr int inSequence(int pixel) {
    return pixel;
}
constexpr int evenFirst(int pixel) {
    return pixel / 2 + pixel % 2 * 8;
}

/// What one channel gives to the 16 bytes number `Part` of pixels with three channels.
template <PixelOrder Order, int Part, int Channel>
Bytes spreadChannel(Bytes channel) {
    return shuffled<[](int i) {
        const int byte = Part * 16 + i;
        return byte % 3 == Channel ? Order(byte / 3) : kNothing;
    }>(channel);
}

template <PixelOrder Order, int Part = 0>
void storeThreeChannels(Byte* to, Bytes first, Bytes second, Bytes third) {
    store<3>(to + Part * 16, spreadChannel<Order, Part, 0>(first) | spreadChannel<Order, Part, 1>(second) |
                                 spreadChannel<Order, Part, 2>(third));
    if constexpr (Part < 2) storeThreeChannels<Order, Part + 1>(to, first, second, third);
}

/// Adds an opaque alpha.
template <PixelOrder Order>
void storeFourChannels(Byte* to, Bytes first, Bytes second, Bytes third) {
    first = shuffled<Order>(first);
    second = shuffled<Order>(second);
    third = shuffled<Order>(third);
    const Bytes alpha = QORM_SIMD(set1_epi8)(-1);
    const auto storeEight = [](Byte* pixels, Bytes firstTwo, Bytes lastTwo) {
        store<4>(pixels, QORM_SIMD(unpacklo_epi16)(firstTwo, lastTwo));
        store<4>(pixels + 16, QORM_SIMD(unpackhi_epi16)(firstTwo, lastTwo));
    };
    storeEight(to, QORM_SIMD(unpacklo_epi8)(first, second), QORM_SIMD(unpacklo_epi8)(third, alpha));
    storeEight(to + 32, QORM_SIMD(unpackhi_epi8)(first, second), QORM_SIMD(unpackhi_epi8)(third, alpha));
}

/// One channel of 16 pixels that have three.
template <int Channel, int Part = 0>
Bytes loadChannel(const Byte* pixels) {
    const Bytes found = shuffled<[](int pixel) {
        const int byte = pixel * 3 + Channel;
        return byte / 16 == Part ? byte % 16 : kNothing;
    }>(load<3>(pixels + Part * 16));
    if constexpr (Part < 2) return found | loadChannel<Channel, Part + 1>(pixels);
    return found;
}

/// Calls `convert<Layout>()`, so that the layout is known when the loop is compiled.
template <class Convert>
void withLayout(RgbLayout layout, Convert convert) {
    if (layout.channels == 3 && layout.blue_index == 0) return convert.template operator()<RgbLayout{3, 0}>();
    if (layout.channels == 3) return convert.template operator()<RgbLayout{3, 2}>();
    if (layout.blue_index == 0) return convert.template operator()<RgbLayout{4, 0}>();
    convert.template operator()<RgbLayout{4, 2}>();
}

// From RGB

struct EightPixels {
    Bytes blueRed;  ///< In pairs.
    Words green;
};

/// Pixels `First` to `First + 3` of a block: their pairs of blue and red, then their greens as words.
template <RgbLayout Layout, int First>
Bytes loadFourPixels(const Byte* block) {
    constexpr int kStart = First * Layout.channels;
    constexpr int kLastLoad = kLane * Layout.channels - 16;  // Nothing is read beyond the block.
    constexpr int kLoad = kStart < kLastLoad ? kStart : kLastLoad;
    return shuffled<[](int i) {
        const int pixel = kStart - kLoad + i % 8 / 2 * Layout.channels;
        if (i < 8) return pixel + (i % 2 == 0 ? Layout.blue_index : Layout.redIndex());
        return i % 2 == 0 ? pixel + 1 : kNothing;
    }>(load<Layout.channels>(block + kLoad));
}

template <RgbLayout Layout, int First>
EightPixels loadEightPixels(const Byte* block) {
    const Bytes low = loadFourPixels<Layout, First>(block);
    const Bytes high = loadFourPixels<Layout, First + 4>(block);
    return {.blueRed = QORM_SIMD(unpacklo_epi64)(low, high),
            .green = Words(QORM_SIMD(unpackhi_epi64)(low, high))};
}

/// Weights for the three colours, so small that their sum of products fits 16 bits.
struct SmallWeights {
    SmallWeights(int red, int green, int blue) : blueRed(all(red * 256 + (blue & 0xFF))), green(all(green)) {}

    [[nodiscard]] Words sum(EightPixels pixels) const {
        return Words(QORM_SIMD(maddubs_epi16)(pixels.blueRed, Bytes(blueRed))) + pixels.green * green;
    }

    Words blueRed;
    Words green;
};

class YuvFromRgb {
public:
    /// Each luma weight is cut in two, 128 * coarse + fine. Green takes what rounding leaves, so that the
    /// fine weights all but cancel.
    explicit YuvFromRgb(const RGBtoYUVCoeffs& c)
        : YuvFromRgb(c, coarse(c.kR), coarse(c.kR + c.kG + c.kB) - coarse(c.kR) - coarse(c.kB),
                     coarse(c.kB)) {}

    /// Without the offset of the range.
    [[nodiscard]] Words luma(EightPixels pixels) const {
        return roundedQuotientBy128(coarse_.sum(pixels) + (fine_.sum(pixels) >> 7));
    }

    [[nodiscard]] Bytes lumaBytes(Words first, Words second) const {
        return QORM_SIMD(add_epi8)(saturatedBytes(first, second), offset_);
    }

    [[nodiscard]] Words u(EightPixels pixels, Words luma) const {
        return chroma(evenBytes(pixels.blueRed), luma, u_);
    }
    [[nodiscard]] Words v(EightPixels pixels, Words luma) const {
        return chroma(oddBytes(pixels.blueRed), luma, v_);
    }

    /// U and V of the four even pixels, in pairs.
    [[nodiscard]] Words evenPairs(EightPixels pixels, Words luma) const {
        constexpr auto kEvenColours = [](int i) { return i % 2 == 0 ? i / 4 * 4 + i % 4 / 2 : kNothing; };
        constexpr auto kEvenTwice = [](int i) { return i / 4 * 4 + i % 2; };
        return chroma(Words(shuffled<kEvenColours>(pixels.blueRed)), Words(shuffled<kEvenTwice>(Bytes(luma))),
                      Words(QORM_SIMD(unpacklo_epi16)(Bytes(u_), Bytes(v_))));
    }

private:
    static int coarse(int weight) { return (weight + 64) / 128; }
    static Words roundedQuotientBy128(Words x) {
        return Words(QORM_SIMD(mulhrs_epi16)(Bytes(x), Bytes(all(256))));
    }

    YuvFromRgb(const RGBtoYUVCoeffs& c, int red, int green, int blue)
        : coarse_(red, green, blue),
          fine_(c.kR - 128 * red, c.kG - 128 * green, c.kB - 128 * blue),
          offset_(QORM_SIMD(set1_epi8)(static_cast<char>(c.y_offset))),
          gain_(all(c.ky)),
          u_(all(c.kU)),
          v_(all(c.kV)) {}

    [[nodiscard]] Words chroma(Words colour, Words luma, Words weight) const {
        return roundedProduct(colour - roundedProduct(luma, gain_), weight) + kNeutralChroma;
    }

    SmallWeights coarse_;
    SmallWeights fine_;
    Bytes offset_;
    Words gain_;
    Words u_;
    Words v_;
};

/// 16 pixels in two halves, with their luma.
struct RgbBlock {
    EightPixels first, second;
    Words firstLuma, secondLuma;
};

/// Calls `use(yuv, x, block)` for each block of the row.
template <class Use>
[[gnu::flatten]] void forEachBlock(const RGBtoYUVCoeffs& coeffs, RgbLayout layout, int count, const Byte* rgb,
                                   Use use) {
    const YuvFromRgb yuv(coeffs);
    withLayout(layout, [&]<RgbLayout Layout> {
        for (int x = 0; x < count; x += kBlock) {
            const EightPixels first = loadEightPixels<Layout, 0>(rgb + x * Layout.channels);
            const EightPixels second = loadEightPixels<Layout, 8>(rgb + x * Layout.channels);
            use(yuv, x, RgbBlock{first, second, yuv.luma(first), yuv.luma(second)});
        }
    });
}

void storeChroma(ChromaRow<Byte> row, int x, Bytes pairs) {
    if (row.step == 2) return store<1>(row.u + x, pairs);
    const Bytes planes = saturatedBytes(evenBytes(pairs), oddBytes(pairs));
    storeHalves(row.u + x / 2, row.v + x / 2, planes);
}

// To RGB

/// Fixed-point numbers in two halves, so that eight of them fit two vectors.
struct Fixed {
    Words whole;
    Words fraction;  ///< From 0 to kOne - 1.
};

Fixed product(Words x, Words weight) {
    return {.whole = Words(QORM_SIMD(mulhi_epi16)(Bytes(x << 2), Bytes(weight))),
            .fraction = Words(QORM_SIMD(mullo_epi16)(Bytes(x), Bytes(weight))) & (kOne - 1)};
}

Fixed productPlusHalf(Words x, Words weight) {
    return {.whole = roundedProduct(x, weight), .fraction = product(x, weight).fraction ^ kHalf};
}

Fixed operator+(Fixed a, Fixed b) {
    const Words fractions = a.fraction + b.fraction;
    return {.whole = a.whole + b.whole + (fractions >> kFractionBits), .fraction = fractions & (kOne - 1)};
}

/// What the chroma of eight pixels adds to each colour, with the half that rounds.
struct ChromaTerms {
    Fixed red, green, blue;
};

template <RgbLayout Layout, bool Limited>
class RgbFromYuv {
public:
    /// The weights of red and blue don't all fit 16 bits, so they are kept less one.
    explicit RgbFromYuv(const YUVtoRGBCoeffs& c)
        : black_(QORM_SIMD(set1_epi8)(static_cast<char>(c.y_offset))),
          gain_(all(c.ky)),
          rv_(all(c.rv - kOne)),
          gu_(all(c.gu)),
          gv_(all(c.gv)),
          bu_(all(c.bu - kOne)) {}

    [[nodiscard]] ChromaTerms terms(Words u, Words v) const {
        u -= kNeutralChroma;
        v -= kNeutralChroma;
        ChromaTerms terms{.red = productPlusHalf(v, rv_),
                          .green = productPlusHalf(u, gu_) + product(v, gv_),
                          .blue = productPlusHalf(u, bu_)};
        terms.red.whole += v;
        terms.blue.whole += u;
        return terms;
    }

    void storeBlock(Byte* to, Bytes luma, const ChromaTerms& ofEven, const ChromaTerms& ofOdd) const {
        if constexpr (Limited) luma = QORM_SIMD(subs_epu8)(luma, black_);
        const Fixed even = stretched(evenBytes(luma));
        const Fixed odd = stretched(oddBytes(luma));
        const auto colour = [&](Fixed ChromaTerms::*term) {
            return saturatedBytes(wholeSum(even, ofEven.*term), wholeSum(odd, ofOdd.*term));
        };
        constexpr bool kBlueFirst = Layout.blue_index == 0;
        const Bytes first = colour(kBlueFirst ? &ChromaTerms::blue : &ChromaTerms::red);
        const Bytes third = colour(kBlueFirst ? &ChromaTerms::red : &ChromaTerms::blue);
        if constexpr (Layout.channels == 3) {
            storeThreeChannels<evenFirst>(to, first, colour(&ChromaTerms::green), third);
        } else {
            storeFourChannels<evenFirst>(to, first, colour(&ChromaTerms::green), third);
        }
    }

private:
    [[nodiscard]] Fixed stretched(Words luma) const { return Limited ? product(luma, gain_) : Fixed{luma}; }

    static Words wholeSum(Fixed luma, Fixed term) {
        const Words sum = luma.whole + term.whole;
        // Luma of the full range has no fraction. A comparison that holds gives -1.
        return Limited ? sum - (luma.fraction > all(kOne - 1) - term.fraction) : sum;
    }

    Bytes black_;
    Words gain_, rv_, gu_, gv_, bu_;
};

/// Calls `convert(rgb, x, byte)` for each block of a row, with its first pixel and that pixel's first byte.
template <class Convert>
[[gnu::flatten]] void forEachBlock(const YUVtoRGBCoeffs& coeffs, RgbLayout layout, int count,
                                   Convert convert) {
    withLayout(layout, [&]<RgbLayout Layout> {
        const auto run = [&](const auto rgb) {
            for (int x = 0; x < count; x += kBlock)
                convert(rgb, x, x * Layout.channels);
        };
        coeffs.ky == kOne ? run(RgbFromYuv<Layout, false>(coeffs)) : run(RgbFromYuv<Layout, true>(coeffs));
    });
}

Bytes loadChromaPairs(ChromaRow<const Byte> row, int x) {
    if (row.step == 2) return load<1>(row.u + x);
    return QORM_SIMD(unpacklo_epi8)(loadHalves(row.u + x / 2), loadHalves(row.v + x / 2));
}

void rgbToLuma(const RGBtoYUVCoeffs& coeffs, RgbLayout layout, int count, const Byte* rgb, Byte* y) {
    forEachBlock(coeffs, layout, count, rgb, [=](const YuvFromRgb& yuv, int x, const RgbBlock& block) {
        store<1>(y + x, yuv.lumaBytes(block.firstLuma, block.secondLuma));
    });
}

void rgbToYuv420(const RGBtoYUVCoeffs& coeffs, RgbLayout layout, int count, const Byte* rgb, Byte* y,
                 ChromaRow<Byte> chroma) {
    forEachBlock(coeffs, layout, count, rgb, [=](const YuvFromRgb& yuv, int x, const RgbBlock& block) {
        const auto& [first, second, firstLuma, secondLuma] = block;
        store<1>(y + x, yuv.lumaBytes(firstLuma, secondLuma));
        storeChroma(chroma, x,
                    saturatedBytes(yuv.evenPairs(first, firstLuma), yuv.evenPairs(second, secondLuma)));
    });
}

void rgbToYuv444(const RGBtoYUVCoeffs& coeffs, RgbLayout layout, int count, const Byte* rgb, Byte* yuv) {
    forEachBlock(coeffs, layout, count, rgb, [to = yuv](const YuvFromRgb& yuv, int x, const RgbBlock& block) {
        const auto& [first, second, firstLuma, secondLuma] = block;
        storeThreeChannels<inSequence>(to + x * 3, yuv.lumaBytes(firstLuma, secondLuma),
                                       saturatedBytes(yuv.u(first, firstLuma), yuv.u(second, secondLuma)),
                                       saturatedBytes(yuv.v(first, firstLuma), yuv.v(second, secondLuma)));
    });
}

void yuv420ToRgb(const YUVtoRGBCoeffs& coeffs, RgbLayout layout, int count, ChromaRow<const Byte> chroma,
                 LumaToRgb upper, LumaToRgb lower) {
    forEachBlock(coeffs, layout, count, [=](const auto& rgb, int x, int byte) {
        const Bytes pairs = loadChromaPairs(chroma, x);
        const ChromaTerms terms = rgb.terms(evenBytes(pairs), oddBytes(pairs));
        rgb.storeBlock(upper.rgb + byte, load<1>(upper.y + x), terms, terms);
        rgb.storeBlock(lower.rgb + byte, load<1>(lower.y + x), terms, terms);
    });
}

void yuv444ToRgb(const YUVtoRGBCoeffs& coeffs, RgbLayout layout, int count, const Byte* yuv, Byte* rgb) {
    forEachBlock(coeffs, layout, count, [yuv, to = rgb](const auto& rgb, int x, int byte) {
        const Byte* pixels = yuv + x * 3;
        const Bytes u = loadChannel<1>(pixels);
        const Bytes v = loadChannel<2>(pixels);
        rgb.storeBlock(to + byte, loadChannel<0>(pixels), rgb.terms(evenBytes(u), evenBytes(v)),
                       rgb.terms(oddBytes(u), oddBytes(v)));
    });
}

constexpr VectorRows kRows{kBlock, rgbToLuma, rgbToYuv420, rgbToYuv444, yuv420ToRgb, yuv444ToRgb};

}  // namespace
}  // namespace qorm
