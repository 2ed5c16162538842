/*
 * Checks how the program describes the PC it runs on, and that its identity lasts. The facts and
 * services come from files that the test writes to the scratch PC before it asks for the report.
 * The annotations and the system context describe the same PC in different forms, so both are
 * compared with the same facts.
 */
#include <QFile>
#include <QRegularExpression>

#include <gtest/gtest.h>

#include "desktop/common/app_settings.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/report_context.h"
#include "desktop/common/services.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

class ThisPcTest : public testing::Test {
protected:
    // Comes before the settings, which need the scratch PC's folders from their first moment to
    // their last.
    ScratchPc pc;
    AppSettings settings;
};

TEST_F(ThisPcTest, IsDescribedInReports) {
    // The memory is one MiB short of 8 GiB, as a PC with reserved memory tells it. Undone by
    // rounding it would show as 7.999023; the report must say 8.
    pc.write("pc/facts.json", R"json({"memoryBytes": 8588886016, "processor": {"name": "Quick CPU"},
        "operatingSystem": {"name": "System", "shortName": "System 7", "fullName": "System 7.1 (x)"},
        "graphicsAdapters": [{"description": "Card A"}, {"description": "Card B"},
                             {"description": "Software", "isProcessor": true}],
        "displayDrivers": [{"name": "Card A", "version": "31.0"}]})json");
    // The two ids differ so that the check shows which is taken: the one for normal use, not the
    // one for development.
    pc.write("pc/services.ini",
             "[other]\nanalytics=https://a\nanalytics_app_id=10000029\n"
             "analytics_app_id_develop=10000030\nopen_api=https://o\n");

    auto annotations = Helper::GetAnnotations();
    // Each name is followed by a comma here, even the last, while the context below has commas
    // just between them. The adapter marked as a processor is in neither.
    EXPECT_EQ(annotations["kor_gpu"], "Card A, Card B, ");
    EXPECT_EQ(annotations["kor_cpu"], "Quick CPU");
    EXPECT_EQ(annotations["kor_os_version"], "System 7.1 (x)");
    EXPECT_EQ(annotations["kor_os"], "System");
    EXPECT_EQ(annotations["app_id"], "10000029");
    EXPECT_EQ(annotations["app_domain"], "https://a");
    EXPECT_EQ(annotations["oss_request_upload_url"], "https://o/app/service/common/info");

    auto context = Helper::GetSystemContext();
    EXPECT_EQ(context["gpu"], "Card A, Card B");
    EXPECT_EQ(context["ram"], "8.000000");
    EXPECT_EQ(context["driver"], "Card A, driver version: 31.0");
    EXPECT_EQ(context["windows_os_version"], "System 7");
    // Both reports must name the same PC, or they couldn't be matched.
    EXPECT_EQ(context["uuid"], annotations["kor_uuid"]);
}

TEST_F(ThisPcTest, KeepsItsIdentity) {
    const QString identity = Helper::GetHostUUID();
    EXPECT_TRUE(identity.contains(QRegularExpression("^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$")));
    // The second call finds the identity that the first one stored.
    EXPECT_EQ(Helper::GetHostUUID(), identity);
    QFile file(PathHelper::GetAppLocalDataDir() + "/event/hostid");
    // Opening for writing empties the file. An empty file must not pass as an identity, so a new
    // one is made.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));  // Emptied.
    file.close();
    EXPECT_NE(Helper::GetHostUUID(), identity);
}

}  // namespace
