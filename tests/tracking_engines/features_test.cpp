/*
 * Tests how images become feature tensors for the different kinds of network. The helper builds a
 * new extractor for each call and appends what it yields to the fixture's features, so one test
 * can check the order of several calls, and another that failures add nothing.
 */
#include "tiny_engines.h"
#include "tracking/features/feature_extractor_context.h"

namespace vexa {
namespace {

class Features : public TinyEngines {
protected:
    int extract(const char* name, FeatureKind kind, const cv::Mat& image, EngineType type = kMnn) {
        return FeatureExtractorContext(model(name), FeatureExtractorConfig(kind), type)
            .Extract(image, features);
    }

    FeatureExtractor::Features features;
};

TEST_F(Features, EachKindHasItsTensorsAndItsNormalisation) {
    ASSERT_EQ(extract("face", FeatureKind::Face, orange()), 0);
    ASSERT_EQ(extract("general", FeatureKind::General, orange(CV_8UC4)), 0);
    ASSERT_EQ(extract("general512", FeatureKind::General512, orange()), 0);
    ASSERT_THAT(features,
                testing::ElementsAre(testing::SizeIs(256), testing::SizeIs(4), testing::SizeIs(512)));
    EXPECT_THAT(floatsAt(features[0].data(), 3), closeTo({0.5686f, -0.2157f, -0.6078f}));
    // These two kinds use a mean and a deviation per channel: red gives (200 / 255 - 0.485) /
    // 0.229 = 1.307. The fourth channel of the general image leaves no trace.
    for (const int i : {1, 2})
        EXPECT_THAT(floatsAt(features[i].data(), 3), closeTo({1.3070f, -0.2850f, -0.9330f}));

    features.clear();
    ASSERT_EQ(extract("six", FeatureKind::SixOutputs, orange()), 0);
    // One network gives six tensors of one value each, and as the values differ, a swapped order
    // would show.
    EXPECT_EQ(features, (FeatureExtractor::Features{{876}, {879}, {910}, {913}, {944}, {947}}));
}

TEST_F(Features, TellsWhatDoesNotFit) {
    EXPECT_EQ(extract("face", FeatureKind::Face, {}), 2);
    EXPECT_EQ(extract("face", FeatureKind::Face, orange(CV_8UC1)), 3);
    EXPECT_EQ(extract("face", FeatureKind::Face, orange(), EngineType::TensorRT), 140);
    expectRefusal(14, "describes no model", [&] { return extract("face", FeatureKind{4}, orange()); });
    expectRefusal(109, "doesn't fit", [&] { return extract("general512", FeatureKind::Face, orange()); });
    expectRefusal(28, "no output feat",
                  [&] { return extract("face_misnamed", FeatureKind::Face, orange()); });
    EXPECT_TRUE(features.empty());
}

}  // namespace
}  // namespace vexa
