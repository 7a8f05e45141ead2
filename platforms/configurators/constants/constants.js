// The file is BASIC:
//   Const MESSAGE = "Open" 'shown on the display
// Its data are { lines: [{ text, end, constant }] }, where a constant is { name, kind, value, comment } and its kind
// "number", "text" or "truth". A line that is anything else has none. Every line is written as it was read, until its
// constant changes. The pages load this script too, for its rules.

const keywords = ("and as boolean byptr byref byte byval case char const countof declare dim do doevents dword else " +
    "end enum event exit false float for function get goto if include includepp integer library long loop mod next " +
    "not object or property public real ref select set shl short shr sizeof step string sub syscall then to true " +
    "type until wend while word wstring xor").split(" ");

function isNumber(text) {
    return /^-?(\d+(\.\d+(e[-+]?\d+)?)?|&h[0-9a-f]+|&b[01]+)$/i.test(text);
}

// These two say what is wrong, or nothing.
function faultOfValue(constant) {
    if (constant.kind !== "number" || isNumber(constant.value)) return "";
    return "A number looks like 42, -1.5 or &hFF.";
}

function faultOfName(name, lines) {
    if (!/^[a-z_]\w*$/i.test(name)) return "A name has letters, digits and \"_\", and no digit at its beginning.";
    if (keywords.includes(name.toLowerCase())) return "\"" + name + "\" is a word of BASIC.";
    const declaration = new RegExp("^\\s*(Const|Dim|#define)\\s+" + name + "\\b", "i");
    if (lines.some(line => declaration.test(textOf(line)))) return "The name \"" + name + "\" is taken.";
    return "";
}

// A text with escapes other than these two could not be typed into a field, so its line is left alone.
function parseValue(written) {
    if (isNumber(written)) return { kind: "number", value: written };
    if (/^(true|false)$/i.test(written)) return { kind: "truth", value: /^t/i.test(written) };
    if (!/^"([^\\]|\\\\|\\x22)*"$/.test(written)) return null;
    return { kind: "text", value: written.slice(1, -1).replace(/\\\\|\\x22/g, found => found === "\\x22" ? '"' : "\\") };
}

function formatValue(constant) {
    if (constant.kind === "number") return constant.value;
    if (constant.kind === "truth") return constant.value ? "True" : "False";
    return '"' + constant.value.replace(/\\/g, "\\\\").replace(/"/g, "\\x22") + '"';
}

function parseConstant(text) {
    const parts = /^\s*Const\s+([a-z_]\w*)\s*=\s*("[^"]*"|[^\s'"]+)\s*(?:'([\s\S]*))?$/i.exec(text);
    const parsed = parts && parseValue(parts[2]);
    return parsed && { name: parts[1], kind: parsed.kind, value: parsed.value, comment: parts[3] || "" };
}

function formatConstant(constant) {
    return "Const " + constant.name + " = " + formatValue(constant) + (constant.comment ? " '" + constant.comment : "");
}

function textOf(line) {
    if (!line.constant) return line.text;
    const asRead = parseConstant(line.text), now = formatConstant(line.constant);
    return asRead && formatConstant(asRead) === now ? line.text : /^\s*/.exec(line.text)[0] + now;
}

function appendConstant(lines, constant) {
    const end = lines.length && lines[0].end || "\n";
    if (lines.length && !lines[lines.length - 1].end) lines[lines.length - 1].end = end;
    lines.push({ text: "", end: end, constant: constant });
}

function Decode(content) {
    const lines = (content.match(/[^\n]*\n|[^\n]+/g) || []).map(whole => {
        const end = whole.endsWith("\r\n") ? "\r\n" : whole.endsWith("\n") ? "\n" : "";
        const text = whole.slice(0, whole.length - end.length);
        return { text: text, end: end, constant: parseConstant(text) };
    });
    return { lines: lines };
}

function Encode(data) {
    for (const line of data.lines) {
        const fault = line.constant && faultOfValue(line.constant);
        if (fault) throw new Error(line.constant.name + " can't be \"" + line.constant.value + "\". " + fault);
    }
    return data.lines.map(line => textOf(line) + line.end).join("");
}
