#pragma once

#include <vector>

#include <opencv2/imgproc.hpp>

/// A framed whiteboard with some writing, which a test hangs on a wall. Corners go clockwise from the top
/// left.
class DrawnBoard {
public:
    using Corners = std::vector<cv::Point2f>;

    static constexpr int kWidth = 1200;
    static constexpr int kHeight = 800;
    static constexpr int kTagCell = 16;
    /// From the board's outer edge to the tags.
    static constexpr int kTagInset = 40;

    DrawnBoard() {
        cv::rectangle(face_, cv::Rect(0, 0, kWidth, kHeight), cv::Scalar::all(110), 16);
        for (int line = 0; line < 4; ++line)
            cv::putText(face_, "plan, build, try", {220, 240 + 120 * line}, cv::FONT_HERSHEY_SCRIPT_SIMPLEX,
                        2.4, {150, 60, 30}, 4);
    }

    /// Puts a tag into each of these corners.
    DrawnBoard& withTags(std::initializer_list<int> corners = {0, 1, 2, 3}) {
        cv::Mat tag(5 * kTagCell, 5 * kTagCell, CV_8UC3, cv::Scalar::all(20));
        tag(cv::Rect(kTagCell, kTagCell, 3 * kTagCell, kTagCell)) = kWhite;
        tag(cv::Rect(kTagCell, kTagCell, kTagCell, 3 * kTagCell)) = kWhite;
        for (const int corner : corners) {
            cv::Mat turned = tag.clone();
            for (int turn = 0; turn < corner; ++turn)
                cv::rotate(turned, turned, cv::ROTATE_90_CLOCKWISE);
            turned.copyTo(face_(tagPlace(corner)));
        }
        return *this;
    }

    /// Draws it into a BGR picture, and returns where the outer corners of its tags are there.
    Corners hang(cv::Mat& wall, const Corners& corners) const {
        const cv::Mat toWall = cv::getPerspectiveTransform(insetCorners(0), corners);
        cv::warpPerspective(face_, wall, toWall, wall.size(), cv::INTER_LINEAR, cv::BORDER_TRANSPARENT);
        Corners tags;
        cv::perspectiveTransform(insetCorners(kTagInset), tags, toWall);
        return tags;
    }

    static cv::Mat wall(cv::Size size) { return {size, CV_8UC3, cv::Scalar(160, 175, 185)}; }

    /// Corners in pixels of a picture, from corners as shares of it.
    static Corners scaled(Corners shares, cv::Size2f size) {
        for (cv::Point2f& corner : shares)
            corner = {corner.x * size.width, corner.y * size.height};
        return shares;
    }

    /// A place for it that is seen a little from the side, as shares of a landscape picture.
    static inline const Corners kAskew{{0.22f, 0.14f}, {0.8f, 0.19f}, {0.79f, 0.8f}, {0.23f, 0.86f}};

private:
    static inline const cv::Scalar kWhite = cv::Scalar::all(235);

    static cv::Rect tagPlace(int corner) {
        constexpr int kSide = 5 * kTagCell;
        return {corner == 1 || corner == 2 ? kWidth - kTagInset - kSide : kTagInset,
                corner >= 2 ? kHeight - kTagInset - kSide : kTagInset, kSide, kSide};
    }
    static Corners insetCorners(float inset) {
        return {{inset, inset},
                {kWidth - inset, inset},
                {kWidth - inset, kHeight - inset},
                {inset, kHeight - inset}};
    }

    cv::Mat face_{kHeight, kWidth, CV_8UC3, kWhite};
};
