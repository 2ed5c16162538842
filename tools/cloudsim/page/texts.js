// The page's texts in English and Chinese. Those with an underscore are the keys of the desktop program's toasts.
const TEXTS = {
    title: ["Remote control", "远程控制"],
    camera: ["Camera", "摄像头"],
    connected: ["Connected", "已连接"],
    pad: ["Drag, or hold an arrow key, to move the view", "拖动或按住方向键以移动画面"],
    centre: ["Reset", "复位"],
    zoom: ["Zoom", "变焦"],
    modes: ["Mode", "模式"],
    normal: ["Normal", "普通"],
    tracking: ["Tracking", "追踪"],
    group: ["Group", "多人构图"],
    whiteboard: ["Whiteboard", "白板"],
    overhead: ["Overhead", "俯拍"],
    desk: ["Desk view", "桌面"],
    presets: ["Presets", "预设"],
    add: ["Save this view as a preset", "将当前画面保存为预设"],
    picture: ["Picture", "画面"],
    brightness: ["Brightness", "亮度"],
    contrast: ["Contrast", "对比度"],
    saturation: ["Saturation", "饱和度"],
    sharpness: ["Sharpness", "锐度"],

    connecting: ["Connecting…", "正在连接…"],
    connectingHint: [
        "This device and the computer must be on the same network. After a restart of the program, scan a new code.",
        "本设备与电脑需处于同一网络。电脑上的程序重启后，请重新扫码。",
    ],
    refused: ["This code is no longer valid", "二维码已失效"],
    refusedHint: ["Scan a new one on the computer.", "请在电脑上重新扫码。"],
    dropped: ["Disconnected at the computer", "电脑已断开连接"],
    droppedHint: ["Scan a new code to connect again.", "重新扫码即可再次连接。"],
    replaced: ["Another device has taken over", "另一台设备已接管"],
    replacedHint: ["One device at a time controls the camera.", "同一时间只能由一台设备控制摄像头。"],
    replacedAction: ["Take control", "重新接管"],
    noCamera: ["No camera", "未连接摄像头"],
    noCameraHint: ["Connect one to the computer.", "请将摄像头连接到电脑。"],
    privacy: ["The camera is in privacy mode", "摄像头处于隐私模式"],
    privacyHint: ["It shows no picture until you wake it.", "唤醒之前不会显示画面。"],
    privacyAction: ["Wake the camera", "唤醒摄像头"],

    trackingWaits: [
        "Tracking needs the camera's picture, with a person in it. If there are several, choose one on the computer.",
        "追踪需要摄像头画面已开启且画面中有人。如有多人，请在电脑上选择追踪对象。",
    ],
    preset_scene_limit: ["Ten presets are the most", "最多保存 10 个预设"],
    preset_not_saved: ["The preset could not be saved", "预设保存失败"],
};

const chinese = new URLSearchParams(location.search).get("language")?.startsWith("Chinese") ?? false;

/** Empty for a key without a text. */
export function text(key) {
    return TEXTS[key]?.[chinese ? 1 : 0] ?? "";
}

export function translatePage() {
    document.documentElement.lang = chinese ? "zh" : "en";
    for (const element of document.querySelectorAll("[data-text]"))
        element.textContent = text(element.dataset.text);
    for (const element of document.querySelectorAll("[data-label]"))
        element.setAttribute("aria-label", text(element.dataset.label));
}
