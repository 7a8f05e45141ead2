#include "simulator/services/number_list.h"

#include <algorithm>
#include <charconv>
#include <string>

std::vector<uint8_t> parseNumberList(std::string_view text, size_t most, uint8_t maximum) {
    std::vector<uint8_t> numbers;
    while (numbers.size() < most) {
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
        if (!digits) break;
        unsigned number = maximum; // what is too large for from_chars()
        std::from_chars(text.data(), text.data() + digits, number);
        numbers.push_back(uint8_t(std::min<unsigned>(number, maximum)));
        if (digits == text.size() || text[digits] != ',') break;
        text.remove_prefix(digits + 1);
    }
    return numbers;
}

void setResultNumberList(Syscall& call, std::span<const uint8_t> numbers) {
    size_t room = call.ArgStringCapacity(0);
    if (!room) return;
    std::string text;
    for (uint8_t number : numbers)
        text += (text.empty() ? "" : ",") + std::to_string(number);
    if (text.size() > room) text.resize(text[room - 1] == ',' ? room - 1 : room);
    call.SetResultString(0, text);
}
