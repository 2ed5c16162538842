pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import "../../custom"

/// A plain message box of the main window, described by the keys of its texts and made when it is first opened.
LazyPopup {
    id: box

    required property string titleKey
    required property string textKey
    /// The words of the button that confirms a question. Without them the box is a notice.
    property string actionKey

    signal confirmed()

    popup: Component {
        QuestionPop {
            closesWithCamera: false
            titleStr: TS.korTr(box.titleKey)
            description: TS.korTr(box.textKey)
            okText: TS.korTr(box.actionKey || "ok.i.known")
            cancelVisible: box.actionKey !== ""
            onConfirmed: box.confirmed()
        }
    }
}
