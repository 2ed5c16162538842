#include "support/running_program.h"

TEST(MainWindow, UnfoldsForACameraAndFoldsWithoutOne) {
    RunningProgram app;
    EXPECT_EQ(app.item("bottomBar").height(), 128);
    EXPECT_EQ(app.item("rightPanel").width(), 280);

    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("bottomBar"));
    EXPECT_TRUE(app.hides("rightPanel"));
}

TEST(MainWindow, MakesAPopupWhenItIsFirstOpened) {
    RunningProgram app({.cameras = {}});
    app.evaluate(R"(Qt.createQmlObject(`import "custom"; import "def"
        LazyPopup { name: "vulkanTip"; DefMessageBox { onOkClicked: close() } }`, mainWin.contentItem))");
    EXPECT_TRUE(app.evaluate("Views.vulkanTip.item === null").toBool());

    app.evaluate("Views.vulkanTip.open({ okText: 'Fine' })");
    EXPECT_TRUE(app->cameras.hasSecondaryPopup());
    app.click("DefMessageBox/Fine");
    EXPECT_TRUE(app.hides("DefMessageBox"));
    EXPECT_FALSE(app->cameras.hasSecondaryPopup());
}
