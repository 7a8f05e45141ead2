// launch [--network] IMAGE: runs an application on the simulated device, which is started if need be.

#include "launch/session.h"
#include "launch/simulator.h"

#include "interfaces/mofa.h"
#include "system/properties.h"

#include <cstdio>
#include <cstring>

namespace {

bool isForDebugger(const std::string& image) {
    auto file = com::create<IMofaFileInfo>(u"mofa.mofafileinfo");
    com::check(file->Load(Bstr(image)));
    return com::get(*file, &IMofaFileInfo::get_Flags) & MOFA_FLAG_DEBUG;
}

// "A<SIMULATOR-3.60.94>/build/lamps" is what "X" brings.
void run(const std::string& image, bool withNetwork) {
    if (withNetwork) connectSimulator();
    Session session(startSimulator());
    session.load(image);
    if (isForDebugger(image)) session.command("PR"); // it would wait for one
    std::printf("The device answers: %s\n", session.command("X").substr(1).c_str());
}

}

int main(int count, char** arguments) {
    bool withNetwork = count == 3 && !std::strcmp(arguments[1], "--network");
    if (count != 2 && !withNetwork) {
        std::puts("Usage: launch [--network] <image.kpc>");
        return 2;
    }
    try {
        run(arguments[count - 1], withNetwork);
    } catch (const std::exception& error) {
        std::printf("%s\n", error.what());
        return 1;
    }
}
