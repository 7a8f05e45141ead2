// How soon the device explorer lists what is there, what it costs while nothing happens, and what it adds to an upload.

#include "common/pcode/instructions.h"
#include "interfaces/devra.h"
#include "interfaces/norik.h"
#include "system/events.h"
#include "system/message_loop.h"
#include "system/settings.h"
#include "testing/devices/scripted_devices.h"
#include "testing/devices/simulator_process.h"
#include "testing/devices/test_image.h"
#include "testing/files/temporary_folder.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>
#include <benchmark/benchmark.h>

namespace {

using Clock = std::chrono::steady_clock;
double secondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// A program with windows, alone in its network.
struct Program {
    Program() {
        if (!hasOwnNetwork()) throw std::runtime_error("This needs the right to make networks.");
        settings::useFolder(folder / "");
        settings::Key("Kavor/Dv170BrowseDlg").set("refresh_delay", 0);
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
        static int count = 0;
        [[maybe_unused]] static auto* application = new QApplication(count, nullptr); // too late to end at exit
    }
    const TemporaryFolder folder;
};

void waitUntil(const std::function<bool()>& condition) {
    while (!condition())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

class Explorer {
public:
    void show(const std::function<void()>& user) {
        QTimer::singleShot(0, [&] {
            window_ = QApplication::activeModalWidget();
            user();
            window_->close();
        });
        LONG result;
        com::check(dialog_->DoModal(&result));
    }

    QTreeWidget& list() const { return *window_->findChild<QTreeWidget*>(); }
    void awaitRefresh() const {
        for (QLabel* label : window_->findChildren<QLabel*>())
            if (label->accessibleName() == "Status") waitUntil([&] { return label->text() == "Refresh complete."; });
    }
    // The time from the choice of the file until the window is free again.
    double uploadApplication(const std::string& path) const {
        list().selectAll();
        for (QPushButton* button : window_->findChildren<QPushButton*>())
            if (button->text() == "&Upload...") button->click();
        auto* menu = static_cast<QMenu*>(QApplication::activePopupWidget());
        menu->actions().at(1)->trigger();
        menu->close();
        std::optional<Clock::time_point> start;
        QTimer::singleShot(50, [&] {
            auto* question = static_cast<QDialog*>(QApplication::activeModalWidget());
            question->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
            start = Clock::now();
            question->accept();
        });
        waitUntil([&] { return start && list().isEnabled(); });
        return secondsSince(*start);
    }

private:
    Ref<IKvDialog> dialog_ = com::create<IKvDialog>(u"devra.browsedlg");
    QWidget* window_ = nullptr;
};

// The first repetition also loads the fonts, the icons and the device objects.
void firstRow(benchmark::State& state) {
    const Program program;
    const SimulatorProcess simulator;
    for (auto _ : state) {
        Explorer explorer;
        const auto start = Clock::now();
        explorer.show([&] {
            waitUntil([&] { return explorer.list().topLevelItemCount(); });
            state.SetIterationTime(secondsSince(start));
        });
    }
}
BENCHMARK(firstRow)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

void manyDevicesThenIdle(benchmark::State& state) {
    const Program program;
    std::vector<ScriptedDevice> crowd;
    for (int number = 0; number < 500; ++number)
        crowd.push_back({.mac = {2, 0, 0, 0, uint8_t(number >> 8), uint8_t(number)}});
    const ScriptedDevices devices(protocol::devicePort, crowd);
    auto processorTime = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    auto pass = [](int milliseconds) {
        QEventLoop loop;
        QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
        loop.exec();
    };
    for (auto _ : state) {
        Explorer explorer;
        const auto start = Clock::now();
        explorer.show([&] {
            explorer.awaitRefresh();
            state.SetIterationTime(secondsSince(start));
            state.counters["rows"] = explorer.list().topLevelItemCount();
            pass(200);
            const size_t datagrams = devices.datagrams();
            const double time = processorTime();
            pass(2000);
            state.counters["idle_cpu_ms"] = processorTime() - time;
            state.counters["idle_datagrams"] = double(devices.datagrams() - datagrams);
        });
    }
}
BENCHMARK(manyDevicesThenIdle)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

double uploadWithTheObjectAlone(const std::string& address, const std::string& path) {
    const auto start = Clock::now();
    auto connection = com::create<IKvConnection>(u"norik.udpdevice");
    auto awaiting = [&](const GUID& events, DISPID end) {
        return com::Subscription(connection.get(), events, [end](DISPID event, const com::Arguments&) {
            if (event == end) loop::MessageLoop::current().quit();
        });
    };
    auto connected = awaiting(_IKvConnectionEvents::iid, _IKvConnectionEvents::OnConnectComplete);
    auto loaded = awaiting(_IKvLoaderEvents::iid, _IKvLoaderEvents::OnLoadComplete);
    com::check(connection->put_Address(Bstr(address)));
    com::check(connection->Connect());
    loop::MessageLoop::current().run();
    com::check(connection.as<IKvLoader>()->Load(Bstr(path), 7));
    loop::MessageLoop::current().run();
    return secondsSince(start);
}

// By turns, so that both meet the same load on the computer.
void fullUpload(benchmark::State& state) {
    const Program program;
    SimulatorProcess simulator;
    const std::string address = protocol::macText(protocol::parseReply(simulator.address.substr(1))->address);
    TestImage image{.code = {pcode::RET}};
    image.constants.assign(768 * 1024 - image.build().size(), 'x');
    auto newBuild = [&] {
        ++image.buildId.back();
        files::replace(program.folder / "full.kpc", image.build());
        simulator.waitForDevice();
        return program.folder / "full.kpc";
    };
    double alone = 0, explored = 0;
    for (auto _ : state) {
        alone += uploadWithTheObjectAlone(address, newBuild());
        const std::string path = newBuild();
        Explorer explorer;
        explorer.show([&] {
            explorer.awaitRefresh();
            double time = explorer.uploadApplication(path);
            state.SetIterationTime(time);
            explored += time;
        });
    }
    state.counters["times_the_object_alone"] = explored / alone;
}
BENCHMARK(fullUpload)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);

}
