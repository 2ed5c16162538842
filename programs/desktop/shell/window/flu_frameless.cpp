/*
 * Filters the events of the window that holds the item and does by hand what the system's frame
 * would do. A pointer position is turned into a part of the frame, and that part decides whether
 * an event goes on to the views or starts a move, a resize or the system menu. A press on the
 * title bar is only remembered at first, so that a click and a drag can be told apart. Beside this
 * it keeps the window's backdrop in step with the properties. The setup runs once, in
 * componentComplete(), and needs a window by then.
 */
#include "desktop/shell/window/flu_frameless.h"

#include <QGuiApplication>
#include <QQuickWindow>

#include "desktop/shell/window/flu_tools.h"
#include "desktop/shell/window/system_menu.h"

namespace frame = platform::frame;
using frame::Part;

namespace {

/// Pixels that a pressed pointer may wander in a click or double click on the title bar.
constexpr int kClickSlack = 3;

// The effect "normal" is left out on purpose: it means no backdrop, and switchEffect() answers
// false for it.
const QMap<QString, frame::Backdrop> kBackdrops{{"mica", frame::Backdrop::Mica},
                                                {"mica-alt", frame::Backdrop::MicaAlt},
                                                {"acrylic", frame::Backdrop::Acrylic},
                                                {"dwm-blur", frame::Backdrop::Blur}};

// The title bar and the content give no edges, which showResizeCursor() takes as the wish for no
// cursor of its own.
Qt::Edges edgesOf(Part part) {
    switch (part) {
        case Part::Left:
            return Qt::LeftEdge;
        case Part::Right:
            return Qt::RightEdge;
        case Part::Top:
            return Qt::TopEdge;
        case Part::Bottom:
            return Qt::BottomEdge;
        case Part::TopLeft:
            return Qt::TopEdge | Qt::LeftEdge;
        case Part::TopRight:
            return Qt::TopEdge | Qt::RightEdge;
        case Part::BottomLeft:
            return Qt::BottomEdge | Qt::LeftEdge;
        case Part::BottomRight:
            return Qt::BottomEdge | Qt::RightEdge;
        default:
            return {};
    }
}

Qt::CursorShape cursorFor(Qt::Edges edges) {
    if (edges == Qt::LeftEdge || edges == Qt::RightEdge) return Qt::SizeHorCursor;
    if (edges == Qt::TopEdge || edges == Qt::BottomEdge) return Qt::SizeVerCursor;
    // Both flags agree for top left (both set) and bottom right (neither set), which share one
    // diagonal. For top right only the top is set, so the other diagonal is taken. Callers must
    // not pass an empty set, as it would count as bottom right.
    return edges.testFlag(Qt::TopEdge) == edges.testFlag(Qt::LeftEdge) ? Qt::SizeFDiagCursor
                                                                       : Qt::SizeBDiagCursor;
}

bool isAt(const QQuickItem* item, QPointF point) {
    return item && item->isVisible() && item->contains(item->mapFromScene(point));
}

}  // namespace

FluFrameless::~FluFrameless() {
    // An override cursor belongs to the whole application and would outlast this item.
    showResizeCursor({});
}

void FluFrameless::componentComplete() {
    QQuickItem::componentComplete();
    if (!window()) return;
    // Comes before the test of disabled_, since a disabled item still looks after the backdrop.
    prepareEffects();
    if (disabled_) return;

    window()->installEventFilter(this);
    // The buttons are read once, here. One that is not set is null, which setHitTestVisible()
    // skips; a button that is set later has to be passed to it by the view.
    for (QQuickItem* button : {maximizeButton_, minimizedButton_, closeButton_})
        setHitTestVisible(button);
    window()->setFlag(Qt::FramelessWindowHint);
    makeRoomForAppbar();
    const auto applyTopmost = [this] { window()->setFlag(Qt::WindowStaysOnTopHint, topmost_); };
    connect(this, &FluFrameless::topmostChanged, this, applyTopmost);
    // The signal tells of later changes only, so the first value is applied by hand.
    applyTopmost();
}

