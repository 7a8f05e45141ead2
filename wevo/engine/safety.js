// What an engine gets before any script runs, so that none can end the program or run unwatched.
(function () {
    "use strict";

    // The user's script may give these names to things of its own.
    const global = Function("return this")();
    const {Array, Error, Object, Reflect, String, TypeError} = global;

    // Its callbacks would run later, when no watchdog watches and nobody catches.
    delete global.Promise;

    function replace(prototype, name, value) {
        Object.defineProperty(prototype, name, {value, writable: true, configurable: true});
    }

    // The engine's own functions follow an array within itself until the stack ends. It counts only calls of JavaScript,
    // so one in between makes them fail in time.
    function count(prototype, name) {
        const own = prototype[name];
        replace(prototype, name, function (...values) {
            return Reflect.apply(own, this, values);
        });
    }
    count(Array.prototype, "join");
    count(Array.prototype, "toLocaleString");
    count(Error.prototype, "toString");

    function addTo(flat, elements, depth) {
        elements.forEach(element => {
            if (depth > 0 && Array.isArray(element)) addTo(flat, element, depth - 1);
            else flat.push(element);
        });
        return flat;
    }
    replace(Array.prototype, "flat", function (depth = 1) {
        return addTo([], this, depth);
    });

    // The engine's own sorts the wrong places of a list that has lost its first elements, and mixes up equal ones. So it
    // gets a copy whose elements know their places.
    const ownSort = Array.prototype.sort;
    function byText(left, right) {
        return left.text < right.text ? -1 : left.text > right.text ? 1 : left.place - right.place;
    }
    replace(Array.prototype, "sort", function (compare) {
        if (compare && typeof compare !== "function") throw new TypeError("This can't compare elements");
        const all = Array.prototype.filter.call(this, () => true); // without holes, which go to the end
        const copy = all.filter(value => value !== undefined)
            .map((value, place) => ({value, place, text: compare ? "" : String(value)}));
        const byCompare = (left, right) => compare(left.value, right.value) || left.place - right.place;
        Reflect.apply(ownSort, copy, [compare ? byCompare : byText]);
        for (let i = 0; i < this.length; ++i) {
            if (i < copy.length) this[i] = copy[i].value;
            else if (i < all.length) this[i] = undefined;
            else delete this[i];
        }
        return this;
    });
})()
