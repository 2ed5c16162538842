/**
 * Reads and writes the protocol's messages, as the program's own *.proto files describe them. A message is an object
 * that holds its fields by their names, and the values of enums by theirs.
 */

/** The fields of each message and the values of each enum; those within a message as "Message.Enum". */
const types = {};

const STATEMENTS = new RegExp([
    /(?:message|enum) (?<opened>\w+) \{/,
    /(?<closed>\})/,
    /(?:optional|required|(?<repeated>repeated)) \.?(?<type>\w+) (?<name>\w+) = (?<number>\d+);/,
    /(?<value>\w+) = (?<worth>\d+);/,
].map(({ source }) => source).join("|"), "g");

for (const file of ["settings.proto", "device.proto", "WebTransport.proto"]) {
    const description = await (await fetch(file)).text();
    const open = [];
    for (const { groups } of description.replace(/\/\/.*/g, "").matchAll(STATEMENTS)) {
        const { opened, closed, repeated, type, name = groups.value, number = groups.worth } = groups;
        if (opened) types[[...open, opened].join(".")] = [];
        if (opened) open.push(opened);
        else if (closed) open.pop();
        else types[open.join(".")].push({ name, number: Number(number), type, repeated });
    }
}

/** The number of an enum's value. */
export const numberOf = (type, value) => types[type].find(({ name }) => name === value)?.number;

const typeOf = (message, field) => `${message}.${field.type}` in types ? `${message}.${field.type}` : field.type;

/** The wire holds whole numbers, floats and doubles by themselves, and all else as bytes. */
function fromWire(type, value) {
    if (type === "bool") return value !== 0;
    if (type === "string") return new TextDecoder().decode(value);
    if (!(type in types)) return value;
    return typeof value === "number" ? types[type].find(({ number }) => number === value)?.name : decode(type, value);
}

/** Fields that may repeat are always there, as arrays; others only if they were sent. */
export function decode(message, bytes) {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    const decoded = Object.fromEntries(types[message].filter(field => field.repeated).map(({ name }) => [name, []]));
    let at = 0;

    function wholeNumber() {
        let value = 0n;
        for (let shift = 0n; at < bytes.length; shift += 7n) {
            const byte = bytes[at++];
            value |= BigInt(byte & 0x7f) << shift;
            if (byte < 0x80) break;
        }
        return Number(BigInt.asIntN(64, value));
    }
    const READERS = {
        0: wholeNumber,
        1: () => view.getFloat64((at += 8) - 8, true),
        2: () => { const size = wholeNumber(); return bytes.subarray(at, at += size); },
        5: () => view.getFloat32((at += 4) - 4, true),
    };

    while (at < bytes.length) {
        const tag = wholeNumber();
        const field = types[message].find(({ number }) => number === tag >> 3);
        const raw = READERS[tag & 7]();
        if (!field) continue;
        const value = fromWire(typeOf(message, field), raw);
        if (field.repeated) decoded[field.name].push(value);
        else decoded[field.name] = value;
    }
    return decoded;
}

/** Leaves out what is undefined. */
export function encode(message, content) {
    const bytes = [];

    function put(value) {
        let rest = BigInt.asUintN(64, BigInt(value));
        for (; rest > 0x7fn; rest >>= 7n) bytes.push(Number(rest & 0x7fn) | 0x80);
        bytes.push(Number(rest));
    }
    function putField(number, wireType, raw) {
        put(number << 3 | wireType);
        if (wireType === 2) put(raw.length);
        bytes.push(...raw);
    }

    for (const [name, value] of Object.entries(content)) {
        if (value === undefined) continue;
        const field = types[message].find(each => each.name === name);
        const type = typeOf(message, field);
        if (type === "double") putField(field.number, 1, new Uint8Array(Float64Array.of(value).buffer));
        else if (type === "float") putField(field.number, 5, new Uint8Array(Float32Array.of(value).buffer));
        else if (type === "string") putField(field.number, 2, new TextEncoder().encode(value));
        else if (typeof value === "object") putField(field.number, 2, encode(type, value));
        else {
            put(field.number << 3);
            put(type in types ? numberOf(type, value) : value);
        }
    }
    return new Uint8Array(bytes);
}
