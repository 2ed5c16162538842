#include "tracking/single/staple/colour_names.h"

#include <fstream>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "support/fresh_process.h"
#include "support/scratch_pc.h"

namespace {

/// Names each colour by its row's number, and that number plus 1 to 9.
class TableFile {
public:
    explicit TableFile(int rows) {
        std::ofstream file(path());
        for (int row = 0; row < rows; ++row) {
            for (int name = 0; name < 10; ++name)
                file << row + name << (name < 9 ? '\t' : '\n');
        }
    }

    [[nodiscard]] std::string path() const { return pc_.folder() / "colour_names"; }

private:
    ScratchPc pc_;
};

std::vector<cv::Mat> planesOf(const cv::Mat& patch, const std::string& table) {
    std::vector<cv::Mat> planes;
    vot::ColourNamesFeature(planes, patch, 4, table);
    return planes;
}

TEST(ColourNames, TellTheMeanOfEachCell) {
    inFreshProcess([] {
        cv::Mat patch(9, 8, CV_8UC3, cv::Scalar(255, 255, 255));  // The last row fills no cell.
        patch(cv::Rect(0, 0, 4, 4)) = cv::Scalar(0, 0, 0);
        patch(cv::Rect(4, 0, 2, 4)) = cv::Scalar(8, 16, 24);
        const TableFile table(32768);
        const std::vector<cv::Mat> planes = planesOf(patch, table.path());
        ASSERT_EQ(planes.size(), 10);
        for (int name = 0; name < 10; ++name) {
            const cv::Mat1f plane = planes[name];
            ASSERT_EQ(plane.size(), cv::Size(2, 2));
            EXPECT_FLOAT_EQ(plane(0, 0), name);
            EXPECT_FLOAT_EQ(plane(0, 1), (1024 + 2 * 32 + 3 + 32767) / 2.F + name);
            EXPECT_FLOAT_EQ(plane(1, 1), 32767 + name);
        }
        EXPECT_EQ(planesOf(patch, "another").size(), 10);
    });
}

TEST(ColourNames, AreLeftOutWithoutACompleteTable) {
    inFreshProcess([] {
        const cv::Mat patch(8, 8, CV_8UC3, cv::Scalar());
        EXPECT_TRUE(planesOf(patch, TableFile(32767).path()).empty());
        EXPECT_TRUE(planesOf(patch, TableFile(32768).path()).empty());
    });
}

}  // namespace
