#include <QQmlExpression>
#include <QWheelEvent>

#include <gmock/gmock.h>

#include "support/patience.h"
#include "theme/scene.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// What a control reported, one word a signal; scenes append to "log".
class ControlsTest : public testing::Test {
protected:
    /// The control, as text with the id "it", sits at 100, 100 in a window.
    QQuickItem* show(const QByteArray& control) {
        root_ = scene.load(
            "import QtQuick\nimport QtQuick.Controls.Basic\nItem { id: root\n"
            "property var log: []\nfunction say(word) { log.push(String(word)) }\n"
            "property alias subject: it\n" +
            control + "}");
        return root_ ? qobject_cast<QQuickItem*>(root_->property("subject").value<QObject*>()) : nullptr;
    }
    std::vector<std::string> said() {
        std::vector<std::string> words;
        for (const QVariant& word : root_->property("log").toList())
            words.push_back(word.toString().toStdString());
        root_->setProperty("log", QVariantList());
        return words;
    }
    QVariant evaluate(const QString& expression) {
        return QQmlExpression(qmlContext(root_), root_, expression).evaluate();
    }
    void click(QPoint at, Qt::MouseButton button = Qt::LeftButton) {
        scene.view().grabWindow();  // Everything is laid out by then.
        QTest::mouseMove(&scene.view(), at);
        QTest::mouseClick(&scene.view(), button, {}, at);
    }
    void press(Qt::Key key) { QTest::keyClick(&scene.view(), key); }
    void type(const char* text) {
        for (; *text; ++text)
            QTest::keyClick(&scene.view(), *text);
    }
    void turnWheel(QPoint at, int angle) {
        QWheelEvent event(at, at, {}, {0, angle}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&scene.view(), &event);
    }

    Scene scene;
    QObject* root_ = nullptr;
};

}  // namespace

TEST_F(ControlsTest, SliderStepsWithinItsLimitsByKeysAndArrows) {
    struct Case {
        double from, to, step, value;
        Qt::Key key;
        const char* asked;
    };
    for (const Case& c :
         {Case{0, 10, 0.1, 9.95, Qt::Key_Up, "10"}, Case{0, 1, 0.01, 0.25, Qt::Key_Up, "26"},
          Case{-3, 3, 0.3, -2.9, Qt::Key_Down, "-3"}, Case{0, 100, 1, 50, Qt::Key_Down, "49"}}) {
        ASSERT_TRUE(show(
            QString("Def.DefSlider { id: it; x: 100; y: 100; width: 264; from: %1; to: %2; stepSize: %3; "
                    "value: %4; onConfirm: root.say(outValue) }")
                .arg(c.from)
                .arg(c.to)
                .arg(c.step)
                .arg(c.value)
                .toUtf8()));
        press(c.key);
        EXPECT_THAT(said(), IsEmpty()) << "the keys belong to the value under the pointer only";
        QTest::mouseMove(&scene.view(), {340, 122});
        ASSERT_TRUE(eventually([&] { return evaluate("it.showAdjustButtons").toBool(); }));
        press(c.key);
        EXPECT_THAT(said(), ElementsAre(c.asked));
        QTest::mouseMove(&scene.view(), {5, 5});
    }
}

TEST_F(ControlsTest, SliderLeavesTheKeysToWhoTypes) {
    ASSERT_TRUE(
        show("Custom.CustomTextFiled { focus: true; Component.onCompleted: forceActiveFocus() }\n"
             "Def.DefSlider { id: it; x: 100; y: 100; width: 264 }"));
    QTest::mouseMove(&scene.view(), {340, 122});
    ASSERT_TRUE(eventually([&] { return evaluate("it.showAdjustButtons").toBool(); }));
    EXPECT_FALSE(evaluate("it.activeFocus").toBool());
}

TEST_F(ControlsTest, SliderShowsWhatItsArrowsChanged) {
    ASSERT_TRUE(
        show("Def.DefSlider { id: it; x: 100; y: 100; width: 264; to: 100; stepSize: 1; value: 50; "
             "valueText: value; onConfirm: { root.say(outValue); value = outValue }\n"
             "onAddPressAndHold: root.say('held') }"));
    const QPoint up(356, 117);
    QTest::mouseMove(&scene.view(), up);
    ASSERT_TRUE(eventually([&] { return evaluate("it.showAdjustButtons").toBool(); }));
    click(up);
    click(up + QPoint(0, 10));
    click(up + QPoint(0, 10));
    EXPECT_THAT(said(), ElementsAre("51", "50", "49"));
    EXPECT_TRUE(evaluate("it.activeFocus").toBool()) << "the arrows keep the keys";

    QTest::mousePress(&scene.view(), Qt::LeftButton, {}, up);
    ASSERT_TRUE(eventually([&] { return root_->property("log").toList().size() >= 2; }));
    QTest::mouseRelease(&scene.view(), Qt::LeftButton, {}, up);
    EXPECT_THAT(said(), testing::Each("held"));
}

