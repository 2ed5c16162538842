import { Connection, VIDEO_MODES } from "./connection.js";
import { makeJoystick } from "./pad.js";
import { text, translatePage } from "./texts.js";

// Video modes, as the cameras number them.
const TRACKING = 1, WHITEBOARD = 4, OVERHEAD = 5, DESK = 6, GROUP = 7, SMART_WHITEBOARD = 8, SMART_WHITEBOARD_QUERY = 10;
const MOST_PRESETS = 10;
/** How far one beat of the joystick moves a host camera's window, of its whole view. */
const WINDOW_STEP = 0.04;
const TOAST_MS = 4000;
const TRACKING_START_MS = 1500;

const $ = selector => document.querySelector(selector);
const sliders = [...document.querySelectorAll(".slider input")];
const modeButtons = [...$("#modes").children];

/** The active camera's DeviceBasicInfo, kept up to date; null without one, undefined before the first list. */
let camera;
let mode = 0;
let toastTimer;
let trackingTimer;

const connection = new Connection({ onState: showNotice, onResponse: receive });
const releasePad = makeJoystick($("#pad"), $("#knob"), move);
const isHost = () => "hostPTZx" in camera;

// What the page asks for

function change(paramType, value = {}) {
    connection.send("valueChangeNotify", { curDeviceSerialNum: camera.serialNum, paramType, ...value });
}

function editPreset(type, position) {
    connection.send("presetUpdateRequest", { curDeviceSerialNum: camera.serialNum, type, position });
}

function askForMode(wanted) {
    // Asking for tracking or for the group while it is on would switch it off.
    if (wanted === mode && [TRACKING, GROUP].includes(mode)) return;
    change("PARAM_VIDEO_MODE", { newValue: String(wanted) });
    // The program doesn't tell when tracking waits for a picture, for a person, or for the user to choose one.
    clearTimeout(trackingTimer);
    if (wanted === TRACKING)
        trackingTimer = setTimeout(() => mode !== TRACKING && showToast(text("trackingWaits")), TRACKING_START_MS);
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
    const known = basicInfo.filter(each => each.serialNum);
    $("#camera").replaceChildren(...known.map(each => new Option(each.deviceName, each.serialNum, false, each === camera)));
    $("#camera").disabled = known.length < 2;
    Object.assign($("#zoom"), { min: camera.zoom.minValue, max: camera.zoom.maxValue });
    for (const slider of sliders)
        setSlider(slider, slider.dataset.field ? camera.settingInfos[slider.dataset.field] : camera.zoom.curValue);
    showMode(VIDEO_MODES[camera.VideoModeType]);
    showPresets();
}

function takeValue({ paramType, newValue, ptzParam }) {
    const slider = sliders.find(each => each.dataset.type === paramType);
    if (slider) setSlider(slider, newValue);
    if (paramType === "PARAM_VIDEO_MODE") showMode(Number(newValue));
    if (paramType === "PARAM_PRESET_POSITION") markPreset(Number(newValue));
    if (paramType === "PARAM_HOST_PTZ_INFO" && isHost()) Object.assign(camera, ptzParam);
    if (paramType === "PARAM_VIDEO_PRIVACY_MODE") {
        camera.settingInfos.videoPrivacyMode = newValue !== "0";
        showNotice();
    }
}

// What the page shows

/** A slider under the finger ignores the late echoes of its own values. */
function setSlider(slider, value) {
    if (!slider.held) slider.value = value;
    slider.style.setProperty("--filled", `${100 * (slider.value - slider.min) / (slider.max - slider.min)}%`);
    slider.nextElementSibling.value = slider.id === "zoom" ? `${(slider.value / 100).toFixed(1)}×` : slider.value;
}

function showMode(current) {
    mode = current;
    const missing = isHost() ? [TRACKING, OVERHEAD] : camera.cameraType === "Ostrel" ? [GROUP] : [OVERHEAD];
    for (const button of modeButtons) {
        button.hidden = missing.includes(Number(button.dataset.mode));
        button.setAttribute("aria-pressed", Number(button.dataset.mode) === mode);
    }
    const fixed = [WHITEBOARD, SMART_WHITEBOARD, SMART_WHITEBOARD_QUERY].includes(mode);
    $("#zoom").disabled = fixed;
    $("#view").classList.toggle("off", fixed || mode === OVERHEAD || isHost() && [DESK, GROUP].includes(mode));
}

function presetTile({ index, name, imageType, imageData }) {
    const tile = document.createElement("button");
    if (imageData) {
        const picture = tile.appendChild(new Image());
        picture.alt = "";
        picture.src = URL.createObjectURL(new Blob([imageData], { type: `image/${imageType}` }));
        picture.onload = picture.onerror = () => URL.revokeObjectURL(picture.src);
    }
    tile.appendChild(document.createElement("span")).textContent = name;
    tile.dataset.preset = index;
    tile.onclick = () => editPreset("SELECT", index);
    return tile;
}

function showPresets() {
    const oldestFirst = [...camera.presetInfos].sort((one, other) => one.createTime - other.createTime);
    $("#add").hidden = oldestFirst.length >= MOST_PRESETS;
    $("#presets").replaceChildren(...oldestFirst.map(presetTile), $("#add"));
    markPreset(camera.curPresetPos);
}

function markPreset(id) {
    for (const tile of document.querySelectorAll("[data-preset]"))
        tile.setAttribute("aria-pressed", Number(tile.dataset.preset) === id);
}

/** Why the controls can't be used now; null when they can. */
function obstacle() {
    if (connection.state !== "control") return connection.state;
    if (camera === undefined) return "connecting";
    if (camera === null) return "noCamera";
    return camera.settingInfos.videoPrivacyMode ? "privacy" : null;
}

function showNotice() {
    const reason = obstacle();
    if (reason !== null) releasePad();
    $("main").hidden = !camera;
    $("main").inert = reason !== null;
    $("#notice").hidden = reason === null;
    $("#notice h1").textContent = text(reason);
    $("#notice p").textContent = text(`${reason}Hint`);
    $("#notice button").textContent = text(`${reason}Action`);
    $("#notice button").hidden = text(`${reason}Action`) === "";
}

function showToast(words) {
    $("#toast").textContent = words;
    $("#toast").hidden = words === "";
    clearTimeout(toastTimer);
    toastTimer = setTimeout(() => { $("#toast").hidden = true; }, TOAST_MS);
}

// The controls

for (const slider of sliders) {
    slider.onpointerdown = () => { slider.held = true; };
    slider.onpointerup = slider.onpointercancel = slider.onchange = () => { slider.held = false; };
    slider.oninput = () => {
        setSlider(slider, slider.value);
        change(slider.dataset.type, { newValue: slider.value });
    };
}
for (const button of modeButtons)
    button.onclick = () => askForMode(Number(button.dataset.mode));
$("#centre").onclick = () => change("PARAM_RESET_PTZ");
$("#add").onclick = () => editPreset("ADD");
$("#camera").onchange = event =>
    connection.send("switchDeviceRequest", { curDeviceSerialNum: camera.serialNum, newDeviceSerialNum: event.target.value });
$("#notice button").onclick = () => obstacle() === "privacy" ? change("PARAM_VIDEO_PRIVACY_MODE") : connection.askForControl();

translatePage();
showNotice();
