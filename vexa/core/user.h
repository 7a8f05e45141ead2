#pragma once
// What code without windows has to tell and to ask.

#include <optional>
#include <string>
#include <string_view>

namespace vexa {

class User {
public:
    enum class Sign { warning, information, error };
    enum class Buttons { okCancel, yesNo }; // "Yes" may lose something for ever: Enter says No
    struct Password {
        std::string text;
        bool shallSave;
    };

    virtual ~User() = default;
    virtual void tell(std::string_view message, Sign sign = Sign::warning) = 0;
    virtual bool ask(std::string_view question, Buttons buttons = Buttons::okCancel) = 0;
    virtual std::optional<bool> askOrCancel(std::string_view question) = 0; // Yes, No or Cancel
    // The same under a caption other than the program's name.
    virtual void tellUnder(std::string_view /*caption*/, std::string_view warning) { tell(warning); }
    virtual bool askUnder(std::string_view /*caption*/, std::string_view question, bool /*isWarning*/) {
        return ask(question);
    }

    // For what a stranger's project may ask for: whoever just presses Enter, or types on, has said no. The subject is
    // in the stranger's words.
    virtual bool askForTrust(std::string_view question, std::string_view subject) {
        return ask(std::string(question) + "\n" + std::string(subject), Buttons::yesNo);
    }

    virtual std::optional<Password> askPassword(std::string_view lastOne) = 0;
};

}