TEST_F(ControlsTest, SliderReportsEachStepOfADragButGathersKeys) {
    ASSERT_TRUE(
        show("Def.DefSlider { id: it; x: 100; y: 100; width: 264; to: 100; stepSize: 1; value: 50; "
             "onMoved: root.say('moved') }"));
    const QPoint handle(232, 154);
    QTest::mousePress(&scene.view(), Qt::LeftButton, {}, handle);
    for (int x = 1; x <= 20; ++x)
        QTest::mouseMove(&scene.view(), handle + QPoint(x * 4, 0));
    const size_t during = said().size();
    EXPECT_GE(during, 15u);  // The first moves may count as a press that trembles.
    QTest::mouseRelease(&scene.view(), Qt::LeftButton, {}, handle + QPoint(80, 0));
    QTest::qWait(300);
    said();

    for (int i = 0; i < 20; ++i)
        press(Qt::Key_Left);
    EXPECT_THAT(said(), IsEmpty());
    ASSERT_TRUE(eventually([&] { return !root_->property("log").toList().isEmpty(); }));
    EXPECT_THAT(said(), ElementsAre("moved"));
}

TEST_F(ControlsTest, TypedValuesAreConfirmedOnce) {
    struct Case {
        const char* control;
        const char* typed;
        std::vector<std::string> confirmed;
        const char* shown;
    };
    for (const Case& c : {
             Case{"Custom.CustomContextButton { txt: '50'", "73", {"73"}, "73"},
             Case{"Custom.CustomContextButton { txt: '50'; validator: null", "-0", {"0.0"}, "0.0"},
             Case{"Custom.CustomContextButton { txt: '50'", "", {}, "50"},
             Case{"Custom.CustomContextButton { txt: '50'", "999", {"99"}, "99"},
             Case{"Custom.CustomContextButton { txt: '250'; isShutter: true", "", {}, "1/250"},
             Case{"Custom.CustomContextButton { txt: '250'; isShutter: true; validator: null",
                  "500",
                  {"1/500"},
                  "1/500"},
             Case{"Custom.CustomZoomButton { txt: '50'", "", {"50"}, "50"},
         }) {
        ASSERT_TRUE(
            show(QByteArray(c.control) + "; id: it; x: 100; y: 100; onConfirm: value => root.say(value) }"));
        QTest::mouseDClick(&scene.view(), Qt::LeftButton, {}, {120, 113});
        ASSERT_TRUE(evaluate("it.input.activeFocus").toBool());
        evaluate("it.input.selectAll()");
        press(Qt::Key_Backspace);
        type(c.typed);
        press(Qt::Key_Return);
        EXPECT_EQ(evaluate("it.input.text").toString().toStdString(), c.shown) << c.control << c.typed;
        EXPECT_EQ(said(), c.confirmed) << c.control << c.typed;
        EXPECT_FALSE(evaluate("it.input.activeFocus").toBool());

        evaluate("it.input.forceActiveFocus()");
        ASSERT_TRUE(evaluate("it.input.activeFocus").toBool());
        press(Qt::Key_Return);
        EXPECT_THAT(said(), IsEmpty()) << "nothing was typed";
    }
}

TEST_F(ControlsTest, AdjustmentCountsWheelStepsAndStopsAtItsLimits) {
    ASSERT_TRUE(
        show("Def.DefAdjustment { id: it; x: 100; y: 100; value: 4; maxValue: 4; minValue: 1; "
             "onAddPressAndHold: root.say('+'); onReducePressAndHold: root.say('-') }"));
    click({120, 120});
    EXPECT_THAT(said(), IsEmpty());
    click({120, 200});
    EXPECT_THAT(said(), ElementsAre("-"));

    QTest::mouseMove(&scene.view(), {120, 160});
    for (int i = 0; i < 3; ++i)
        turnWheel({120, 160}, 60);
    EXPECT_THAT(said(), ElementsAre("+"));
    turnWheel({120, 160}, 60);
    EXPECT_THAT(said(), ElementsAre("+"));

    QTest::mousePress(&scene.view(), Qt::LeftButton, {}, {120, 200});
    ASSERT_TRUE(eventually([&] { return root_->property("log").toList().size() >= 3; }));
    QTest::mouseRelease(&scene.view(), Qt::LeftButton, {}, {120, 200});
    said();
    QTest::qWait(250);
    EXPECT_THAT(said(), IsEmpty());
}

