#pragma once
// Runs the make utility, and hands its lines and its end to the thread that started it.

#include "system/message_loop.h"
#include "system/process.h"

#include <thread>

namespace vexa {

class BuildRunner {
public:
    struct Listener {
        std::function<void(std::string_view line)> line; // with its line feed
        std::function<void(int status)> end;             // the exit code, or an error's code; 1223 after `stop`
    };

    ~BuildRunner();

    // What an earlier build still has to say is dropped.
    void start(const std::vector<std::string>& command, Listener listener);
    void stop();
    bool isStopping() const { return isStopping_; }

private:
    void drop();
    void relay();
    void deliver(std::string lines);

    loop::MessageLoop& loop_ = loop::MessageLoop::current();
    Listener listener_;
    std::unique_ptr<process::Child> child_;
    std::thread reader_;
    bool isStopping_ = false;
};

}
