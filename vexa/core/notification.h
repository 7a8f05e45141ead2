#pragma once
// How a room learns what has happened in one that doesn't know it.
//   core.events.projectOpened.listen(listening_, [this] { Rebuild(); });

#include <functional>
#include <memory>
#include <vector>

namespace vexa {

// A member of whoever listens: with it the listening ends.
class Listening {
public:
    Listening() = default;
    Listening(const Listening&) = delete;
    Listening& operator=(const Listening&) = delete;
    void end() { token_ = std::make_shared<char>(); }
    std::weak_ptr<void> token() const { return token_; }

private:
    std::shared_ptr<char> token_ = std::make_shared<char>();
};

// Listeners are called in the order in which they came. They may come and go meanwhile.
template <class... Arguments> class Notification {
public:
    void listen(const Listening& listening, std::function<void(Arguments...)> call) {
        std::erase_if(listeners_, [](const Listener& listener) { return listener.token.expired(); });
        listeners_.push_back({listening.token(), std::move(call)});
    }
    void operator()(Arguments... arguments) const {
        for (const Listener& listener : std::vector(listeners_))
            if (!listener.token.expired()) listener.call(arguments...);
    }

private:
    struct Listener {
        std::weak_ptr<void> token;
        std::function<void(Arguments...)> call;
    };
    std::vector<Listener> listeners_;
};

}
