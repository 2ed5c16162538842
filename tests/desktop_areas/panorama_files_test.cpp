/*
 * Saves a small panorama, loads it back, and checks what survives a cancelled save, an unwritable
 * picture and damaged maps. PanoramaFiles writes four pictures, two maps and their description
 * under one base name in the user data folder. Two of the tests list that whole folder, hidden
 * files included, so a leftover file fails them.
 */
#include "desktop/areas/sweep/panorama_files.h"

#include <QDir>
#include <QImage>

#include <opencv2/core.hpp>

#include "desktop/areas/sweep/panorama.h"
#include "desktop/common/path_helper.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

class StoredPanorama : public testing::Test {
protected:
    StoredPanorama() {
        panorama.picture(cv::Rect(0, 0, 20, 8)) = cv::Scalar(0, 0, 255);
        cv::randu(panorama.maps.yaw, -180, 180);
        cv::randu(panorama.maps.pitch, -90, 90);
    }

    // Rewrites one stored file through the edit. The file is emptied first, or old bytes would
    // survive an edit that shortens it. A failed ASSERT leaves only this helper, and the calling
    // test goes on.
    void change(const char* ending, const std::function<void(QByteArray&)>& edit) const {
        QFile file(files.PanoBasePath() + ending);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        QByteArray bytes = file.readAll();
        edit(bytes);
        file.resize(0);
        file.write(bytes);
    }

    ScratchPc pc;
    PanoramaFiles files{"../会议: 1", {736, 1280}};
    Panorama panorama{cv::Mat::zeros(16, 40, CV_8UC3),
                      {cv::Mat(6, 9, CV_32FC1), cv::Mat(6, 9, CV_32FC1), {736, 1280}}};
};

TEST_F(StoredPanorama, ComesBackUnderItsNamesInEveryMirroring) {
    ASSERT_TRUE(files.save(panorama));
    // The slash and the colon become underscores, so the name stays within the folder. A frame of
    // 736 by 1280 is filed as 9_16, though it reduces exactly to 23:40.
    const QString base = ".._会议_ 1_9_16_pano";
    EXPECT_EQ(QDir(PathHelper::GetUserDataDir({})).entryList(QDir::Files | QDir::Hidden),
              (QStringList{base + "_0_0.jpg", base + "_0_1.jpg", base + "_1_0.jpg", base + "_1_1.jpg",
                           base + "pitch_map.bin", base + "yaw_map.bin", base + "yaw_pich.yml"}));
    const auto maps = files.loadMaps();
    ASSERT_TRUE(maps);
    EXPECT_EQ(cv::norm(maps->yaw, panorama.maps.yaw) + cv::norm(maps->pitch, panorama.maps.pitch), 0);
    EXPECT_EQ(maps->frameSize, cv::Size(736, 1280));

    // Red covers x 0 to 19 and y 0 to 7. Half a turn is expected to swap left and right only: red
    // at (38, 1), not at (38, 14).
    const std::pair<PictureForm, QPoint> redCorners[] = {{{}, {1, 1}},
                                                         {{.mirrored = true}, {38, 1}},
                                                         {{.rotation = 2}, {38, 1}},
                                                         {{.mirroredVertically = true}, {1, 14}}};
    for (const auto& [form, corner] : redCorners)
        EXPECT_GT(QImage(files.pictureFor(form)).pixelColor(corner).red(), 200);

    files.remove();
    EXPECT_TRUE(QDir(PathHelper::GetUserDataDir({})).isEmpty(QDir::Files | QDir::Hidden));
}

TEST_F(StoredPanorama, StaysWhenTheNextOneIsCancelledOrCannotBeWritten) {
    ASSERT_TRUE(files.save(panorama));
    Panorama next = panorama;
    // Copying a cv::Mat shares its pixels. Assigned without the new matrix, the sum could be
    // written into the buffer shared with panorama, and the last comparison would prove nothing.
    next.maps.yaw = cv::Mat(panorama.maps.yaw + 1);
    std::stop_source cancelled;
    cancelled.request_stop();
    EXPECT_FALSE(files.save(next, cancelled.get_token()));
    next.picture = cv::Mat();
    EXPECT_FALSE(files.save(next));
    EXPECT_EQ(cv::norm(files.loadMaps().value().yaw, panorama.maps.yaw), 0);
    EXPECT_EQ(QDir(PathHelper::GetUserDataDir({})).entryList(QDir::Files | QDir::Hidden).size(), 7);
}

TEST_F(StoredPanorama, DamagedMapsAreDeleted) {
    // A replacement whose text isn't found changes nothing, so the maps would load and the test
    // fail: the keys are pinned as spelt here. Bytes of 0xff read as NaN floats.
    const std::pair<const char*, std::function<void(QByteArray&)>> damages[] = {
        {"yaw_pich.yml", [](QByteArray& text) { text.clear(); }},
        {"yaw_pich.yml", [](QByteArray& text) { text = "\x01 no: [description"; }},
        {"yaw_pich.yml", [](QByteArray& text) { text.replace("cur_hegiht", "other"); }},
        {"yaw_pich.yml", [](QByteArray& text) { text.replace("cur_width: 736", "cur_width: 0"); }},
        {"yaw_pich.yml", [](QByteArray& text) { text.replace("pano_width: 9", "pano_width: 2000000000"); }},
        {"yaw_map.bin", [](QByteArray& map) { map.chop(4); }},
        {"pitch_map.bin", [](QByteArray& map) { map.fill('\xff'); }}};
    for (const auto& [ending, damage] : damages) {
        ASSERT_TRUE(files.save(panorama));
        change(ending, damage);
        EXPECT_FALSE(files.loadMaps()) << ending;
        for (const char* name : {"yaw_pich.yml", "yaw_map.bin", "pitch_map.bin"})
            EXPECT_FALSE(QFile::exists(files.PanoBasePath() + name));
    }
}

}  // namespace
