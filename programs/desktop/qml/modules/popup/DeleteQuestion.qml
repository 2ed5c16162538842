import QtQuick
import KorTS 1.0

/// Asks before something with a name is deleted.
QuestionPop {
    property string name

    width: 400
    // Whatever the name holds, it is no markup.
    titleStr: `<b></b>${TS.korTr("delete_preset_sure_%1").arg(name).replace(/&/g, "&amp;").replace(/</g, "&lt;")}`
    okText: TS.korTr("delete_preset")
    destroys: true
}
