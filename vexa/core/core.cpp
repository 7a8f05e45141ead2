#include "vexa/core/core.h"

#include <stdexcept>

namespace vexa {

Core::Core(const StartOptions& options, User& user) : user(user), preferences(options) {}

Core::~Core() = default;

void Core::createServices() {
    browser.create();
    if (FAILED(com::getClassObject(CLSID_KvWatch, watches))) throw std::runtime_error("Unable to create Watch factory");
    languages.CreateServices();
    if (FAILED(com::createInstance(CLSID_KvDasm, nullptr, IKvDasm::iid, reinterpret_cast<void**>(disassembler.put()))))
        throw std::runtime_error("Unable to create Disassembler object");
}

bool Core::attempt(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const std::exception& error) {
        user.tell(error.what(), User::Sign::error);
        return false;
    }
}

}
