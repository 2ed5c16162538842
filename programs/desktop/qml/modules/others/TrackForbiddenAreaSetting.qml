pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../areas"
import "../popup"

/// The editor of the areas in which tracking pauses.
AreaSheet {
    id: sheet

    objectName: "pauseAreas"
    title: TS.korTr("set_pause_area")
    onCloseRequested: TrackForbiddenAreaSurface.enterSettingPage = false
    onAboutToHide: {
        for (const popup of [clearQuestion, deleteQuestion, outsideQuestion, tip])
            popup.close()
    }

    Binding {
        target: TrackForbiddenAreaSurface
        property: "videoSurface"
        value: sheet.visible ? picture.videoSink : null
    }
    Connections {
        target: TrackForbiddenAreaSurface

        function onForbiddenAreaExeceed(rect) {
            // Of two areas that come at once, the first is the one that the user has drawn.
            if (!outsideQuestion.shown)
                outsideQuestion.open({ area: rect })
        }
        function onPanoImageStateChanged() {
            if (TrackForbiddenAreaSurface.panoImageState === TrackForbiddenAreaSurface.Fail)
                sheet.notify("panorama_failed")
        }
    }
    LazyPopup {
        id: clearQuestion

        QuestionPop {
            titleStr: TS.korTr("confirm_clear_all_current_areas")
            okText: TS.korTr("delete_preset")
            destroys: true
            onConfirmed: TrackForbiddenAreaSurface.clearAllForbiddenArea()
        }
    }
    LazyPopup {
        id: deleteQuestion

        QuestionPop {
            titleStr: TS.korTr("confirm_clear_panorama_all_current_areas")
            okText: TS.korTr("delete_preset")
            destroys: true
            onConfirmed: {
                TrackForbiddenAreaSurface.delPanoImageGenerate()
                TrackForbiddenAreaSurface.clearAllForbiddenArea()
            }
        }
    }
    LazyPopup {
        id: outsideQuestion

        QuestionPop {
            /// What reaches out of the tracking area.
            property rect area

            titleStr: TS.korTr("forbidden_area_execeed_title")
            okText: TS.korTr("continue_add_forbidden_area")
            onConfirmed: TrackForbiddenAreaSurface.addForiddenAreaIgnoreFailed(area)
        }
    }
    LazyPopup {
        id: tip

        CustomImageToolTips {
            parent: use
            x: 0
            arrowX: use.label2PicCenterX
            yOffset: 0
            modal: false
            focus: false
            titleText: TS.korTr("when_to_use_pause_area")
            descriptionText: TS.korTr("use_pause_area_desc")
            imageSource: "qrc:/image/images/areas/pause_area.gif"
            titleTwoText: TS.korTr("how_to_use_pause_area")
            descriptionTwoText: TS.korTr("use_pauser_area_place")
        }
    }

    rows: [
        DefGestureControl {
            id: use
            Layout.fillWidth: true
            enabled: Zeruzezera.camera?.whiteBoardMode === false
            labelName: TS.korTr("effective_area")
            labelFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 14, weight: Font.Medium })
            label2PicVisible: true
            checked: TrackForbiddenAreaSurface.enableForbiddenArea
            onToggle: TrackForbiddenAreaSurface.enableForbiddenArea = !TrackForbiddenAreaSurface.enableForbiddenArea
            onHelpEntered: tip.open()
            onHelpExited: tip.close()
        },
        Text {
            Layout.fillWidth: true
            Layout.topMargin: -6
            text: TS.korTr("draw_panorama_better_view_and_set_area")
                  + (Website.isSetUp ? ` <a href="help">${TS.korTr("pause_area_more_setting")}</a>` : "")
            color: KorUI.text03
            linkColor: KorUI.brandText
            font { family: KorUI.fontFamily; pixelSize: 12 }
            textFormat: Text.StyledText
            wrapMode: Text.Wrap
            onLinkActivated: QmlHelper.openHelp(Zeruzezera.camera)
        },
        AreaList {
            Layout.topMargin: 4
            enabled: !strip.sweeping
            onAddRequested: canvas.addCentred()
            onClearRequested: clearQuestion.open()
        },
        CustomText {
            Layout.topMargin: 4
            Layout.bottomMargin: -2
            text: TS.korTr("draw_pause_track_zone")
            font.pixelSize: 13
            colorNormal: KorUI.text02
        },
        AreaPicture {
            id: picture
            turnable: !strip.sweeping && canvas.draft === null

            marks: AreaCanvas {
                id: canvas
                anchors.centerIn: parent
                visible: !strip.sweeping
            }
        },
        PanoramaStrip {
            id: strip
            onDeleteRequested: deleteQuestion.open()
        }
    ]
}
