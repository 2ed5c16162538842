/*
 * Runs the desktop program inside the test process and plays its user: it finds views in the item
 * trees and sends them mouse and key events. The constructor stores settings, then start() loads
 * the views and waits until the window has settled. restart() puts a callback between end() and
 * start(), while the scratch PC and the simulated cameras live on. Searches go through find() to
 * findIn(); item() adds the wait for a resting view on which click(), hover() and drag() rely.
 */
#include "support/running_program.h"

#include <QQmlContext>
#include <QQmlExpression>
#include <QQmlIncubationController>
#include <QQuickStyle>
#include <QSignalSpy>

#include "desktop/common/build_info.h"

using namespace Webcam;

namespace {

void failOnQmlWarning(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    const bool ofQml =
        text.contains("qrc:") || text.contains("QML") || QString(context.file).endsWith(".qml");
    if (type == QtFatalMsg || (ofQml && type != QtDebugMsg && type != QtInfoMsg))
        ADD_FAILURE() << text.toStdString();
}

void passFirstStart(AppSettings& settings) {
    settings.setAppVersion(build::identity());
    settings.setEnableReportSettings(false);
    settings.setShowFeatureGuide(false);
    settings.setOstrelBeginnerGuideEnabled(false);
    settings.setPTZVZT2BeginnerGuideEnabled(false);
    settings.setHostVZT2BeginnerGuideEnabled(false);
}

QString accessibleName(const QObject& object) {
    for (const QObject* attached : object.children())
        if (attached->inherits("QQuickAccessibleAttached")) return attached->property("name").toString();
    return {};
}

bool isOfType(const QObject& object, const QString& type) {
    // QML names the classes it makes after their type: "MoreSettings" matches
    // "MoreSettings_QMLTYPE_7". The superclasses are tried too, since an instance that adds
    // properties gets a class of its own.
    for (const QMetaObject* kind = object.metaObject(); kind; kind = kind->superClass())
        if (QString(kind->className()).startsWith(type + "_QML")) return true;
    return false;
}

bool isCalled(const QQuickItem& item, const QString& name) {
    // A pop-up is no item itself; it owns the one that shows it.
    const QObject* view = &item;
    if (item.inherits("QQuickPopupItem")) view = item.parent();
    return view->objectName() == name || isOfType(*view, name) || accessibleName(item) == name ||
           item.property("text").toString() == name;
}

/// What lies on top is found first.
QQuickItem* findIn(QQuickItem& outer, const QStringList& path) {
    QList<QQuickItem*> children = outer.childItems();
    // Siblings of equal z are painted in their order, so the sort must be stable before it is
    // turned round: A, B and C with z 0, 1 and 0 become A, C, B and then B, C, A.
    std::ranges::stable_sort(children, {}, &QQuickItem::z);
    std::ranges::reverse(children);
    for (QQuickItem* child : children) {
        if (!child->isVisible() || child->opacity() == 0) continue;
        // A match uses up one name, and the next may lie at any depth below it: "outer/inner"
        // seeks "inner" in the whole tree under "outer". Other children are searched with the path
        // unchanged.
        const QStringList rest = isCalled(*child, path.first()) ? path.mid(1) : path;
        if (QQuickItem* const found = rest.isEmpty() ? child : findIn(*child, rest)) return found;
    }
    return nullptr;
}

QPoint middleOf(const QQuickItem& item) {
    return item.mapToScene(item.boundingRect().center()).toPoint();
}

/// Lets animations move for a moment before.
void drawAnew(QQuickWindow& window) {
    QTest::qWait(20);
    // The spy has to listen before update(), or a frame could pass unseen. A window that swaps no
    // frame costs about a second and is no error here.
    QSignalSpy drawn(&window, &QQuickWindow::frameSwapped);
    window.update();
    drawn.wait(1000);
}

/// Null until it is loaded.
QQuickItem* workspaceOf(const QQuickWindow& window) {
    return qmlContext(&window)->objectForName("workspace")->property("item").value<QQuickItem*>();
}

QWindow* focusWindowOr(QWindow& window) {
    return QGuiApplication::focusWindow() ? QGuiApplication::focusWindow() : &window;
}

}  // namespace

