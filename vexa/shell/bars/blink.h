#pragma once
// What is over in a blink would only flicker. A program that prints is told to go on hundreds of times a second.

#include "vexa/shell/application.h"

namespace vexa {

constexpr std::chrono::milliseconds blink(150);

// Calls `show` after each change of the state, but passes over a debug command that is answered at once, and over the
// question whether there is something to build.
inline void whenStateSettles(QObject& owner, const Listening& listening, const std::function<void()>& show) {
    auto* timer = new QTimer(&owner);
    timer->setSingleShot(true);
    timer->callOnTimeout([show] { app().attempt(show); });
    app().session.stateChanged.listen(listening, [timer, show](State) {
        timer->stop();
        const Session& session = app().session;
        if (session.state() == State::debugCommand || session.isFindingWork())
            timer->start(blink);
        else
            show();
    });
}

}
