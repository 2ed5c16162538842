/*
 * Builds a new menu at each call, fills it with entries that act on the window, and opens it
 * without waiting for a choice. The flags passed in decide which entries can be chosen.
 */
#include "desktop/shell/window/system_menu.h"

#include <QMenu>
#include <QWindow>

#include "desktop/common/kor_translator.h"

namespace Webcam {

void showSystemMenu(QWindow& window, QPoint onScreen, const platform::frame::MenuState& enabled) {
    auto* const menu = new QMenu;
    // The menu has no parent, so closing it is what frees it.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The window is the context of each connection, so a choice still in the queue is dropped if
    // the window is destroyed first.
    const auto add = [&](const QString& text, bool canBeChosen, auto action) {
        QAction* const entry = menu->addAction(text);
        entry->setEnabled(canBeChosen);
        // Queued, since the window system can move no window while the menu holds the pointer.
        QObject::connect(entry, &QAction::triggered, &window, action, Qt::QueuedConnection);
    };
    const KorTranslator& texts = *KorTranslator::instance();
    add(texts.translateText("window_restore"), enabled.restore, &QWindow::showNormal);
    add(texts.translateText("window_move"), enabled.move, [&window] { window.startSystemMove(); });
    add(texts.translateText("window_size"), enabled.size, [&window] {
        // The pointer goes to the corner that the resize drags, since the menu may have been
        // opened far from it.
        QCursor::setPos(window.geometry().bottomRight());
        window.startSystemResize(Qt::RightEdge | Qt::BottomEdge);
    });
    add(texts.translateText("minimize"), true,
        [&window] { window.setWindowStates(window.windowStates() | Qt::WindowMinimized); });
    add(texts.translateText("window_maximize"), enabled.maximize, &QWindow::showMaximized);
    menu->addSeparator();
    add(texts.translateText("window_close"), true, &QWindow::close);
    menu->popup(onScreen);
}

}  // namespace Webcam
