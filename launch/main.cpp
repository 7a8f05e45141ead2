// launch [--network] IMAGE: runs an application on the simulated device, which is started if need be.
// launch --copy PROJECT: prints where the user's own copy of a sample lies, which is made if need be.

#include "launch/own_copy.h"
#include "launch/session.h"
#include "launch/simulator.h"

#include "common/container/file.h"
#include "common/protocol/simulator.h"
#include "system/bytes.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/rights.h"

#include <cstdio>
#include <cstring>
#include <stdexcept>
#include <unistd.h>

namespace {

// Throws when the file is no image.
bool isForDebugger(const std::string& image) {
    std::vector<uint8_t> bytes = files::read(image);
    const DWORD size = ByteReader(bytes).read<MOFA_HEADER>().m_dwFileSize;
    if (size < bytes.size()) bytes.resize(size); // a script may have put its signature behind the end
    container::File file;
    bool isWhole = file.load(bytes).defect == container::Defect::none;
    if (!isWhole || file.loadedKind != container::Kind::image)
        throw std::runtime_error(image + " is no application image. Name the .kpc file that forj has built.");
    return file.flags & MOFA_FLAG_DEBUG;
}

void runAsRoot(const std::string& image) {
    try {
        rights::becomeRoot({"--network", image}, "The device's network needs root's password.");
    } catch (const errors::SystemError&) {
        throw std::runtime_error("Only root can make the device's network, and this computer has no sudo.");
    }
}

// The IDE is of use without a device, too, and doesn't wait long for one.
network::MacAddress targetOfCopies() {
    try {
        return startSimulator(std::chrono::seconds(2));
    } catch (const std::exception&) {
        return simulator::deviceAddress();
    }
}

// "A<SIMULATOR-3.60.94>/build/lamps" is what "X" brings.
void run(const std::string& image, bool withNetwork) {
    bool wantsDebugger = isForDebugger(image);
    if (withNetwork && !isOnCable()) {
        if (geteuid() != 0) runAsRoot(image);
        prepareCable();
    }
    Session session(startSimulator());
    session.load(image);
    if (wantsDebugger) session.command("PR"); // it would wait for one
    const std::string answer = session.command("X").substr(1);
    if (answer.find(container::buildIdOf(image, container::Kind::image).value_or("")) == answer.npos)
        throw std::runtime_error("Another program has put its application on the device: " + answer);
    std::printf("The device answers: %s\n", answer.c_str());
    if (wantsDebugger)
        std::puts("This is a debug image: it stands still after a restart, at sys.debugprint, and at any fault.\n"
                  "With debug=off in the project file it runs on.");
}

}

int main(int count, char** arguments) {
    bool withNetwork = count == 3 && !std::strcmp(arguments[1], "--network");
    bool copies = count == 3 && !std::strcmp(arguments[1], "--copy");
    const bool hasImage = withNetwork || (count == 2 && arguments[1][0] != '-');
    if (!hasImage && !copies) {
        std::puts("Usage: launch [--network] <image.kpc>\n       launch --copy <sample.kpr>");
        return 2;
    }
    try {
        if (copies)
            std::puts(ownCopyOf(arguments[2], targetOfCopies()).c_str());
        else
            run(arguments[count - 1], withNetwork);
    } catch (const std::exception& error) {
        std::printf("%s\n", error.what());
        return 1;
    }
}
