/*
 * Checks the library of virtual backgrounds and the thumbnails made for them, with real files in a
 * scratch home folder. The fixture's helpers write pictures and videos there, encoded by Qt or by
 * FFmpeg, and the tests hand their paths to the library or straight to GenerateThumbnails. What
 * the library remembers is read back from its JSON list. A Library made anew on the same folders
 * plays the next start of the program, so several tests build a second one to see what was stored.
 */
#include <QImage>
#include <QJsonObject>
#include <QProcess>

#include <gmock/gmock.h>

#include "desktop/common/json_list.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/backgrounds/background_check.h"
#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/backgrounds/thumbnails.h"
#include "foundation/files.h"
#include "support/scratch_pc.h"

using namespace Webcam;
using Library = BackgroundTemplateManager;

namespace {

// The scratch PC is made afresh for each test, so ids, the list and the thumbnails start from
// nothing.
class Backgrounds : public testing::Test {
protected:
    QString file(const QString& name) const {
        const QString path = QString::fromStdString(pc.home()) + "/" + name;
        // Makes the folder but not the file, so a path from here can also stand for a file that is
        // missing.
        QDir().mkpath(QFileInfo(path).path());
        return path;
    }
    QString write(const QString& name, const QByteArray& content) const {
        QFile out(file(name));
        EXPECT_TRUE(out.open(QIODevice::WriteOnly) && out.write(content) == content.size());
        // The file is closed when out goes out of scope here, so the content is on disk before the
        // caller uses the path.
        return out.fileName();
    }
    static QByteArray encoded(QSize size, const char* format) {
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::gray);
        QBuffer bytes;
        // The buffer needn't be opened first, as Qt's image writer opens a closed device itself.
        image.save(&bytes, format);
        return bytes.data();
    }
    QString picture(const QString& name, QSize size = {16, 9}) const {
        return write(name, encoded(size, "png"));
    }
    /// The words are FFmpeg's for the input.
    QString video(const QString& name, const QString& words) const {
        // The words are split at single spaces, so a path among them mustn't contain any. The
        // output file is added after the split and stays one argument.
        EXPECT_EQ(QProcess::execute("ffmpeg", ("-v error -y " + words).split(' ') << file(name)), 0);
        return file(name);
    }
    static QStringList listed() {
        QStringList names;
        // Keeps the order of the list, which is the order in which the entries were added, oldest
        // first.
        for (const QJsonValue entry : readJsonList(PathHelper::GetAppLocalDataDir() + "/custom_camera.json"))
            names += QFileInfo(entry["path"].toString()).fileName();
        return names;
    }

    ScratchPc pc;
};

TEST_F(Backgrounds, EveryBuiltInOneWouldBeAcceptedFromTheUserToo) {
    for (int id = 0; id < kBuiltinBackgrounds; ++id) {
        const QString upright = AdjustBackgroundPathForResolution(builtinBackgroundFile(id), id, true);
        // The ids 3 to 12 have a second file for an upright picture; for the others the same path
        // comes back.
        EXPECT_EQ(upright != builtinBackgroundFile(id), id >= 3 && id <= 12) << id;
        EXPECT_EQ(GenerateThumbnails(builtinBackgroundFile(id), {}).result, kBackgroundAccepted) << id;
        EXPECT_FALSE(QImage(builtinThumbnailFile(id)).isNull()) << id;
    }
}

