// What an engine gets before any script runs, so that none can end the program or run unwatched.
(function () {
    "use strict";

    // Its callbacks would run later, when no watchdog watches and nobody catches.
    delete Function("return this")().Promise;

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
})()