// Options{} can't be a default argument inside the class, because its member initialisers aren't
// usable until the class is complete.
RunningProgram::RunningProgram() : RunningProgram(Options{}) {}

RunningProgram::RunningProgram(const Options& options)
    : patience_(kPatience), previousHandler_(qInstallMessageHandler(failOnQmlWarning)) {
    // Qt Quick Controls needs its style before it is first loaded; a second program in the same
    // process finds Basic already set.
    if (QQuickStyle::name() != "Basic") QQuickStyle::setStyle("Basic");
    entrance_ = options.entrance;
    if (!options.cameras.empty()) camsim_.emplace(options.cameras);
    {
        AppSettings settings;
        settings.setCurLanguage("English");
        if (!options.firstStart) passFirstStart(settings);
        if (options.prepare) options.prepare(pc_, settings);
    }
    start();
}

RunningProgram::~RunningProgram() {
    end();
    qInstallMessageHandler(previousHandler_);
}

void RunningProgram::start() {
    // program_ refers to *settings_, so the two are made in this order and dropped in the reverse
    // one. The test's application object must be a WebcamApplication.
    settings_.emplace();
    program_.emplace(*qobject_cast<WebcamApplication*>(qApp), *settings_);
    QObject::connect(&program_->previewer, &CameraPreviewer::updateVideoFrame, &program_->previewer,
                     [this](const QVideoFrame& frame) { previewed_ = frame; });
    if (!program_->loadViews()) throw std::runtime_error(program_->lastQmlError().toStdString());
    EXPECT_TRUE(eventually([&] { return workspaceOf(window()) != nullptr; }));
    if (!entrance_) evaluate("previewer.coldStartPlayed = true");
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&window(), kPatience));
    EXPECT_TRUE(eventually([&] { return window().property("windowRestored").toBool(); }));
    if (!camsim_) return;
    EXPECT_TRUE(eventually([&] { return evaluate("rightPanel.width") == 280; }))
        << "the window doesn't unfold";
}

void RunningProgram::end() {
    // The real program destroys nothing at its end; here no view may be destroyed while it is half made.
    const QQmlIncubationController* const maker = program_->engine.incubationController();
    EXPECT_TRUE(eventually([&] { return !maker || maker->incubatingObjectCount() == 0; }));
    program_->saveWork();
    program_->previewer.closePreview(true);
    program_->saveAll();
    program_.reset();
    settings_.reset();
}

void RunningProgram::restart(const std::function<void()>& meanwhile) {
    end();
    // Neither program_ nor settings_ exists now, so start() reads whatever the callback has
    // changed on disk.
    meanwhile();
    start();
}

QQuickItem* RunningProgram::find(const QString& path) const {
    for (QWindow* candidate : QGuiApplication::topLevelWindows()) {
        const auto* const shown = qobject_cast<QQuickWindow*>(candidate);
        if (!shown || !shown->isVisible()) continue;
        if (QQuickItem* const found = findIn(*shown->contentItem(), path.split('/'))) return found;
    }
    return nullptr;
}

QObjectList RunningProgram::all(const QString& type) const {
    // findChildren() follows QObject ownership, not the visual tree, so it also reaches hidden
    // views and objects that are no items. The root itself isn't among them.
    QObjectList found = program_->engine.rootObjects().first()->findChildren<QObject*>();
    found.removeIf([&](const QObject* object) { return !isOfType(*object, type); });
    return found;
}

QQuickWindow& RunningProgram::toolbar() const {
    return *program_->engine.rootObjects().first()->findChild<QQuickWindow*>("bar");
}

QString RunningProgram::desktopRequests() const {
    QFile log(pc_.pc() / "desktop.log");
    return log.open(QIODevice::ReadOnly) ? log.readAll() : QString();
}

