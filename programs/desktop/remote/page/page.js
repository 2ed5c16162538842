import { Connection } from "./connection.js";
import { numberOf } from "./messages.js";
import { makeJoystick } from "./pad.js";
import { text } from "./texts.js";

// Video modes, as the cameras number them.
const NORMAL = 0, TRACKING = 1, WHITEBOARD = 4, OVERHEAD = 5, DESK = 6, GROUP = 7;
/** The plain one, the smart one, and its setting-up. */
const WHITEBOARDS = [WHITEBOARD, 8, 10];
const MOST_PRESETS = 10;
/** How far one beat of the joystick moves a host camera's window, of its whole view. */
const WINDOW_STEP = 0.04;
const TOAST_MS = 4000;
const TRACKING_START_MS = 1500;
/** By then the program has told the outcome of a change. */
const ECHO_MS = 500;

/** What the user is told while the controls can't be used, with icons of the program's font. */
const NOTICES = {
    connecting: { icon: "\uE667", title: "camera_connecting", hint: "remote_same_network" },
    refused: { icon: "\uE667", title: "remote_code_expired", hint: "remote_scan_new_code" },
    dropped: { icon: "\uE667", title: "remote_control_disconnected", hint: "remote_scan_new_code" },
    lost: { icon: "\uE667", title: "remote_control_disconnected", hint: "remote_scan_new_code" },
    replaced: { icon: "\uE667", title: "remote_taken_over", action: "remote_take_back" },
    noCamera: { icon: "\uE65D", title: "video_scree_nodected", hint: "remote_plug_in_camera" },
    privacy: { icon: "\uE6A6", title: "privacy_mode_title", action: "remote_leave_privacy" },
    covered: { icon: "\uE6A6", title: "privacy_mode_title", hint: "remote_privacy_by_hand" },
};

const $ = selector => document.querySelector(selector);
const $$ = selector => [...document.querySelectorAll(selector)];
const sliders = $$("[type=range]");
/** The first one is for none. */
const backgrounds = $$("#background button");

/** The active camera's DeviceBasicInfo, kept up to date; null without one, undefined before the first list. */
let camera;
let mode = NORMAL;
/** The preset whose menu is open. */
let edited;
let toastTimer;
let trackingTimer;

const connection = new Connection({ onState: showNotice, onResponse: receive });
const releasePad = makeJoystick($("#pad"), $("#knob"), move);
const isHost = () => "hostPTZx" in camera;
const isOn = ({ dataset }) => Boolean(camera.settingInfos[dataset.field]);

// What the page asks for

function change(paramType, value = {}) {
    connection.send("valueChangeNotify", { curDeviceSerialNum: camera.serialNum, paramType, ...value });
}

function editPreset(type, preset = {}) {
    connection.send("presetUpdateRequest",
                    { curDeviceSerialNum: camera.serialNum, type, position: preset.index, name: preset.name });
}

/** The button of the mode that is on leads back to the plain picture. */
function askForMode(button) {
    const wanted = button.ariaPressed === "true" ? NORMAL : Number(button.dataset.mode);
    change("PARAM_VIDEO_MODE", { newValue: String(wanted) });
    // The program doesn't tell when tracking waits for a picture, or for a person.
    clearTimeout(trackingTimer);
    if (wanted === TRACKING)
        trackingTimer = setTimeout(() => mode !== TRACKING && showToast(text("remote_tracking_waits")), TRACKING_START_MS);
}

function askForBackground({ dataset }) {
    if (dataset.type) return change(dataset.type, { newValue: "1" });
    for (const button of backgrounds.filter(isOn)) change(button.dataset.type, { newValue: "0" });
}

function move(x, y) {
    if (!camera) return;
    if (!isHost()) return change("PARAM_PTZ_MID", { ptzParam: { panSpeed: x, tiltSpeed: y } });
    const within = value => Math.min(1, Math.max(0, value));
    camera.hostPTZx = within(camera.hostPTZx + x * WINDOW_STEP);
    camera.hostPTZy = within(camera.hostPTZy - y * WINDOW_STEP);
    change("PARAM_HOST_PTZ_INFO", { ptzParam: { hostPTZx: camera.hostPTZx, hostPTZy: camera.hostPTZy } });
}

// What the program tells

