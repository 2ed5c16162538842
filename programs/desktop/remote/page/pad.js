const REPEAT_MS = 120;
const DEAD_ZONE = 0.15;
const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, 1], ArrowDown: [0, -1] };

/**
 * Makes a joystick of the pad. While it is held, `onMove(x, y)` is called again and again with values from -1 to 1,
 * positive to the right and upwards; when it is let go, once with 0, 0. Returns a function that lets it go under the
 * finger, which then moves nothing until it touches the pad anew.
 */
export function makeJoystick(pad, knob, onMove) {
    let [x, y] = [0, 0];
    let repeater = null;

    function showKnob() {
        const reach = (pad.clientWidth - knob.clientWidth) / 2;
        knob.style.translate = `${x * reach}px ${-y * reach}px`;
        pad.classList.toggle("held", repeater !== null);
    }

    function tell() {
        const beyondDeadZone = value => Math.abs(value) < DEAD_ZONE ? 0 : value;
        onMove(beyondDeadZone(x), beyondDeadZone(y));
    }

    function hold(towardsX, towardsY) {
        const length = Math.max(1, Math.hypot(towardsX, towardsY));
        [x, y] = [towardsX / length, towardsY / length];
        if (repeater === null) {
            repeater = setInterval(tell, REPEAT_MS);
            tell();
        }
        showKnob();
    }

    function release() {
        if (repeater === null) return;
        clearInterval(repeater);
        [repeater, x, y] = [null, 0, 0];
        tell();
        showKnob();
    }

    function follow(event) {
        const box = pad.getBoundingClientRect();
        const reach = (box.width - knob.clientWidth) / 2;
        hold((event.clientX - box.x - box.width / 2) / reach, (box.y + box.height / 2 - event.clientY) / reach);
    }

    pad.onpointerdown = event => {
        pad.setPointerCapture(event.pointerId);
        follow(event);
    };
    pad.onpointermove = event => {
        if (repeater !== null && pad.hasPointerCapture(event.pointerId)) follow(event);
    };
    pad.onkeydown = event => {
        if (!(event.key in ARROWS)) return;
        event.preventDefault();
        if (!event.repeat) hold(...ARROWS[event.key]);
    };
    for (const end of ["pointerup", "pointercancel", "keyup", "blur"])
        pad.addEventListener(end, release);
    document.addEventListener("visibilitychange", release);
    return release;
}
