import KorTS 1.0
import "../popup"

/// The graphics driver can't run the background effects. Without an address for help the text has no link.
NoticePop {
    readonly property string before: TS.korTr("lack_vulkan_nouse_background")
    readonly property string service: TS.korTr("customer_service")
    readonly property string after: TS.korTr("more_details")

    titleRich: helpLink !== ""
    titleStr: helpLink === "" ? before + service + after : spliceLinkText(before, service, after, helpLink, lightTextColor)
}
