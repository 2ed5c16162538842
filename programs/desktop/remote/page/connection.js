import { decode, encode } from "./messages.js";

const HEARTBEAT_MS = 20000;
const CONNECT_TIMEOUT_MS = 4000;
const RETRY_MS = 1000;
/** Then the program has probably been closed, and not only the network been away for a moment. */
const FAILURES_UNTIL_LOST = 3;

/**
 * The WebSocket to the desktop program, whose addresses, port and token stand in the page's own address. It tries each
 * address in turn, and comes back by itself after a break, unless control was refused or taken away.
 */
export class Connection {
    /** "connecting", "control", "lost", "replaced", "refused" or "dropped". */
    state = "connecting";

    #query = new URLSearchParams(location.search);
    #attempts = 0;
    /** Since it had control; a page that never had it isn't lost. */
    #failures = -Infinity;
    #socket;
    #onState;
    #onResponse;

    constructor({ onState, onResponse }) {
        this.#onState = onState;
        this.#onResponse = onResponse;
        this.#open();
        setInterval(() => this.send("heartbeatRequest", {}), HEARTBEAT_MS);
    }

    /** `kind` is a field of Request, such as "valueChangeNotify"; its flag is set here. */
    send(kind, content) {
        if (this.#socket.readyState !== WebSocket.OPEN) return;
        const flag = `has${kind[0].toUpperCase()}${kind.slice(1)}`;
        this.#socket.send(encode("Request", { [flag]: true, [kind]: content }));
    }

    askForControl() {
        this.#enter("connecting");
        if (this.#socket.readyState === WebSocket.CLOSED) this.#open();
        this.send("controlRequest", { token: this.#query.get("token") ?? "" });
    }

    #open() {
        const addresses = this.#query.getAll("ip");
        const address = addresses[this.#attempts++ % addresses.length] ?? location.hostname;
        const socket = this.#socket = new WebSocket(`ws://${address}:${Number(this.#query.get("port"))}`);
        const patience = setTimeout(() => socket.close(), CONNECT_TIMEOUT_MS);
        socket.binaryType = "arraybuffer";
        socket.onopen = () => {
            clearTimeout(patience);
            this.askForControl();
        };
        socket.onmessage = event => this.#receive(decode("Response", new Uint8Array(event.data)));
        socket.onclose = () => {
            if (this.state === "control") this.#enter("connecting");
            else if (this.state === "connecting" && ++this.#failures >= FAILURES_UNTIL_LOST) this.#enter("lost");
            if (["connecting", "lost"].includes(this.state)) setTimeout(() => this.#open(), RETRY_MS);
        };
    }

    #receive(response) {
        if (response.hasControlResponse) {
            const { success, reason } = response.controlResponse;
            if (success) this.#failures = 0;
            this.#enter(success ? "control" : reason === "ACTIVE_DISCONNECT" ? "dropped" : "refused");
        } else if (response.hasConnectionNotify) {
            if (this.state === "control") this.#enter("replaced");
        } else {
            this.#onResponse(response);
        }
    }

    #enter(state) {
        this.state = state;
        this.#onState();
    }
}
