/*
 * Walks from the focused item up through its parents and moves each flickable on the way just far
 * enough to show the item with a small margin. The flickables' geometry is read and set through
 * properties by name, in the coordinates of their content.
 */
#include "desktop/shell/window/focus_scroller.h"

#include <QQuickItem>
#include <algorithm>

namespace Webcam {
namespace {

double number(const QQuickItem& item, const char* property) {
    return item.property(property).toDouble();
}

void scrollTo(const QQuickItem& item, QQuickItem& page) {
    constexpr double kMargin = 8;
    const auto* content = page.property("contentItem").value<QQuickItem*>();
    const QRectF place = item.mapRectToItem(content, item.boundingRect()).adjusted(0, -kMargin, 0, kMargin);
    // An item taller than the page can't fit. The clamp below also needs its lower bound not to
    // exceed the upper one.
    if (place.height() > page.height()) return;
    const double first = number(page, "originY") - number(page, "topMargin");
    const double last = number(page, "originY") + number(page, "contentHeight") +
                        number(page, "bottomMargin") - page.height();
    const double shown = number(page, "contentY");
    // In a page 400 high, an item from 500 to 540 has a place from 492 to 548, so a contentY of 0
    // becomes 148, and one of 200 stays.
    const double wanted = std::clamp(shown, place.bottom() - page.height(), place.top());
    // The start is applied last, so it wins when the content is shorter than the page and `last`
    // lies before `first`.
    if (wanted != shown) page.setProperty("contentY", std::max(first, std::min(wanted, last)));
}

}  // namespace

void scrollToFocus(const QObject* focused) {
    const auto* item = qobject_cast<const QQuickItem*>(focused);
    if (!item) return;
    // What the pointer has reached must not move away under it. Plain items don't know how they were reached.
    const QVariant known = item->property("focusReason");
    const auto reason = known.value<Qt::FocusReason>();
    if (known.isValid() && reason != Qt::TabFocusReason && reason != Qt::BacktabFocusReason) return;
    // Inner pages come first, so that an outer one measures the item where the inner one has put
    // it.
    for (QQuickItem* page = item->parentItem(); page; page = page->parentItem())
        if (page->inherits("QQuickFlickable")) scrollTo(*item, *page);
}

}  // namespace Webcam
