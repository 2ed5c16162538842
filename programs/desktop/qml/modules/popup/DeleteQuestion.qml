import QtQuick
import KorTS 1.0

/// Asks before something with a name is deleted.
QuestionPop {
    property string name

    width: 400
    titleStr: TS.korTr("delete_preset_sure_%1").arg(name)
    okText: TS.korTr("delete_preset")
    destroys: true
}
