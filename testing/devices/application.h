#pragma once
// An application as a user makes it: sources, built for the simulated device, running on one.

#include "interfaces/mofa.h"
#include "system/properties.h"
#include "testing/devices/test_device.h"
#include "testing/projects/project_copy.h"

#include <gtest/gtest.h>

// The variables, lines and properties of a built project, by name.
class ProgramDatabase {
public:
    explicit ProgramDatabase(const std::string& path) { com::check(file_->Load(Bstr(path))); }

    // Its data address, as seen from a code address.
    uint32_t variable(const std::string& name, uint32_t code = 0) const {
        Ref<IMofaVariable> variable;
        com::check(file_->FindVariableByName(LONG(code), Bstr(name), variable.put()));
        if (!variable) throw std::runtime_error("no variable " + name);
        return uint32_t(com::get(*com::get(*variable, &IMofaVariable::get_Address), &IMofaAddress::get_Address));
    }
    uint32_t line(const std::string& source, LONG number) const {
        Ref<IMofaLineInfo> line;
        com::check(file_->FindLineInfoByLine(Bstr(source), number, line.put()));
        if (!line || com::get(*line, &IMofaLineInfo::get_Line) != number)
            throw std::runtime_error(text::format("no code in line %d of %s", number, source));
        return uint32_t(com::get(*line, &IMofaLineInfo::get_Address));
    }

private:
    Ref<IMofaFile> file_ = com::create<IMofaFile>(u"mofa.mofafile");
};

// A built project on a device in this process, that has done the work of its start.
class Application {
public:
    explicit Application(const ProjectCopy& project) {
        process::Result result = make(project.file());
        if (result.exitCode) throw std::runtime_error(result.output);
        database_.emplace(project.database());
        device.startWith(files::read(project.image()));
        work(200'000);
    }

    TestDevice device;
    // An application may also work all the time: then a tick interrupts it.
    void run(int ticks) {
        for (; ticks; --ticks) {
            device.tick();
            work(5'000);
        }
    }

    void press(uint8_t key) {
        device.panel.key = key;
        run(10);
        device.panel.key = Panel::noKey;
        run(10);
    }

    std::string text(const std::string& name) { return device.memory.string(database_->variable(name)); }
    template <class T> T value(const std::string& name) { return device.memory.read<T>(database_->variable(name)); }
    // The elements of an array.
    template <class T> std::vector<T> values(const std::string& name, size_t count) {
        std::vector<T> values(count);
        for (uint32_t i = 0; i < count; ++i)
            values[i] = device.memory.read<T>(database_->variable(name) + header + i * uint32_t(sizeof(T)));
        return values;
    }

    // The elements of an array of String(capacity).
    std::vector<std::string> texts(const std::string& name, size_t count, uint32_t capacity) {
        std::vector<std::string> texts;
        for (uint32_t i = 0; i < count; ++i)
            texts.push_back(device.memory.string(database_->variable(name) + header + i * (header + capacity)));
        return texts;
    }

private:
    static constexpr uint32_t header = 2; // of arrays and strings

    void work(int pieces) {
        for (bool isBusy = true; isBusy && pieces; --pieces) {
            const bool hasServed = device.pass();
            isBusy = device.machine.cycle() || hasServed;
        }
    }

    std::optional<ProgramDatabase> database_;
};