void FluFrameless::makeRoomForAppbar() {
    const int bar = appbar_ ? qRound(appbar_->height()) : 0;
    // With a title bar 40 high, a window of 800 x 600 becomes 800 x 640, and a minimum of 400 x
    // 300 becomes 400 x 340. The limits are raised before the resize, or the old maximum could cut
    // the new height. With a fixed size both limits equal the new size.
    const QSize size = window()->size() + QSize(0, bar);
    window()->setMaximumSize(fixSize_ ? size : window()->maximumSize() + QSize(0, bar));
    window()->setMinimumSize(fixSize_ ? size : window()->minimumSize() + QSize(0, bar));
    window()->resize(size);
}

void FluFrameless::showFullScreen() {
    window()->showFullScreen();
}

void FluFrameless::showMaximized() {
    window()->showMaximized();
}

void FluFrameless::showMinimized() {
    // The other states stay, so that a maximised window comes back maximised.
    window()->setWindowStates(window()->windowStates() | Qt::WindowMinimized);
}

void FluFrameless::showNormal() {
    window()->showNormal();
}

void FluFrameless::setHitTestVisible(QQuickItem* item) {
    if (item && !hitTestVisible_.contains(item)) hitTestVisible_.append(item);
}

void FluFrameless::onDestruction() {
    // The window may be gone already when a view calls this.
    if (window()) window()->removeEventFilter(this);
}

// The backdrop

void FluFrameless::prepareEffects() {
    for (const auto& [name, backdrop] : kBackdrops.asKeyValueRange())
        if (frame::hasBackdrop(backdrop)) availableEffects_ += name;
    // Added last and without a test, so the list has at least this entry.
    availableEffects_ += "normal";
    emit availableEffectsChanged();
    if (!effect_.isEmpty() && useSystemEffect_) {
        effective_ = switchEffect(effect_, true);
        if (effective_) appliedEffect_ = effect_;
        emit effectiveChanged();
    }
    connect(this, &FluFrameless::effectChanged, this, &FluFrameless::updateEffect);
    // Switching the system effect off takes the way of an effect change: "normal" is set and
    // announced, and updateEffect() then removes the backdrop that was on. Switching it on does
    // nothing by itself.
    connect(this, &FluFrameless::useSystemEffectChanged, this, [this] {
        if (useSystemEffect_) return;
        effect_ = "normal";
        emit effectChanged();
    });
    connect(this, &FluFrameless::isDarkModeChanged, this, [this] {
        if (effective_) frame::setBackdropDark(window()->winId(), isDarkMode_);
    });
}

bool FluFrameless::switchEffect(const QString& effect, bool on) {
    // Names that are unknown or that the system doesn't offer end here with false, before the
    // platform is asked.
    return availableEffects_.contains(effect) && kBackdrops.contains(effect) &&
           frame::setBackdrop(window()->winId(), kBackdrops[effect], on);
}

void FluFrameless::updateEffect() {
    if (effect_ == appliedEffect_) return;
    // The old backdrop goes off before the new one comes on. appliedEffect_ is needed for that,
    // because effect_ holds the new name by now.
    if (effective_) std::ignore = switchEffect(appliedEffect_, false);
    effective_ = switchEffect(effect_, true);
    if (!effective_) effect_ = "normal";
    appliedEffect_ = effect_;
    useSystemEffect_ = effective_;
    emit effectiveChanged();
}

// Pointer and keys

frame::State FluFrameless::frameState() const {
    const Qt::WindowStates states = window()->windowStates();
    // Full screen is tested first, as a window can carry both flags at once.
    return {.shown = states.testFlag(Qt::WindowFullScreen)  ? frame::Shown::FullScreen
                     : states.testFlag(Qt::WindowMaximized) ? frame::Shown::Maximized
                                                            : frame::Shown::Normal,
            .fixedSize = fixSize_,
            .bordersOff = bordersOff_,
            .captionOff = captionOff_};
}

Part FluFrameless::partAt(QPointF point) const {
    // The buttons lie within the title bar, so they are asked first; otherwise a press on one
    // would count as a press on the bar. Items that were destroyed have become null and match
    // nothing.
    const bool onButton =
        std::ranges::any_of(hitTestVisible_, [&](const auto& item) { return isAt(item, point); });
    const frame::Under under = onButton               ? frame::Under::Button
                               : isAt(appbar_, point) ? frame::Under::Caption
                                                      : frame::Under::Content;
    // The hit test gets device pixels, while Qt reports logical ones. At a ratio of 1.5 the point
    // (100, 10) becomes (150, 15), and a window of 800 x 640 becomes 1200 x 960.
    const QPoint pixel = (point * window()->devicePixelRatio()).toPoint();
    const QSize pixels = window()->size() * window()->devicePixelRatio();
    return frame::hitTest({pixel.x(), pixel.y()}, {pixels.width(), pixels.height()}, frameState(), under);
}

