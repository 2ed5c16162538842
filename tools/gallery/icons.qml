import QtQuick
import KorUI 1.0
import KorIcon 1.0

/// Every icon with its name.
Rectangle {
    width: 1520
    height: grid.implicitHeight + 20
    color: KorUI.bg01

    Grid {
        id: grid
        x: 10
        y: 10
        columns: 15

        Repeater {
            model: {
                const names = []
                for (const name in KorIcon)
                    if (name.startsWith("icon"))
                        names.push(name)
                return names
            }

            Item {
                width: 100
                height: 60

                Text {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: KorIcon[modelData]
                    font { family: KorUI.iconFont; pixelSize: 28 }
                    color: KorUI.text01
                }
                Text {
                    y: 34
                    width: parent.width
                    horizontalAlignment: Text.AlignHCenter
                    elide: Text.ElideRight
                    text: modelData.slice(4)
                    font.pixelSize: 10
                    color: KorUI.text03
                }
            }
        }
    }
}
