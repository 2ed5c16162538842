import KorTS 1.0
import "../camera"

/// The gesture page of the preferences.
CameraPage {
    PageSection {
        title: TS.korTr("right_more_gesture")
        hint: TS.korTr("gesture_page_tip")
        spacing: 20

        GestureOptions { width: parent.width }
    }
}