bool FluFrameless::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
            return onPress(*static_cast<QMouseEvent*>(event));
        case QEvent::MouseMove:
            return onMove(*static_cast<QMouseEvent*>(event));
        case QEvent::MouseButtonRelease:
            // Swallows the release when its press on the title bar is still pending, so that the
            // views don't see half a click.
            return std::exchange(captionPress_, {}).has_value();
        case QEvent::MouseButtonDblClick:
            return onDoubleClick(*static_cast<QMouseEvent*>(event));
        case QEvent::KeyPress:
            return onKey(*static_cast<QKeyEvent*>(event));
        case QEvent::Leave:
        case QEvent::Hide:
            showResizeCursor({});
            return false;
        case QEvent::Close:
            // The window stays open; the receiver of closeRequested() decides what happens.
            event->ignore();
            emit closeRequested();
            return true;
        default:
            return false;
    }
}

bool FluFrameless::onPress(const QMouseEvent& press) {
    const Part part = partAt(press.position());
    if (part == Part::Client) return false;
    if (press.button() == Qt::LeftButton && part == Part::Caption) {
        captionPress_ = press.position();
    } else if (press.button() == Qt::LeftButton) {
        window()->startSystemResize(edgesOf(part));
    } else if (press.button() == Qt::RightButton && part == Part::Caption) {
        Webcam::showSystemMenu(*window(), press.globalPosition().toPoint(), systemMenuState(frameState()));
    }
    // Presses on the frame that start nothing, such as a right click on an edge, are kept from the
    // views too.
    return true;
}

bool FluFrameless::onMove(const QMouseEvent& move) {
    // No button is down, so a press that is still remembered has lost its release and must not
    // start a move.
    if (move.buttons() == Qt::NoButton) {
        captionPress_.reset();
        showResizeCursor(edgesOf(partAt(move.position())));
    }
    if (!captionPress_) return false;
    // The distance is the sum of both axes: a shift of (2, 1) gives 3 and is still a click, (2, 2)
    // gives 4 and moves the window. The press is forgotten first, because the system takes over
    // the pointer and the release may not arrive here.
    if ((move.position() - *captionPress_).manhattanLength() > kClickSlack) {
        captionPress_.reset();
        window()->startSystemMove();
    }
    return true;
}

bool FluFrameless::onDoubleClick(const QMouseEvent& click) {
    if (click.button() != Qt::LeftButton || partAt(click.position()) != Part::Caption) return false;
    captionPress_.reset();
    // Both choices rest on the state before the change. If it were read again after showNormal(),
    // the window could be maximised again at once.
    const frame::MenuState can = systemMenuState(frameState());
    if (can.restore) showNormal();
    if (can.maximize) showMaximized();
    return true;
}

bool FluFrameless::onKey(const QKeyEvent& key) {
    if (key.key() != Qt::Key_Space || !key.modifiers().testFlag(Qt::AltModifier)) return false;
    // The menu opens at the window's left edge, just below the title bar, or at the top without
    // one.
    const QPoint belowAppbar(0, appbar_ ? qRound(appbar_->height()) : 0);
    Webcam::showSystemMenu(*window(), window()->mapToGlobal(belowAppbar), systemMenuState(frameState()));
    return true;
}

/// The cursor overrides that of whatever item lies under the border.
void FluFrameless::showResizeCursor(Qt::Edges edges) {
    // Qt stacks override cursors. cursorEdges_ tells whether one of ours is on the stack, so at
    // most one is there: moves along the same edge add none, and a change of edge takes the old
    // one off first.
    if (edges == cursorEdges_) return;
    if (cursorEdges_) FluTools::restoreOverrideCursor();
    if (edges) FluTools::setOverrideCursor(cursorFor(edges));
    cursorEdges_ = edges;
}

#include "moc_flu_frameless.cpp"
