#pragma once
// The passwords that the user has chosen to save, each under its device's address. All programs see each other's at
// once. Nothing here throws: what can't be read is empty, and what can't be written gives false.

#include "system/settings.h"

class CPasswordCache {
public:
    static constexpr std::string_view devices = "Devices"; // the store of the explorer and the IDE

    bool Open(std::string_view store);
    std::string Read(std::string_view name) const;
    bool Write(std::string_view name, std::string_view password); // an empty one removes it: false when there is none
    void Rename(std::string_view newName, std::string_view oldName);
    void Clear();
    bool IsEmpty() const;

private:
    void store(std::string_view name, std::string_view password);

    std::optional<settings::Key> key_;
};
