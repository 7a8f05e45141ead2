// An engine's side. Its functions are called from engine.cpp, with JSON in and out.
(function (makeSide, sideNumber, gate, closeGaps) {
    "use strict";

    const global = Function("return this")();
    const {Object, Reflect} = global;
    const side = makeSide(
        sideNumber, request => side.fromJson(gate.ask(side.toJson(request), side.hasNews())), closeGaps);

    // The members of some items are global, in any case, unless the script declares the name itself. They are looked up
    // for the words of its text: behind a Proxy, a misspelt name would be undefined instead of an error.
    const lenders = [];
    function borrowMembers(words) {
        const borrowed = Object.create(Object.getPrototypeOf(global));
        for (const name of words) {
            const lender = name in global ? undefined : lenders.find(item => name in item);
            if (lender) Object.defineProperty(borrowed, name, {get: () => lender[name], set: value => lender[name] = value});
        }
        Object.setPrototypeOf(global, borrowed);
    }

    const items = Object.create(null);
    const functionNamed = name => Object.prototype.hasOwnProperty.call(global, name) && global[name];
    const tasks = {
        addNamedItem(name, object, hasGlobalMembers) {
            items[name] = global[name] = object;
            if (hasGlobalMembers) lenders.push(object);
        },
        borrowMembers,
        bind(item, event, handler) {
            if (functionNamed(handler)) items[item][event] = functionNamed(handler);
        },
        hasFunction: name => typeof functionNamed(name) === "function",
        call(name, value) {
            side.throwRefusal();
            return global[name](value);
        },
        apply: (target, self, values) => Reflect.apply(target, self, values),
        raise: event => side.raise(...event),
    };

    // Only evaluating tells whether and where something was thrown, and that needs a name.
    Object.defineProperty(global, "$perform", {
        value() {
            const {task, values} = side.fromJson(gate.task());
            return side.toJson({value: side.encode(tasks[task](...side.decode(values)))});
        },
    });

    return {
        collectNews: ofAll => side.toJson(side.collectNews(ofAll)),
        takeNews(news) {
            side.takeNews(side.fromJson(news));
            return "";
        },
    };
})
