#include <cstdio>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>
#include <vector>

#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "tracking/engine_factory.h"
#include "tracklab/person_detector.h"
#include "vision/common/log.h"
#include "vision/detection/detector.h"
#include "vision/models/model_dencrypt.h"

namespace {

constexpr const char* kUsage = R"(tracklab detect PICTURE [--png OUT]
    Prints "label score x y w h" for each person or thing in the picture. OUT gets the picture with their boxes.
)";

int fail(const std::string& reason) {
    std::cerr << "tracklab: " << reason << '\n';
    return 1;
}

void draw(const vexa::ObjectDetection& found, cv::Mat& picture) {
    const cv::Scalar green(0, 255, 0);
    constexpr int kTextHeight = 12;
    const cv::Rect box = found.box;
    cv::rectangle(picture, box, green, 2);
    cv::putText(picture, cv::format("%s %.2f", found.label.c_str(), found.score),
                {box.x, std::max(box.y - 4, kTextHeight)}, cv::FONT_HERSHEY_SIMPLEX, 0.45, green, 1,
                cv::LINE_AA);
}

bool writePng(const std::string& path, const cv::Mat& picture) {
    std::vector<unsigned char> bytes;
    if (!cv::imencode(".png", picture, bytes)) return false;
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return file.flush().good();
}

int detect(const std::string& picturePath, const std::optional<std::string>& pngPath) {
    cv::Mat picture = cv::imread(picturePath);
    if (picture.empty()) return fail(picturePath + " can't be read as a picture");

    vexa::SetLogLevel(0);  // The log would mix with the results.
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(0);
    const auto detector = vexa::EngineFactory().makeDetector(
        tracklab::personDetectorPath(), tracklab::personDetectorConfig(), vexa::EngineType::MNN);
    if (const int status = detector->GetStatus())
        return fail(tracklab::personDetectorPath() + " can't be loaded as a network: status " +
                    std::to_string(status));
    std::vector<vexa::ObjectDetection> results;
    if (const int status = detector->Detect(picture, results, /*do_nms=*/true))
        return fail("the detector failed with status " + std::to_string(status));

    for (const vexa::ObjectDetection& found : results) {
        std::printf("%s %.4f %.3f %.3f %.3f %.3f\n", found.label.c_str(), found.score, found.box.x,
                    found.box.y, found.box.width, found.box.height);
        draw(found, picture);
    }
    if (std::fflush(stdout) != 0) return fail("the results can't be written");
    return !pngPath || writePng(*pngPath, picture) ? 0 : fail(*pngPath + " can't be written");
}

}  // namespace

int main(int argc, char** argv) try {
    const std::vector<std::string> words(argv + 1, argv + argc);
    if (words.size() == 2 && words[0] == "detect") return detect(words[1], std::nullopt);
    if (words.size() == 4 && words[0] == "detect" && words[2] == "--png") return detect(words[1], words[3]);
    std::cerr << kUsage;
    return 2;
} catch (const std::exception& error) {
    return fail(error.what());
}
