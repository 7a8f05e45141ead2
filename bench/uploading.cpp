// How fast a full application image reaches the simulated device over the loopback network.

#include "common/device/device_object.h"
#include "testing/devices/simulated_device.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <poll.h>

namespace {

constexpr size_t fullImage = 768 * 1024;

void upload(benchmark::State& state) {
    const TemporaryFolder folder;
    const std::string path = folder / "full.kpc";
    SimulatedDevice simulator;
    auto device = com::make<CNorikDevice>(DeviceTransport{"UDP", [&] { return std::vector{simulator.adapter()}; }});
    auto connection = device.as<IKvConnection>();
    auto loader = device.as<IKvLoader>();
    com::check(connection->put_Address(Bstr("0.1.2.3.4.5")));
    com::check(connection->Connect());
    bool isLoaded = false;
    com::Subscription events(device.get(), _IKvLoaderEvents::iid, [&](DISPID event, const com::Arguments& arguments) {
        if (event != _IKvLoaderEvents::OnLoadComplete) return;
        isLoaded = true;
        if (arguments.number(0)) state.SkipWithError(bstrUtf8(arguments.text(1)).c_str());
    });
    TestImage image{.code = {pcode::RET}};
    size_t empty = image.build().size();
    image.constants.assign(fullImage - empty, 'x');
    files::replace(path, image.build());

    loop::MessageLoop& loop = loop::MessageLoop::current();
    for (auto _ : state) {
        isLoaded = false;
        com::check(loader->Load(Bstr(path), KLOAD_APPLICATION));
        while (!isLoaded) {
            pollfd waiting{loop.descriptor(), POLLIN, 0};
            poll(&waiting, 1, 1000);
            loop.dispatchWaiting();
        }
    }
    state.SetBytesProcessed(int64_t(fullImage * state.iterations()));
}
BENCHMARK(upload)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);

}
