/*
 * Checks the filters that foretell where a box will be. A predictor is used in turns: Propagate
 * gives the expected box for the next frame, then Update corrects it with the detected one. The
 * tests cover steady motion, the passage over the side edges of a panorama, boxes without a size,
 * and the exact arithmetic of the filter underneath.
 */
#include <cmath>

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/motion/box_filter.h"
#include "tracking/motion/track_predictor.h"

namespace vexa {
namespace {

using Box = cv::Rect2d;
using enum PredictorKind;

const cv::Size kImage(1000, 500);

void expectNear(const Box& actual, const Box& expected, double tolerance = 1e-3) {
    // Adding the distances of two opposite corners catches an error in size as well as in
    // position. With a NaN the comparison is false, so that fails too.
    EXPECT_LT(cv::norm(actual.tl() - expected.tl()) + cv::norm(actual.br() - expected.br()), tolerance)
        << actual << " instead of " << expected;
}

bool isFinite(const Box& box) {
    return std::isfinite(box.x + box.y + box.width + box.height);
}

TEST(TrackPredictor, FollowsASteadyMotion) {
    for (const PredictorKind kind : {Wrapping, Plain, SteadyWrapping, Steady, SteadyAdaptive, Panorama}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Box box(300, 200, 30, 60);
        const auto predictor = CreateTrackPredictor(kImage, box, kind);
        for (int frame = 0; frame < 60; ++frame) {
            box.x += 3;
            predictor->Propagate();
            predictor->Update(box);
        }
        box.x += 3;
        // The last step is predicted without having been seen. A predictor that stayed at the
        // previous box would be 3 of 30 pixels behind and reach only 27 / 33 = 0.82.
        EXPECT_GT(util::BoxIoU(predictor->Propagate(), box), 0.9);
    }
}

TEST(TrackPredictor, GoesRoundTheImage) {
    for (const PredictorKind kind : {Wrapping, SteadyWrapping}) {
        // The centre goes from 995 to 5 in an image 1000 wide: 10 pixels over the edge, or 990 the
        // other way. The corrected centre must lie on the short way, so a value in the middle of
        // the image means that the wrap was missed.
        const auto predictor = CreateTrackPredictor(kImage, {985, 200, 20, 40}, kind);
        predictor->Propagate();
        const double centre = centreOf(predictor->Update({-5, 200, 20, 40})).x;
        EXPECT_TRUE(centre > 995 || centre < 5.1) << centre;
    }
}

TEST(TrackPredictor, OptionsOfItsKinds) {
    EXPECT_EQ(CreateTrackPredictor(kImage, {}, None), nullptr);
    EXPECT_EQ(CreateTrackPredictor(kImage, {}, static_cast<PredictorKind>(6)), nullptr);
    // The centre is multiplied by 100 and the size is kept: (50, 40) becomes (5000, 4000), and
    // half of 20 less gives 4990 and 3990.
    const auto magnified = CreateTrackPredictor(kImage, {40, 30, 20, 20}, Magnified);
    expectNear(magnified->Propagate(), {4990, 3990, 20, 20});
}

TEST(TrackPredictor, NeverAnswersWithNaN) {
    // An empty box, one without width, one without height, one larger than the image and one that
    // sticks out at the bottom. Each serves as the start and as an update, since a ratio of sides
    // or a clipped box can fail in either place.
    const Box boxes[] = {{}, {10, 10, 0, 20}, {10, 10, 20, 0}, {-50, -50, 2000, 2000}, {500, 499, 5, 5}};
    for (int kind = 0; kind <= 7; ++kind) {
        for (const Box& first : boxes) {
            const auto predictor = CreateTrackPredictor(kImage, first, static_cast<PredictorKind>(kind));
            if (!predictor) continue;
            for (const Box& box : boxes)
                EXPECT_TRUE(isFinite(predictor->Propagate()) && isFinite(predictor->Update(box)));
        }
    }
}

TEST(BoxFilter, FollowsByItsNoise) {
    AmbaGeneralKalFlt filter(1);
    const Box box(10, 20, 40, 80);
    expectNear(filter.Init(box), box);
    filter.SetNoise(0.5, 0.5, 6, 6);
    expectNear(filter.Predict(), box);
    const double centre = centreOf(filter.Update(box + cv::Point2d(10, 0))).x;
    // The centre starts at 10 + 40 / 2 = 30 and is measured at 40. The filter covers P / (P + R)
    // of the way, here with an uncertainty of 1001 against a noise of 0.5, which ends near 39.995.
    EXPECT_NEAR(centre, 30 + 10 * 1001 / 1001.5, 1e-9);

    filter.Restart(4);
    filter.Init(box);
    // A restart after Init keeps the box, as the centre still sets out from 30. With a noise of 4
    // it covers one fifth of the way and ends at 32.
    filter.Restart(4);
    filter.Predict();
    EXPECT_NEAR(centreOf(filter.Update(box + cv::Point2d(10, 0))).x, 30 + 10. / 5, 1e-9);
}

TEST(BoxFilter, GoesToItsFirstBoxWithASize) {
    const Box box(10, 20, 40, 80);
    for (const bool isStarted : {false, true}) {
        AmbaGeneralKalFlt filter(1);
        if (isStarted) {
            // A box without height is reduced to the middle of its top edge, (20, 10), with no
            // size. The first real box then has to replace it almost entirely, just as in a filter
            // that was never started.
            EXPECT_EQ(filter.Init({10, 10, 20, 0}), Box(20, 10, 0, 0));
        }
        filter.Predict();
        expectNear(filter.Update(box), box, 1);
    }
}

}  // namespace
}  // namespace vexa
