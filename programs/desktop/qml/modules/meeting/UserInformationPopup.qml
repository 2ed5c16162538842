pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../camera"

/// Hangs below the user's picture: who is signed in, and the way out.
CustomPopup {
    id: popup

    signal openClaimBenefitsPopup()
    signal logoutClicked()

    component Entry: DropDownEntry {
        width: parent.width
        height: 32
        onClicked: popup.close()
    }

    x: parent ? KorUI.mirroredX(parent.width - width, width, parent.width) : 0
    y: parent ? parent.height + 4 : 0
    width: 220
    padding: 6
    cusRadius: 8
    focus: true

    contentItem: Column {
        CustomText {
            width: parent.width
            padding: 8
            text: UserInformation.userId === "" ? TS.korTr("account_signed_in")
                                                : TS.korTr("account_signed_in_as").arg(UserInformation.userId)
            horizontalAlignment: Text.AlignLeft
            wrapMode: Text.Wrap
            colorNormal: KorUI.text03
        }
        MenuDivider {}
        Entry {
            visible: UserInformation.canGrant
            text: TS.korTr("benefit_claim")
            onClicked: popup.openClaimBenefitsPopup()
        }
        Entry {
            text: TS.korTr("logout")
            onClicked: popup.logoutClicked()
        }
    }
}
