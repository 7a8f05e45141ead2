#pragma once
// The lists of platforms, transports and library sets.

#include "common/platforms/description.h"

#include <QComboBox>

namespace vexa {

// Each entry has a name, which is what gets stored, beside the text that it shows.
class NamedComboBox : public QComboBox {
public:
    NamedComboBox();
    std::string GetSelectedName() const;      // empty without a selection
    bool SelectByName(std::string_view name); // in any case; an unknown one leaves no selection
    void add(std::string_view text, std::string_view name);
};

// Of the platforms folder in use; the first one starts selected.
class CPlatformComboBox : public NamedComboBox {
public:
    CPlatformComboBox();
    const CPlatformDesc* selected() const;

private:
    const std::vector<CPlatformDesc> platforms_;
};

class CPlatformTransportComboBox : public NamedComboBox {
public:
    void Fill(const CPlatformDesc* platform, bool keepSelection);
    const CPlatformTransport* selected() const;

    bool takesAddress(const std::string& address) const; // or tells the user that the device object refuses it
    bool canBrowse() const { return selected() && !selected()->browseDialog.empty(); }
    // Lets the user choose a target in the transport's own dialog, and gives its address.
    std::optional<std::string> browse(const std::string& presentAddress) const;

private:
    std::vector<CPlatformTransport> transports_;
};

// The newest starts selected.
class CSrcLibVersionComboBox : public NamedComboBox {
public:
    CSrcLibVersionComboBox();
};

}
