// What waits in a DoEvents keeps its variables, whatever runs meanwhile.
// A longer run, with other applications: KAVOR_SEEDS=5000-9000 build/tests/tests_waits_test --gtest_filter='*AnyTime'

#include "simulator/network/network.h"
#include "testing/devices/application.h"
#include "tests/waits/random_application.h"

#include <gmock/gmock.h>

namespace {

class Project : public ProjectCopy {
public:
    explicit Project(const std::map<std::string, std::string>& sources)
        : ProjectCopy("platforms/simulator/templates/Empty application/src") {
        std::string description = files::readText(file());
        description.erase(description.find("[file1]"));
        int number = 0;
        for (const auto& [name, text] : sources) {
            files::replace(*this / name, text);
            const bool isInC = text.find("#includeb") != text.npos;
            const char* type = name.ends_with(".html") ? (isInC ? "htmlc" : "html") : isInC ? "c" : "basic";
            if (!name.ends_with(".kbh"))
                description += text::format("[file%d]\npath=%s\ntype=%s\n", ++number, name, type);
        }
        files::replace(file(), description);
    }
};

// The device, its users and its visitors, who do anything at any time.
class Visit {
public:
    Visit(const RandomApplication& application, uint32_t seed) : answers_(application.answers), random_(seed) {
        const Project project(application.files);
        const process::Result result = make(project.file());
        if (result.exitCode) throw std::runtime_error(result.output);
        database_.emplace(project.database());
        device_.startWith(files::read(project.image()));
    }

    void happen() {
        switch (upTo(12)) {
        case 0: device_.PostEvent(eventButtonPressed, {0}); break;
        case 1: device_.PostEvent(eventKeypad, {1, uint8_t(upTo(200))}); break;
        case 2:
        case 3: device_.tick(); break;
        case 4: ask(upTo(3)); break;
        case 5:
            if (!upTo(3)) leave(upTo(3));
            break;
        case 6:
        case 7: read(upTo(3)); break;
        default: work(upTo(40));
        }
    }
    // All that has begun comes to its end.
    bool ends() {
        for (int patience = 3000; patience--;) {
            device_.tick();
            for (int browser = 0; browser < int(browsers_.size()); ++browser)
                read(browser);
            work(300);
            if (value<uint32_t>("entered") == value<uint32_t>("left_again") &&
                std::ranges::none_of(browsers_, &Browser::waits))
                return true;
        }
        return false;
    }

    template <class T> T value(const std::string& name) { return device_.memory.read<T>(database_->variable(name)); }
    std::string wrongAnswer;
    int visits = 0;

private:
    struct Browser {
        bool waits = false;
        size_t page = 0;
        std::string received{};
    };

    int upTo(int last) { return std::uniform_int_distribution(0, last)(random_); }
    void work(int pieces) {
        while (pieces--)
            if (!device_.pass() && !device_.machine.cycle()) return;
    }

    void ask(int number) {
        Socket& socket = device_.part<Network>().table.sockets[size_t(number)];
        auto& buffers = device_.part<BufferMemory>();
        Browser& browser = browsers_[size_t(number)];
        if (browser.waits || !buffers.BufferCapacity(buffers.of(uint8_t(number), SocketBuffer::transmit))) return;
        socket.state = SocketState::established;
        socket.httpMode = socket.dataArmed = 1;
        socket.finWasSent = false;
        socket.http = {};
        for (auto buffer : {SocketBuffer::receive, SocketBuffer::transmit})
            buffers.BufferClear(buffers.of(uint8_t(number), buffer));
        browser = {true, size_t(upTo(int(answers_.size()) - 1))};
        buffers.append(buffers.of(uint8_t(number), SocketBuffer::receive),
                       text::format("GET /%d.html HTTP/1.0\r\n\r\n", browser.page));
        ++visits;
    }
    void leave(int number) {
        if (!std::exchange(browsers_[size_t(number)].waits, false)) return;
        auto& table = device_.part<Network>().table;
        table.close(table.sockets[size_t(number)], codeResetByPeer);
        while (device_.pass()) { // as it does before anybody else has the connection
        }
    }
    void read(int number) {
        Browser& browser = browsers_[size_t(number)];
        if (!browser.waits) return;
        auto& buffers = device_.part<BufferMemory>();
        browser.received += buffers.take(buffers.of(uint8_t(number), SocketBuffer::transmit), 1 + size_t(upTo(700)));
        const Socket& socket = device_.part<Network>().table.sockets[size_t(number)];
        if (socket.isEstablished() || buffers.BufferLength(buffers.of(uint8_t(number), SocketBuffer::transmit))) return;
        browser.waits = false;
        if (!browser.received.ends_with("\r\n\r\n" + answers_[browser.page]) && wrongAnswer.empty())
            wrongAnswer = text::format("page %d is served as:\n%s", browser.page, browser.received);
    }

    const std::vector<std::string> answers_;
    std::mt19937 random_;
    TestDevice device_;
    std::optional<ProgramDatabase> database_;
    std::array<Browser, 4> browsers_;
};

// What went wrong, if anything did.
std::string run(const RandomApplication& application, uint32_t seed) {
    Visit visit(application, seed);
    for (int i = 0; i < 3000; ++i)
        visit.happen();
    const bool ends = visit.ends();
    std::string report = visit.wrongAnswer;
    if (!ends) report += "it waits for ever\n";
    if (const int mistakes = visit.value<uint16_t>("mistakes"))
        report += text::format("%d mistakes, the first in %d\n", mistakes, visit.value<int16_t>("firstWrong"));
    if (visit.value<uint16_t>("first") != application.first) report += "the initialisation is wrong\n";
    return report;
}

TEST(Waits, KeepTheirVariablesAtAnyTime) {
    uint32_t first = 1, last = 12;
    if (const char* seeds = getenv("KAVOR_SEEDS")) {
        ASSERT_EQ(sscanf(seeds, "%u-%u", &first, &last), 2);
    }
    for (uint32_t seed = first; seed <= last; ++seed) {
        const RandomApplication application(seed);
        std::string report;
        try {
            report = run(application, seed);
        } catch (const std::exception& error) {
            report = error.what();
        }
        if (report.empty()) continue;
        std::string sources;
        for (const auto& [name, text] : application.files)
            sources += "---- " + name + "\n" + text + "\n";
        ADD_FAILURE() << "seed " << seed << ": " << report << (getenv("KAVOR_SEEDS") ? "" : sources);
    }
}

}