TEST_F(ControlsTest, RowAsksForAChangeAndLeavesItToItsUser) {
    ASSERT_TRUE(
        show("Def.DefGestureControl { id: it; x: 100; y: 100; width: 264; labelName: 'HDR'; "
             "label2PicVisible: true; onToggle: root.say('toggle'); onHelpClicked: root.say('help') }"));
    click({250, 110});
    click({350, 110});  // The switch itself.
    EXPECT_THAT(said(), ElementsAre("toggle", "toggle"));
    EXPECT_FALSE(evaluate("it.checked").toBool());
    click({100 + evaluate("Math.round(it.label2PicCenterX)").toInt(), 110});
    EXPECT_THAT(said(), ElementsAre("help"));

    evaluate("it.mouseAreaEnabled = false");
    click({250, 110});
    EXPECT_THAT(said(), IsEmpty());
    click({350, 110});
    EXPECT_THAT(said(), ElementsAre("toggle"));
    EXPECT_TRUE(evaluate("it.checked").toBool());
}

TEST_F(ControlsTest, ListsReportTheChoiceOfMouseAndKeys) {
    ASSERT_TRUE(
        show("Def.DefLanguageCombox { id: it; x: 100; y: 100; model: ['one', 'two', 'three']; "
             "onSelectIndex: index => root.say(index); onPopupOpened: root.say('opened') }"));
    click({150, 115});
    ASSERT_TRUE(eventually([&] { return evaluate("it.popup.opened").toBool(); }));
    click({150, 136 + 8 + 2 * 40 + 20});
    EXPECT_THAT(said(), ElementsAre("opened", "2"));
    EXPECT_EQ(evaluate("it.currentIndex"), 0);
    ASSERT_TRUE(eventually([&] { return !evaluate("it.popup.visible").toBool(); }));

    press(Qt::Key_Down);
    ASSERT_TRUE(eventually([&] { return evaluate("it.popup.opened").toBool(); }));
    press(Qt::Key_Down);
    press(Qt::Key_Return);
    EXPECT_THAT(said(), ElementsAre("opened", "1"));

    ASSERT_TRUE(
        show("Custom.CustomButtomList { id: it; x: 100; y: 100; width: 200; model: ['one', 'two', 'three']; "
             "selectedIndex: 1; disableItemLsit: [2]; onSelectIndex: index => root.say(index) }"));
    for (int row : {0, 1, 2})
        click({150, 118 + row * 36});
    EXPECT_THAT(said(), ElementsAre("0"));
    EXPECT_EQ(evaluate("it.selectedIndex"), 1);
}

TEST_F(ControlsTest, RadioButtonTellsOfEveryClick) {
    ASSERT_TRUE(
        show("Custom.CustomRadioButton { id: it; x: 100; y: 100; text: 'Minimize'; "
             "onToggled: root.say(checked) }"));
    for (int i = 0; i < 2; ++i)
        click({108, 108});
    EXPECT_THAT(said(), ElementsAre("true", "true"));
}

TEST_F(ControlsTest, TextIsEditedWholeAndReportedOnce) {
    ASSERT_TRUE(show(
        "Custom.CustomTextEdit { id: it; x: 100; y: 100; width: 120; "
        "text: 'A name that is too long to be shown'; onEditingFinished: entered => root.say(entered) }"));
    const QPoint pencil(206, 115);
    click(pencil);
    press(Qt::Key_End);
    type("!");
    press(Qt::Key_Return);
    EXPECT_THAT(said(), ElementsAre("A name that is too long to be shown!"));
    click(pencil);
    type("B");
    click({142, 115});  // The pencil follows the text.
    EXPECT_THAT(said(), ElementsAre("B"));
}

TEST_F(ControlsTest, ComboPutsALongLabelAboveItsList) {
    ASSERT_TRUE(
        show("Def.DefCombox { id: it; x: 100; y: 100; width: 300; labelName: 'A label of some length'; "
             "combo.model: ['one', 'two']; disableItemLsit: [1] }"));
    EXPECT_EQ(evaluate("it.implicitHeight"), 32);
    evaluate("it.width = 160");
    EXPECT_TRUE(evaluate("it.isTextWrap && it.implicitHeight > 50").toBool());
    evaluate("it.width = 300");
    EXPECT_FALSE(evaluate("it.isTextWrap").toBool());

    click({380, 116});
    ASSERT_TRUE(eventually([&] { return evaluate("it.combo.popup.opened").toBool(); }));
    press(Qt::Key_Down);
    press(Qt::Key_Return);
    EXPECT_EQ(evaluate("it.combo.currentIndex"), 0) << "a disabled entry was chosen";
}

