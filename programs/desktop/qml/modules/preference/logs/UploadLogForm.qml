import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../def"
import "../../others"

/// Asks of which day the logs are wanted, and what went wrong.
ColumnLayout {
    id: form

    readonly property int maxDescriptionLength: 500
    /// The days that have logs, the newest first; today alone when none has.
    property var days: [new Date()]
    readonly property date selectedDate: days[dayList.currentIndex] ?? days[0]
    property string problemDescription
    property bool hasService: true

    signal submitted()

    function reset() {
        const withLogs = QmlHelper.getLogDateDirectories(30).map(name => {
            const [year, month, day] = name.split("_").map(Number)
            return new Date(year, month - 1, day, 12)  // A change of the clocks may skip midnight.
        })
        days = withLogs.length > 0 ? withLogs : [new Date()]
        dayList.currentIndex = 0
        description.text = ""
        hasService = CameraLogUploader.hasService()
    }

    function dateText(day) {
        const [year, month, dayOfMonth] = Qt.formatDate(day, "yyyy MM dd").split(" ")
        return TS.korTr("date_format%1%2%3").arg(year).arg(month).arg(dayOfMonth)
    }

    spacing: 8

    component Words: Text {
        Layout.fillWidth: true
        wrapMode: Text.Wrap
        color: KorUI.text03
        font { family: KorUI.fontFamily; pixelSize: 12 }
    }
    component Heading: Words {
        Layout.topMargin: 8
        color: KorUI.text01
        font { pixelSize: 14; weight: Font.Medium }
    }

    Words { text: TS.korTr("upload_log_desc") }
    Heading { text: TS.korTr("select_date") }
    DefLanguageCombox {
        id: dayList
        objectName: "logDay"
        Layout.fillWidth: true
        implicitHeight: 40
        model: form.days.map(form.dateText)
        currentColor: KorUI.brandText
        Accessible.name: TS.korTr("select_date")
        onSelectIndex: index => currentIndex = index
    }
    Heading { text: TS.korTr("problem_description") }
    ScrollView {
        Layout.fillWidth: true
        Layout.fillHeight: true
        Layout.minimumHeight: 80
        background: Rectangle {
            radius: KorUI.radiusStandard
            color: KorUI.block01
            border { width: description.activeFocus ? 1 : 0; color: KorUI.brandGreen }
        }

        TextArea {
            id: description
            objectName: "problemDescription"
            padding: 8
            leftPadding: 8
            wrapMode: TextEdit.Wrap
            selectByMouse: true
            color: KorUI.text01
            selectionColor: KorUI.brandGreen
            selectedTextColor: KorUI.black
            font { family: KorUI.fontFamily; pixelSize: 13 }
            Accessible.name: TS.korTr("problem_description")
            KeyNavigation.priority: KeyNavigation.BeforeItem
            KeyNavigation.tab: submit
            onTextChanged: {
                if (text.length > form.maxDescriptionLength) {
                    text = form.problemDescription
                    cursorPosition = length
                }
                form.problemDescription = text
            }

            // The area's own placeholder has one line only.
            Text {
                anchors { left: parent.left; right: parent.right; top: parent.top; margins: 8 }
                visible: description.length === 0 && !description.activeFocus
                text: TS.korTr("problem_description_placeholder")
                color: KorUI.text04
                font: description.font
                wrapMode: Text.Wrap
            }
        }
    }
    Words {
        horizontalAlignment: Text.AlignRight
        text: form.problemDescription.length + "/" + form.maxDescriptionLength
    }
    Words {
        visible: !form.hasService
        text: TS.korTr("upload_log_no_service")
        color: KorUI.warning
    }
    DialogButton {
        id: submit
        objectName: "submitLogs"
        Layout.fillWidth: true
        Layout.topMargin: 8
        primary: true
        enabled: form.hasService
        text: TS.korTr("upload_log")
        onClicked: form.submitted()
    }
}
