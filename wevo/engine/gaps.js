// The engine leaves a gap where a member was deleted, and puts a later one of that name into it. After 255 such changes
// it closes the object's gaps, and then loses the functions of accessors, and the value of a member that is just coming
// back: that goes to another member, or beyond the object. A new prototype counts as a change, too, and has no value to
// lose. So here many of those close the gaps, while the accessors are taken out of the object. The members named in
// `last` come behind the others. False when an accessor can't be taken out.
(function () {
    "use strict";

    const {Object, Reflect, Symbol} = Function("return this")();
    const probe = Symbol();

    return function closeGaps(object, last) {
        if (!Object.isExtensible(object)) return true; // nothing comes back into the gaps

        const member = key => [key, Reflect.getOwnPropertyDescriptor(object, key)];
        const members = Reflect.ownKeys(object).map(member);
        const accessors = members.filter(([, {writable}]) => writable === undefined);
        if (accessors.some(([, {configurable}]) => !configurable)) return false;

        const isLast = Object.create(null);
        for (const key of last) isLast[key] = true;
        const others = accessors.length ? members.filter(([key]) => !isLast[key]) : [];
        const taken = others.concat(last.map(member).filter(([, found]) => found));
        for (const [key] of taken)
            Reflect.deleteProperty(object, key);

        const prototype = Reflect.getPrototypeOf(object);
        const changes = [Object.create(null), Object.create(null)];
        let isClosed = false;
        Reflect.defineProperty(object, probe, {get: () => isClosed = true, configurable: true});
        for (let i = 0; i < 600 && !isClosed; ++i)
            Reflect.setPrototypeOf(object, changes[i % 2]);
        Reflect.setPrototypeOf(object, prototype);
        Reflect.deleteProperty(object, probe);

        for (const [key, member] of taken)
            Reflect.defineProperty(object, key, member);
        return true;
    };
})()