function receive(response) {
    if (response.hasDeviceInfoNotify) takeList(response.deviceInfoNotify);
    else if (response.hasValueChangeNotify && camera) takeValue(response.valueChangeNotify);
    else if (response.hasToastNotify) showToast(text(response.toastNotify.content));
}

function takeList({ basicInfo, curDeviceSerialNum }) {
    if (camera?.serialNum !== curDeviceSerialNum) releasePad();  // The finger meant the camera before.
    camera = basicInfo.find(each => each.serialNum === curDeviceSerialNum) ?? null;
    showNotice();
    if (!camera) return;
    const known = basicInfo.filter(each => each.serialNum);  // One of an unknown model is an empty record.
    $("#camera").replaceChildren(...known.map(each => new Option(each.deviceName, each.serialNum, false, each === camera)));
    $("#camera").disabled = known.length < 2;
    Object.assign($("#zoom"), { min: camera.zoom.minValue, max: camera.zoom.maxValue });
    camera.settingInfos.zoom = camera.zoom.curValue;
    for (const slider of sliders) setSlider(slider, camera.settingInfos[slider.dataset.field]);
    showMode(numberOf("VideoModeType", camera.VideoModeType) ?? NORMAL);
    showPresets();
    showBackground();
}

function takeValue({ paramType, newValue, ptzParam }) {
    const control = $(`[data-type=${paramType}]`);
    if (control) camera.settingInfos[control.dataset.field] = Number(newValue);
    if (sliders.includes(control)) setSlider(control, newValue);
    if (paramType === "PARAM_VIDEO_MODE") showMode(Number(newValue));
    if (paramType === "PARAM_PRESET_POSITION") markPreset(Number(newValue));
    // Under the finger the view would jump back to where the late echo says it is.
    if (paramType === "PARAM_HOST_PTZ_INFO" && isHost() && !$("#pad.held")) Object.assign(camera, ptzParam);
    if (paramType === "PARAM_VIDEO_PRIVACY_MODE") camera.settingInfos.videoPrivacyMode = newValue !== "0";
    showBackground();
    showNotice();
}

// What the page shows

/** Of several buttons, the ones that are on. */
function press(buttons, isOn) {
    for (const button of buttons) button.ariaPressed = isOn(button);
}

/** A slider under the finger ignores the late echoes of its own values. */
function setSlider(slider, value) {
    if (!slider.held) slider.value = value;
    slider.style.setProperty("--filled", `${100 * (slider.value - slider.min) / (slider.max - slider.min)}%`);
    if (slider.id === "zoom") $("#factor").value = `${(slider.value / 100).toFixed(1)}×`;
}

function showMode(current) {
    mode = current;
    const missing = isHost() ? [TRACKING, OVERHEAD] : camera.cameraType === "Ostrel" ? [GROUP] : [OVERHEAD];
    for (const button of $$("[data-mode]")) button.hidden = missing.includes(Number(button.dataset.mode));
    press($$("[data-mode]"), ({ dataset }) => Number(dataset.mode) === (WHITEBOARDS.includes(mode) ? WHITEBOARD : mode));
    $("[data-mode='7'] span").textContent = text(isHost() ? "mode_auto_framing" : "select_group_tracking");
    const fixed = WHITEBOARDS.includes(mode);
    $("#zooming").inert = fixed;
    $("#pad").inert = $("#centre").inert = fixed || mode === OVERHEAD || isHost() && [DESK, GROUP].includes(mode);
    $("#background").inert = fixed || [OVERHEAD, DESK].includes(mode);
}

function showBackground() {
    const chosen = backgrounds.find(isOn) ?? backgrounds[0];
    $("#background").hidden = !camera.settingInfos.supportVirtualCamera || camera.cameraType === "Ostrel";
    press(backgrounds, button => button === chosen);
}

function presetTile(preset) {
    const tile = $("#tile").content.cloneNode(true).firstElementChild;
    const [choose, menu] = tile.children;
    if (preset.imageData) {
        const picture = choose.querySelector("img");
        picture.src = URL.createObjectURL(new Blob([preset.imageData], { type: `image/${preset.imageType}` }));
        picture.onload = picture.onerror = () => URL.revokeObjectURL(picture.src);
    }
    choose.querySelector("span").textContent = preset.name;
    choose.dataset.preset = preset.index;
    choose.onclick = () => editPreset("SELECT", preset);
    menu.ariaLabel = text("preset_menu");
    menu.onclick = () => openMenu(preset);
    return tile;
}