// The built-in backgrounds hold the ids 0 to 14, so the user's twenty get 15 to 34.
TEST_F(Backgrounds, TakesTwentyOfTheUsersAndShowsTheNewestFirst) {
    Library library;
    const BackgroundTemplateProxyModel sorted(library);
    const auto shownId = [&](int row) { return sorted.index(row, 0).data(Library::Id).toInt(); };
    for (int number = 0; number < 20; ++number)
        EXPECT_EQ(library.AddItem(picture(QString("%1.png").arg(number))).id, 15 + number);
    EXPECT_EQ(library.AddItem(picture("more.png")).result, kLibraryFull);
    EXPECT_EQ(listed().size(), 20);
    library.RemoveItem(17);
    // The removed entry makes room for one more, and the new picture takes over the free id 17. It
    // is still the newest, so it is shown first, before 34.
    EXPECT_EQ(library.AddItem(file("more.png")).id, 17);
    library.SelectItem(3);
    // Rows 0 to 19 are the user's, newest first; the 15 built-in ones follow in rows 20 to 34 by
    // rising id. That 3 is selected doesn't move it.
    EXPECT_THAT((std::array{shownId(0), shownId(1), shownId(20), shownId(23), shownId(34)}),
                testing::ElementsAre(17, 34, 0, 3, 14));
    // A new start numbers the entries by their place in the list. The newest is the last of twenty
    // and so becomes 34, which is why an id is looked up together with its path.
    EXPECT_EQ(Library().presentId(17, file("more.png")), 34) << "at the next start";
}

TEST_F(Backgrounds, AMissingFileKeepsItsEntryAndCostsNoOtherItsOwn) {
    // The same picture may be added twice and then has two entries.
    for (const char* name : {"a.png", "b.png", "c.png", "b.png"})
        ASSERT_EQ(Library().AddItem(picture(name)).result, kBackgroundAccepted);
    QFile::remove(file("a.png"));
    Library library;
    // Of the four entries the one without its file isn't shown: 15 built-in ones and 3 of the
    // user's make 18. Their ids are b = 15, c = 16 and the second b = 17.
    EXPECT_EQ(library.imageBackgroundCount(), 18);
    // A built-in background can't be removed, so this leaves the list as it was.
    library.RemoveItem(0);
    library.RemoveItem(17);
    EXPECT_EQ(listed(), QStringList({"a.png", "b.png", "c.png"}));
    library.RemoveItem(16);
    // With its file back, the entry counts again at the next start: 15 + 2 = 17.
    picture("a.png");
    EXPECT_EQ(listed(), QStringList({"a.png", "b.png"}));
    EXPECT_EQ(Library().imageBackgroundCount(), 17);
}

TEST_F(Backgrounds, ADamagedListOutlastsTheNextPictureThatIsAdded) {
    const std::string list = (PathHelper::GetAppLocalDataDir() + "/custom_camera.json").toStdString();
    const std::string damaged = R"([{"path": "/home/anna/beach.jpg"}, {"pa)";
    // The temporary stream is closed at the end of the statement, so the library reads the whole
    // content.
    std::ofstream(list) << damaged;
    ASSERT_EQ(Library().AddItem(picture("a.png")).result, kBackgroundAccepted);
    EXPECT_EQ(listed(), QStringList("a.png"));
    EXPECT_EQ(files::read(list + ".damaged"), damaged);
}

TEST_F(Backgrounds, TwoVideosOfOneNameEachShowTheirOwnPictureAlsoAfterANewStart) {
    ASSERT_EQ(Library().AddItem(video("one/clip.mp4", "-f lavfi -i color=red:64x48 -frames:v 1")).result, 0);
    ASSERT_EQ(Library()
                  .AddItem(video("two/clip.MOV", "-f lavfi -i color=blue:64x48 -frames:v 3 -pix_fmt yuv444p"))
                  .result,
              0);
    const Library library;
    const auto shown = [&](int row) {
        return QImage(library.item(row)->data(Library::ThumbnailUrl).toUrl().toLocalFile()).pixelColor(9, 9);
    };
    // The colours pass through lossy video and JPEG, so the test asks for a strong red or blue and
    // not for 255.
    EXPECT_GT(shown(15).red(), 200);
    EXPECT_GT(shown(16).blue(), 200);
    // The second clip has the same base name and must get a number, or its thumbnail would replace
    // the first.
    EXPECT_EQ(QDir(PathHelper::GetUserDataDir("Thumbnail")).entryList(QDir::Files),
              QStringList({"clip.jpg", "clip_2.jpg"}));
}