TEST_F(ControlsTest, MessageBoxStaysUntilItsUserClosesIt) {
    ASSERT_TRUE(
        scene.load("import QtQuick\nItem { id: root\nproperty alias subject: box\nproperty var log: []\n"
                   "Def.DefMessageBox { id: box; onOkClicked: root.log.push('ok'); "
                   "onCancelClicked: root.log.push('cancel') } }"));
    root_ = scene.view().contentItem()->childItems().value(0);
    evaluate("subject.open()");
    ASSERT_TRUE(eventually([&] { return evaluate("subject.opened").toBool(); }));
    EXPECT_EQ(evaluate("subject.height"), 36 + 20 + 32);
    press(Qt::Key_Escape);
    click({5, 5});
    for (Qt::Key key : {Qt::Key_Space, Qt::Key_Return})  // The confirming button has the focus.
        press(key);
    press(Qt::Key_Tab);
    const QPoint cancel(400 + 240 - 32 - 150 - 12 - 75, 300 - 44 + 20 + 18);
    click(cancel);
    EXPECT_THAT(said(), ElementsAre("ok", "ok", "cancel"));
    EXPECT_TRUE(evaluate("subject.opened").toBool());
}

TEST_F(ControlsTest, ToastGoesByItselfUnlessItLasts) {
    ASSERT_TRUE(show("Custom.CustomTimeliness { id: it; timeoutMs: 50; text: 'Saved'; show: true }"));
    ASSERT_TRUE(eventually([&] { return !evaluate("it.visible").toBool(); }));
    evaluate("it.lasting = true");
    evaluate("it.show = true");
    QTest::qWait(150);
    EXPECT_TRUE(evaluate("it.visible").toBool());
}

TEST_F(ControlsTest, FolderAddressesBecomePaths) {
    ASSERT_TRUE(show("Def.DefTextEditorSelector { id: it; onSelectFodderStr: path => root.say(path) }"));
    for (const char* address : {"file:///D:/Videos", "file:///home/user/My%20videos", "file://server/share"})
        evaluate(QString("it.choose('%1')").arg(address));
    EXPECT_THAT(said(), ElementsAre("D:/Videos", "/home/user/My videos", "//server/share"));
    const double width = evaluate("it.txt = '/'; it.implicitWidth").toDouble();
    EXPECT_GT(evaluate("it.txt = '/<b></b>'; it.implicitWidth").toDouble(), width) << "no part is markup";
}

TEST_F(ControlsTest, DraggableWindowKnowsItsEdges) {
    ASSERT_TRUE(
        scene.load("import QtQuick\nItem { property alias subject: window\n"
                   "Custom.DraggableWindow { id: window; width: 300; height: 200; "
                   "onIsDragBlockedAtRequested: (x, y, result) => result.blocked = x > 100 } }"));
    root_ = scene.view().contentItem()->childItems().value(0);
    const int left = Qt::LeftEdge, right = Qt::RightEdge, top = Qt::TopEdge, bottom = Qt::BottomEdge;
    const std::tuple<int, int, int> cases[] = {
        {5, 5, left | top}, {295, 11, right | top}, {3, 195, left | bottom}, {292, 190, right | bottom},
        {7, 100, left},     {150, 3, top},          {150, 195, bottom},      {150, 100, 0}};
    for (auto [x, y, edges] : cases)
        EXPECT_EQ(evaluate(QString("subject.hitTestResizeEdges(%1, %2)").arg(x).arg(y)), edges)
            << x << ", " << y;
    EXPECT_TRUE(evaluate("subject.isDragBlockedAt(150, 50) && !subject.isDragBlockedAt(50, 50)").toBool());
}

TEST_F(ControlsTest, ThemeFollowsColourModeAndLanguage) {
    ASSERT_TRUE(scene.load(
        "import QtQuick\nimport KorUI 1.0\nimport KorTS 1.0\nText { property color ground: KorUI.bg01\n"
        "property color brand: KorUI.brandGreen\nproperty string family: KorUI.fontFamily\n"
        "property var weights: [400, 900, 450].map(KorUI.getFontWeight)\n"
        "text: TS.korTr('pop_cancel') }"));
    QObject* const text = scene.view().contentItem()->childItems().value(0);
    using Interface = Webcam::UserInterface;
    scene.stage().cameras.setUiColorMode(Interface::DeepColor);
    EXPECT_EQ(text->property("ground"), QColor("#191C1F"));
    scene.stage().cameras.setUiColorMode(Interface::LightColor);
    EXPECT_EQ(text->property("ground"), QColor("#F2F4F5"));
    EXPECT_EQ(text->property("brand"), QColor("#12DB8B"));
    EXPECT_EQ(text->property("weights").toList(), QVariantList({400, 900, 450}));

    scene.stage().translator.onChangeLanguage("English");
    EXPECT_EQ(text->property("text"), "Cancel");
    scene.stage().translator.onChangeLanguage("Chinese-Simplified");
    EXPECT_EQ(text->property("text"), "取消");
    EXPECT_EQ(text->property("family"), "SimSun");
}
