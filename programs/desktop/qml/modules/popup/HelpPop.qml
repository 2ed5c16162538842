import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// The help that comes with the program: how to be seen in a call, and what to do where something doesn't work.
NoticePop {
    id: box

    component Advice: Column {
        id: advice

        required property string heading
        required property var lines

        width: parent.width
        spacing: 4

        Text {
            width: parent.width
            text: TS.korTr(advice.heading)
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 13; weight: Font.Medium }
            wrapMode: Text.Wrap
        }
        TextEdit {  // So that commands can be copied.
            width: parent.width
            text: advice.lines.map(line => TS.korTr(line)).join("\n")
            color: KorUI.text02
            selectionColor: KorUI.brandGreen
            font { family: KorUI.fontFamily; pixelSize: 13 }
            wrapMode: Text.Wrap
            readOnly: true
            selectByMouse: true
        }
    }

    width: 640
    titleStr: TS.korTr("moreset_about_help")
    fields: Column {
        width: box.width - 2 * 32
        spacing: 16

        Advice {
            heading: "help_in_call"
            lines: ["vircam_tip_content1", "new_vircam_tip_content2", "vircam_tip_content3",
                    VirtualCamInstall.whyUnseen || "help_not_listed"]
        }
        Advice {
            heading: "preview_failed"
            lines: ["preview_failed_tip"]
        }
        Advice {
            heading: "video_screen_occupy"
            lines: ["camera_occupied_tip"]
        }
        Advice {
            heading: "help_screen_denied"
            lines: ["help_screen_denied_tip", "busctl --user call org.freedesktop.impl.portal.PermissionStore "
                    + "/org/freedesktop/impl/portal/PermissionStore org.freedesktop.impl.portal.PermissionStore "
                    + "Delete ss screenshot screenshot"]
        }
    }
}