TEST_F(Backgrounds, TurnsThumbnailsAsAViewerWould) {
    // Red on the left, to be turned a quarter clockwise.
    const QString plain = video("plain.mp4", "-f lavfi -i color=red:48x64,pad=96:64:0:0:blue -frames:v 1");
    const QImage turned(
        GenerateThumbnails(video("turned.mp4", "-i " + plain + " -c copy -metadata:s:v rotate=-90"), {})
            .file);
    // Turned, the frame is 64 wide and 96 high. Fitted into 96 x 64 it is about 43 wide, so x = 48
    // lies in the picture, whose red side is now on top, and x = 4 in the dark bar beside it.
    ASSERT_EQ(turned.size(), QSize(96, 64));
    EXPECT_GT(turned.pixelColor(48, 8).red(), 200);
    EXPECT_LT(turned.pixelColor(4, 8).value(), 30);

    const QByteArray turnRight =
        QByteArray::fromHex("ffe10022 457869660000 4d4d002a00000008 0001 011200030000000100060000 00000000");
    // The block goes in behind the first two bytes, the marker with which a JPEG starts.
    const QString photo = write("photo.old.jpg", encoded({32, 16}, "jpg").insert(2, turnRight));
    EXPECT_EQ(QImage(GenerateThumbnails(photo, {}).file).size(), QSize(16, 32));
    // With a file where the folder should be, no thumbnail can be stored, and the photo itself is
    // shown instead.
    QDir(PathHelper::GetUserDataDir("Thumbnail")).removeRecursively();
    std::ofstream(PathHelper::GetUserDataDir("Thumbnail").toStdString()) << "a file in the folder's place";
    EXPECT_EQ(GenerateThumbnails(photo, {}).file, photo);
}

TEST_F(Backgrounds, RefusesWhatIsTooBigOrNoPicture) {
    // Its header promises 30000 x 30000 pixels, which would take 3.6 GB.
    QByteArray bomb = encoded({16, 16}, "jpg");
    // In a JPEG the height and the width, two bytes each, come 5 bytes after the start of the
    // frame marker. 0x7530 is 30000.
    bomb.replace(bomb.indexOf("\xff\xc0") + 5, 4, QByteArray::fromHex("75307530"));
    // The cases lie close on both sides of each limit. 4000 x 1000 passes, so a great width alone
    // is no reason to refuse. The zeros after a PNG's end don't harm the picture, so full.png has
    // exactly 21 MiB and is accepted, and one byte more is too large. film.webm holds a good PNG
    // and is refused for its extension.
    const std::pair<QString, int> cases[] = {
        {picture("fits.png", {1920, 1088}), kBackgroundAccepted},
        {picture("panorama.JPEG", {4000, 1000}), kBackgroundAccepted},
        {picture("big.png", {1921, 1089}), kResolutionTooHigh},
        {write("bomb.jpg", bomb), kResolutionTooHigh},
        {video("big.avi", "-f lavfi -i color=red:2560x1440 -frames:v 1"), kResolutionTooHigh},
        {write("full.png", encoded({16, 9}, "png").leftJustified(21 << 20, 0)), kBackgroundAccepted},
        {write("over.png", encoded({16, 9}, "png").leftJustified((21 << 20) + 1, 0)), kFileTooLarge},
        {picture("film.webm"), kUnsupportedType},
        {write("cut.png", encoded({900, 900}, "png").left(200)), kBackgroundUnusable},
        {video("sound.mp4", "-f lavfi -i sine -t 0.1"), kBackgroundUnusable},
        {file("gone.jpg"), kBackgroundUnusable},
    };
    for (const auto& [path, result] : cases)
        EXPECT_EQ(GenerateThumbnails(path, {}).result, result) << path.toStdString();
    // Which error an empty video gives is left open; it has to be a negative one.
    EXPECT_LT(GenerateThumbnails(write("empty.mp4", {}), {}).result, 0);
}

}  // namespace