function showPresets() {
    // As on the PC: the default one, then from the newest to the oldest.
    const presets = [...camera.presetInfos].sort((one, other) => other.is_default - one.is_default
                                                                 || other.createTime - one.createTime);
    $("#add").hidden = presets.length >= MOST_PRESETS;
    $("#presets").replaceChildren($("#add"), ...presets.map(presetTile));
    markPreset(camera.curPresetPos);
}

function markPreset(id) {
    press($$("[data-preset]"), ({ dataset }) => Number(dataset.preset) === id);
}

function openMenu(preset) {
    edited = preset;
    $("#name").value = preset.name;
    $("[data-edit=DELETE] span").textContent = text("delete_preset");
    $("#menu").showModal();
}

function endMenu(type) {
    editPreset(type, edited);
    $("#menu").close();
}

/** Why the controls can't be used now: a key of NOTICES; null when they can. */
function obstacle() {
    if (connection.state !== "control") return connection.state;
    if (camera === undefined) return "connecting";
    if (camera === null) return "noCamera";
    if (!camera.settingInfos.videoPrivacyMode) return null;
    return isHost() ? "covered" : "privacy";  // Only the user's hand opens a host camera's cover.
}

function showNotice() {
    const reason = obstacle();
    $("main").hidden = !camera;
    const hidden = reason === "privacy" || reason === "covered";
    $("header").inert = reason !== null && !hidden;  // Another camera may be chosen.
    $("#choices").inert = $("#view").inert = reason !== null;
    $("#notice").hidden = reason === null;
    if (reason === null) return;
    releasePad();
    $("#menu").close();
    const { icon, title, hint, action } = NOTICES[reason];
    $("#notice").className = reason;
    $("#notice i").textContent = icon;
    $("#notice h1").textContent = text(title);
    $("#notice p").textContent = text(hint);
    $("#notice button").textContent = text(action);
    $("#notice button").hidden = !action;
}

function showToast(words) {
    $("#toast").textContent = words;
    $("#toast").hidden = !words;
    clearTimeout(toastTimer);
    toastTimer = setTimeout(() => { $("#toast").hidden = true; }, TOAST_MS);
}

// The controls

for (const slider of sliders) {
    slider.onpointerdown = () => { slider.held = true; };
    slider.onpointerup = slider.onpointercancel = slider.onchange = () => { slider.held = false; };
    slider.oninput = () => {
        setSlider(slider, slider.value);
        Object.assign(slider, { wanted: slider.value, wantedAt: performance.now() });
        change(slider.dataset.type, { newValue: slider.value });
    };
}
for (const button of $$("[data-steps]"))
    button.onclick = () => {
        const zoom = $("#zoom");
        // The late echo of an earlier tap may have set it back.
        if (performance.now() - zoom.wantedAt < ECHO_MS) zoom.value = zoom.wanted;
        zoom.stepUp(button.dataset.steps);
        zoom.oninput();
    };
for (const button of $$("[data-mode]")) button.onclick = () => askForMode(button);
for (const button of backgrounds) button.onclick = () => askForBackground(button);
$("#centre").onclick = () => change("PARAM_RESET_PTZ");
$("#add").onclick = () => editPreset("ADD");
$("#camera").onchange = ({ target }) => {
    connection.send("switchDeviceRequest", { curDeviceSerialNum: camera.serialNum, newDeviceSerialNum: target.value });
    target.value = camera.serialNum;  // The program tells when it has another one. It may ask its user first.
    if (camera.settingInfos.videoPrivacyMode) showToast(text("remote_confirm_on_computer"));
};
$("#notice button").onclick = () => {
    if (obstacle() !== "privacy") return connection.askForControl();
    change("PARAM_VIDEO_PRIVACY_MODE");
    showToast(text("remote_confirm_on_computer"));
};

$("#name").onchange = () => $("#name").value && editPreset("RENAME", { index: edited.index, name: $("#name").value });
$("[data-edit=UPDATE]").onclick = () => endMenu("UPDATE");
$("[data-edit=DELETE]").onclick = () => {
    const words = $("[data-edit=DELETE] span"), question = text("delete_preset_sure_%1").replace("%1", edited.name);
    if (words.textContent === question) endMenu("DELETE");
    words.textContent = question;
};
$("#menu").onclick = event => event.target === $("#menu") && $("#menu").close();  // A touch beside it.

showNotice();
