// What every engine and every page runs to share data with the others; table.h tells how, and what the messages are.
// `ask` takes a request to the table and gives the answer. gaps.js tells what `closeGaps` does.
(function (sideNumber, ask, closeGaps) {
    "use strict";

    // The user's script may give these names to things of its own.
    const global = Function("return this")();
    const {Array, Date, Error, JSON, Map, Number, Object, Proxy, RangeError, Reflect, String, Symbol, TypeError} = global;
    const {parse, stringify} = JSON;
    const classOf = Object.prototype.toString, hasOwn = Object.prototype.hasOwnProperty;

    // All that has crossed, by its id: {id, kind, value}; a twin also has the `keys` and `values` that the table knows.
    const records = Object.create(null);
    let twins = [];
    let fresh = []; // twins whose members have not been sent yet
    let news = {made: [], changes: []};
    let refusals = []; // {id, key, error} of changes that an object of this side did not take
    let count = 0;

    // At once. To share an object takes so long that more would hold the windows, however the script's time is counted.
    const mostMade = 50000;

    // In one object, until they are closed: far fewer than the engine takes, for the script may delete members, too.
    const mostGaps = 50;

    // An engine searches a Map linearly, so whatever can carry its record does.
    const mark = Symbol();
    const unmarked = new Map();

    function isTwin(kind) {
        return kind === "object" || kind === "array" || kind === "prototype";
    }

    function recordOf(value) {
        let record;
        try {
            record = value[mark];
        } catch (error) {
            // The window of a frame refuses every question.
        }
        if (!record || record.value !== value) record = unmarked.get(value);
        return record && records[record.id];
    }

    function remember(record) {
        records[record.id] = record;
        if (isTwin(record.kind)) {
            record.keys = [];
            record.values = [];
            record.gaps = 0;
            twins.push(record);
        }
        const isOurs = isTwin(record.kind) || record.kind === "function";
        if (!isOurs || !Reflect.defineProperty(record.value, mark, {value: record, configurable: true}))
            unmarked.set(record.value, record);
        return record;
    }

    function encode(value) {
        if (value === undefined) return ["undefined"];
        if (value === null || typeof value === "string" || typeof value === "boolean") return value;
        if (typeof value === "number") {
            if (Object.is(value, -0)) return ["number", "-0"];
            return Number.isFinite(value) ? value : ["number", String(value)];
        }
        const record = recordOf(value);
        if (record) return ["shared", record.id];
        const kind = kindOf(value);
        return kind === "date" ? ["date", encode(value.getTime())] : share(value, kind);
    }

    function kindOf(value) {
        if (typeof value === "function") return "function";
        if (Array.isArray(value)) return "array";
        if (value instanceof Date) return "date";
        return value !== global && classOf.call(value) === "[object Object]" ? "object" : "foreign";
    }

    function share(value, kind) {
        const made = [sideNumber + "." + ++count, kind];
        if (kind === "object" || kind === "prototype") {
            const prototype = Object.getPrototypeOf(value);
            if (prototype !== Object.prototype)
                made.push(prototype && !recordOf(prototype) ? share(prototype, "prototype") : encode(prototype));
        }
        news.made.push(made);
        const record = remember({id: made[0], kind, value});
        if (isTwin(kind)) fresh.push(record);
        return ["shared", record.id];
    }

    // A prototype's members are the parts of its properties: "value twice", "get half", "set half".
    function partsOf(prototype) {
        const parts = Object.create(null);
        for (const name of Object.getOwnPropertyNames(prototype)) {
            const property = name === "constructor" ? {} : Object.getOwnPropertyDescriptor(prototype, name);
            for (const part of ["value", "get", "set"])
                if (property[part] !== undefined) parts[part + " " + name] = property[part];
        }
        return parts;
    }

    function changePart(prototype, key, value) {
        const [part] = key.split(" "), name = key.slice(part.length + 1);
        if (value === undefined) return Reflect.deleteProperty(prototype, name);
        const property = part === "value" ? {value, writable: true} : {[part]: value};
        Reflect.defineProperty(prototype, name, Object.assign(property, {configurable: true}));
    }

    function membersOf(twin) {
        return twin.kind === "prototype" ? partsOf(twin.value) : twin.value;
    }

    // An engine's Object.keys runs the getters, which may throw.
    function namesOf(members) {
        try {
            return Object.keys(members);
        } catch (error) {
            const isEnumerable = Object.prototype.propertyIsEnumerable;
            return Object.getOwnPropertyNames(members).filter(name => isEnumerable.call(members, name));
        }
    }
    function isName(key) {
        return String(key >>> 0) !== key;
    }
    function keysOf(members) {
        const keys = namesOf(members);
        if (Array.isArray(members)) keys.push("length");
        return keys;
    }

    // A date can change while it stays the same object.
    function Moment(date) {
        this.time = date.getTime();
    }
    function isDate(value) {
        return typeof value === "object" && value instanceof Date;
    }
    function isUnchanged(known, value) {
        if (known === value) return known !== 0 || Object.is(known, value);
        return known instanceof Moment ? isDate(value) && Object.is(known.time, value.getTime()) : Object.is(known, value);
    }

    // A getter that throws has no value at that moment.
    function read(members, key) {
        try {
            return members[key];
        } catch (error) {
            return undefined;
        }
    }

    function asKnown(value) {
        return isDate(value) ? new Moment(value) : value;
    }
    function noteAsKnown(twin, members) {
        twin.keys = keysOf(members);
        twin.values = twin.keys.map(key => asKnown(read(members, key)));
    }

    function hasChanged(twin, members, keys) {
        if (keys.length !== twin.keys.length) return true;
        for (let i = 0; i < keys.length; ++i)
            if (keys[i] !== twin.keys[i] || !isUnchanged(twin.values[i], read(members, keys[i]))) return true;
        return false;
    }

    // Members keep their order: one that has moved is deleted and set again.
    function findChanges(twin) {
        const members = membersOf(twin), keys = keysOf(members);
        if (!hasChanged(twin, members, keys)) return;
        const places = Object.create(null);
        twin.keys.forEach((key, place) => places[key] = place);
        let lastPlace = -1;
        for (const key of keys) {
            const place = places[key], value = read(members, key);
            let hasMoved = false;
            if (twin.kind !== "array" && isName(key)) {
                hasMoved = place < lastPlace;
                lastPlace = place > lastPlace ? place : Infinity;
            }
            if (hasMoved) news.changes.push([twin.id, key]);
            if (place === undefined || hasMoved || !isUnchanged(twin.values[place], value))
                news.changes.push([twin.id, key, encode(value)]);
            places[key] = undefined;
        }
        for (const key of twin.keys)
            if (places[key] !== undefined) news.changes.push([twin.id, key]);
        noteAsKnown(twin, members);
    }

    // With `ofAll` also what has changed in the twins that the table has already.
    function collectNews(ofAll) {
        const searched = ofAll ? twins : fresh;
        for (let i = 0; i < searched.length && news.made.length <= mostMade; ++i)
            findChanges(searched[i]);
        const collected = news;
        news = {made: [], changes: []};
        fresh = [];
        if (collected.made.length > mostMade) throw new RangeError("These data have too many objects");
        return collected;
    }

    // Half of a surrogate pair would not survive the way as UTF-8.
    function toJson(message) {
        return stringify(message).replace(/[\ud800-\udfff\ufeff]/g, unit => "\\u" + unit.charCodeAt(0).toString(16));
    }

    function decode(value) {
        if (!Array.isArray(value)) return value;
        switch (value[0]) {
        case "shared": return records[value[1]].value;
        case "number": return Number(value[1]);
        case "date": return new Date(decode(value[1]));
        case "list": return value[1].map(decode);
        default: return undefined;
        }
    }

    function make([id, kind, prototype]) {
        const record = {id, kind};
        if (kind === "array") record.value = [];
        else if (isTwin(kind)) record.value = prototype === undefined ? {} : Object.create(decode(prototype));
        else if (kind === "function") record.value = functionHandle(id);
        else record.value = kind === "automation" ? automationHandle(record) : foreignHandle(record);
        if (isTwin(kind) || kind === "function") remember(record);
        else records[id] = record;
    }

    // Whether a member is no more than a place for a value.
    function isPlain(object, key) {
        const property = Object.getOwnPropertyDescriptor(object, key);
        return property ? property.writable : Object.isExtensible(object);
    }

    // False when that may run a setter, or be refused.
    function applyChange(twin, [id, key, encoded], isDeleted) {
        const value = decode(encoded);
        if (refusals.length) refusals = refusals.filter(refusal => refusal.id !== id || refusal.key !== key);
        if (twin.kind === "prototype") changePart(twin.value, key, value);
        else if (isDeleted) return twin.gaps <= mostGaps && Reflect.deleteProperty(twin.value, key);
        else if (!isPlain(twin.value, key)) return false;
        else if (key === "__proto__")
            Reflect.defineProperty(twin.value, key, {value, writable: true, configurable: true, enumerable: true});
        else
            Reflect.set(twin.value, key, value);
        return true;
    }

    // The others believe in the change by now: where the object then says something else, that is news for them.
    const deleted = {};
    function applyByForce(twin, [id, key, encoded], isDeleted) {
        const value = decode(encoded), place = twin.keys.indexOf(key);
        twin.values[place < 0 ? twin.keys.push(key) - 1 : place] = isDeleted ? deleted : asKnown(value);
        try {
            if (isDeleted || !Reflect.set(twin.value, key, value))
                throw new TypeError(`The script does not let "${key}" change`);
        } catch (error) {
            refusals.push({id, key, error});
        }
    }

    // An engine puts a member into the gap that one of its name has left, in front of others, and may mix up a few when it
    // closes the gaps. Then all of them are set anew.
    function putInOrder(object, kept, added) {
        const expected = kept.concat(added.filter(name => hasOwn.call(object, name)));
        for (const last of [added, expected]) {
            const names = namesOf(object).filter(isName);
            if (expected.every((name, place) => names[place] === name)) return;
            closeGaps(object, last);
        }
    }

    // Gives what only force can change.
    function takeChanges(twin, changes) {
        const object = twin.value;
        const deletions = changes.filter(change => change.length === 2);
        const others = changes.filter(change => change.length > 2);
        const refused = deletions.filter(change => !applyChange(twin, change, true));
        twin.gaps += deletions.filter(change => isName(change[1])).length;
        const mayMix = twin.gaps > 0 && twin.kind === "object";
        if (twin.gaps > mostGaps && closeGaps(object, [])) twin.gaps = 0;

        const isOwn = key => hasOwn.call(object, key);
        const kept = mayMix ? twin.keys.filter(key => isName(key) && isOwn(key)) : [];
        const added = mayMix ? others.map(change => change[1]).filter(key => isName(key) && !isOwn(key)) : [];
        const left = others.filter(change => !applyChange(twin, change, false));
        if (mayMix) putInOrder(object, kept, added);
        noteAsKnown(twin, membersOf(twin));
        return refused.concat(left);
    }

    // This side has no changes of its own at that moment. Setters come last, for what they change is this side's doing.
    function takeNews({made, changes}) {
        made.forEach(make);
        let left = [];
        for (let first = 0, end = 0; first < changes.length; first = end) {
            const id = changes[first][0];
            while (end < changes.length && changes[end][0] === id) ++end;
            left = left.concat(takeChanges(records[id], changes.slice(first, end)));
        }
        for (const change of left)
            applyByForce(records[change[0]], change, change.length === 2);
    }

    // Unless the member has been changed again since.
    function throwRefusal() {
        const [first] = refusals;
        refusals = [];
        if (first) throw first.error;
    }

    function forget(ids) {
        for (const id of ids) {
            unmarked.delete(records[id].value);
            delete records[id];
        }
        twins = twins.filter(twin => records[twin.id]);
    }

    function valueOf(answer) {
        const value = decode(answer.value);
        if (answer.forgotten) forget(answer.forgotten);
        if (!answer.error) return value;
        const error = new Error(answer.error.message);
        error.name = answer.error.name;
        throw error;
    }

    function functionHandle(id) {
        return function handle(...values) {
            if (this instanceof handle) throw new TypeError("A constructor works only in its own script");
            return valueOf(ask({verb: "apply", id, self: encode(this), values: values.map(encode)}));
        };
    }

    function foreignHandle(record) {
        function refuse() {
            throw new TypeError("This object can be used only in the script or page that made it");
        }
        const get = (_, key) => key === mark ? record : refuse();
        return new Proxy({}, {get, set: refuse, has: refuse, ownKeys: refuse, deleteProperty: refuse});
    }

    // Where a member has no use for one of the script's objects, it gets its text.
    function invoke(verb, id, name, values) {
        for (;;) {
            const answer = ask({verb, id, name, values: values.map(encode)});
            const misfit = values[answer.misfit];
            if (Object(misfit) !== misfit) return valueOf(answer);
            valueOf({forgotten: answer.forgotten});
            values[answer.misfit] = String(misfit);
        }
    }

    function automationHandle(record) {
        const id = record.id;
        const methods = Object.create(null), names = Object.create(null);
        const handlers = record.handlers = Object.create(null);

        function get(_, name) {
            if (name === mark) return record;
            if (typeof name !== "string") return undefined;
            const key = name.toLowerCase();
            if (key in methods || key in handlers) return methods[key] || handlers[key];
            const answer = ask({verb: "get", id, name});
            const value = valueOf(answer);
            return answer.isMethod ? methods[key] = (...values) => invoke("call", id, name, values) : value;
        }
        function set(_, name, value) {
            const mayBeHandler = typeof value === "function" || value === null || value === undefined;
            if (mayBeHandler && valueOf(ask({verb: "bind", id, name}))) handlers[name.toLowerCase()] = value;
            else invoke("put", id, name, [value]);
            return true;
        }
        function has(_, name) {
            if (typeof name !== "string") return false;
            if (!(name in names)) names[name] = valueOf(ask({verb: "has", id, name}));
            return names[name];
        }
        return new Proxy({}, {get, set, has});
    }

    function raise(source, name, values) {
        const handler = recordOf(source).handlers[name];
        if (handler) handler.apply(source, values);
    }

    return {
        encode, decode, valueOf, raise, collectNews, takeNews, throwRefusal, toJson,
        fromJson: parse,
        hasNews: () => news.made.length > 0,
    };
})