bool RunningProgram::shows(const QString& path) const {
    return eventually([&] { return find(path) != nullptr; });
}

bool RunningProgram::hides(const QString& path) const {
    return eventually([&] { return find(path) == nullptr; });
}

QQuickItem& RunningProgram::item(const QString& path) const {
    QQuickItem* found = nullptr;
    const auto look = [&] {
        found = find(path);
        if (!found || !found->window()->isExposed()) return false;
        // One frame makes the layouts, and only the next one shows what these set in motion.
        const QPoint place = middleOf(*found);
        // Drawing handles events, which may close the window or destroy the view. So a QPointer
        // holds the window, and found is compared with a new find() before middleOf() touches it
        // again.
        const QPointer<QQuickWindow> shown = found->window();
        for (int frame = 0; frame < 2 && shown; ++frame)
            drawAnew(*shown);
        return found == find(path) && middleOf(*found) == place;
    };
    const bool rests = QTest::qWaitFor(look, static_cast<int>(patience_.count()));
    if (!rests) throw std::runtime_error("the user can't see " + path.toStdString());
    return *found;
}

QVariant RunningProgram::evaluate(const QString& expression) const {
    // Names that the context of this inner item doesn't know are looked up in the contexts around
    // it. A script error fails the test but doesn't throw; the caller gets an invalid value.
    QQuickItem* const inner = workspaceOf(window())->childItems().first();
    QQmlExpression script(qmlContext(inner), inner, expression);
    const QVariant result = script.evaluate();
    EXPECT_FALSE(script.hasError()) << script.error().toString().toStdString();
    return result;
}

void RunningProgram::click(const QString& path, Qt::MouseButton button) const {
    const QQuickItem& target = item(path);
    const QPointer<QWindow> shown = target.window();
    const QPoint place = middleOf(target);
    // Moving the pointer can itself close the window, so the QPointer is tested before the click;
    // place was taken while the view still existed.
    QTest::mouseMove(shown, place);
    if (!shown) throw std::runtime_error("closed under the pointer: " + path.toStdString());
    QTest::mouseClick(shown, button, {}, place);
}

void RunningProgram::hover(const QString& path) const {
    const QQuickItem& target = item(path);
    QTest::mouseMove(target.window(), middleOf(target));
}

void RunningProgram::drag(const QString& path, QPoint by) const {
    constexpr int kSteps = 8;
    const QQuickItem& target = item(path);
    QWindow* const shown = target.window();
    const QPoint from = shown->mapToGlobal(middleOf(target));  // The window itself may be what moves.
    QTest::mousePress(shown, Qt::LeftButton, {}, shown->mapFromGlobal(from));
    // Multiplying before dividing keeps rounding from adding up: of 20 pixels the first step
    // covers 2.5, rounded to 3, and the eighth exactly 20. Each point is mapped anew, since the
    // window may have moved meanwhile.
    for (int step = 1; step <= kSteps; ++step)
        QTest::mouseMove(shown, shown->mapFromGlobal(from + by * step / kSteps), 10);
    QTest::mouseRelease(shown, Qt::LeftButton, {}, shown->mapFromGlobal(from + by));
}

void RunningProgram::type(const QString& text) const {
    // The focus is asked for again at each letter, as a key may move it. The text has to fit
    // Latin-1.
    for (const QChar letter : text)
        QTest::keyClick(focusWindowOr(window()), letter.toLatin1());
}

void RunningProgram::press(Qt::Key key, Qt::KeyboardModifiers modifiers) const {
    QTest::keyClick(focusWindowOr(window()), key, modifiers);
}

void RunningProgram::screenshot(const QString& name, QQuickWindow* other) const {
    const QString folder = qEnvironmentVariable("SCREENSHOTS");
    if (folder.isEmpty()) return;
    QTest::qWait(600);  // Lets pictures load and fade in.
    // save() makes no folder, so SCREENSHOTS must name an existing one, or the test fails.
    EXPECT_TRUE((other ? other : &window())->grabWindow().save(folder + "/" + name + ".png"));
}
