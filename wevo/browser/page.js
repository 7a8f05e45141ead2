// A page's side. It runs before the page's own scripts; form_side.h tells how its messages travel.
(function (makeSide, sideNumber, start) {
    "use strict";

    const {XMLHttpRequest, Object, Error} = window;
    const prompt = window.prompt.bind(window), reportError = window.reportError.bind(window);
    const side = makeSide(sideNumber, ask, () => true); // its objects have no gaps

    // A page that waits can't be asked for its base element, so that comes along.
    function post(message) {
        const base = document.querySelector("head base");
        message.base = base && (base.dataset.folder ?? base.getAttribute("href"));
        message.news = side.collectNews(true);
        if (prompt(start.password, side.toJson(message)) === null) throw new Error("The page has been closed");
    }

    function takeNews(news) {
        side.takeNews(news);
        try {
            side.throwRefusal();
        } catch (error) {
            reportError(error);
        }
    }

    function ask(request) {
        post({request});
        const waiting = new XMLHttpRequest();
        waiting.open("GET", start.answerAddress, false);
        waiting.send();
        const answer = side.fromJson(waiting.responseText);
        if (answer.news) takeNews(answer.news);
        return answer;
    }

    function takeEvents() {
        for (const event of side.valueOf(ask({verb: "events"}))) {
            try {
                side.raise(...event);
            } catch (error) {
                reportError(error);
            }
        }
    }

    // Its connections pass the filter of requests.
    delete window.RTCPeerConnection;
    delete window.webkitRTCPeerConnection;
    delete window.WebTransport; // newer engines have it whatever they are told

    if (start.news.made) side.takeNews(start.news);
    Object.defineProperty(window, "external", {value: side.decode(start.external)});
    Object.defineProperty(window, "$side", {value: {takeEvents, sendChanges: fetch => post({fetch})}});

    // Controls would be smaller than the text around them. Any rule of the page holds over one in a layer.
    const defaults = new CSSStyleSheet();
    defaults.replaceSync("@layer { input, button, select, textarea { font-size: inherit; } }");
    document.adoptedStyleSheets = [defaults];

    // With a base element, href="#top" would name another document.
    window.addEventListener("click", event => {
        const link = event.target.closest && event.target.closest("a[href^='#'], area[href^='#']");
        if (!link || event.defaultPrevented) return;
        event.preventDefault();
        location.hash = link.getAttribute("href");
    });
    // The control is not asked before "about:blank" is shown.
    window.navigation.addEventListener("navigate", event => {
        if (!event.destination.sameDocument) event.preventDefault();
    });
})
