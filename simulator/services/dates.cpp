// Dates as days since 1 January 2000, a Saturday, and times as minutes since midnight. Every fourth year is a leap
// year.

#include "simulator/device/device.h"
#include "simulator/device/services.h"

#include <array>

namespace {

constexpr uint16_t invalid = 65535;
constexpr uint16_t minutesOfDay = 24 * 60;

bool isLeapYear(unsigned year) { return year % 4 == 0; }
unsigned yearLength(unsigned year) { return isLeapYear(year) ? 366 : 365; }
unsigned monthLength(unsigned year, unsigned month) {
    constexpr std::array lengths{31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return unsigned(lengths[month - 1]) + (month == 2 && isLeapYear(year));
}

struct Date {
    uint8_t year = 0, month = 1, day = 1; // since 2000, from 1, from 1
};

Date dateOf(unsigned day) {
    Date date;
    while (day >= yearLength(date.year))
        day -= yearLength(date.year++);
    while (day >= monthLength(date.year, date.month))
        day -= monthLength(date.year, date.month++);
    date.day = uint8_t(day + 1);
    return date;
}

uint16_t DayOfDate(Date date) {
    bool isMonth = date.year < 100 && date.month >= 1 && date.month <= 12;
    if (!isMonth || date.day < 1 || date.day > monthLength(date.year, date.month)) return invalid;
    unsigned day = date.day - 1u;
    while (date.month > 1)
        day += monthLength(date.year, --date.month);
    while (date.year)
        day += yearLength(--date.year);
    return uint16_t(day);
}

template <class Part> void addPart(SyscallTable& syscalls, uint32_t number, Part part) {
    syscalls.add(number, [part](Syscall& call) { call.SetResultByte(2, uint8_t(part(call.ArgWord(0)))); });
}

}

void registerDateServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    addPart(syscalls, 25, [](uint16_t day) { return (day + 5) % 7 + 1; }); // 1 is Monday
    addPart(syscalls, 26, [](uint16_t day) { return dateOf(day).year; });
    addPart(syscalls, 27, [](uint16_t day) { return dateOf(day).month; });
    addPart(syscalls, 28, [](uint16_t day) { return dateOf(day).day; });
    syscalls.add(29, [](Syscall& call) {
        call.SetResultWord(3, DayOfDate({call.ArgByte(0), call.ArgByte(1), call.ArgByte(2)}));
    });

    addPart(syscalls, 30, [](uint16_t minute) { return minute < minutesOfDay ? minute / 60 : 255; });
    addPart(syscalls, 31, [](uint16_t minute) { return minute < minutesOfDay ? minute % 60 : 255; });
    syscalls.add(32, [](Syscall& call) {
        uint8_t hours = call.ArgByte(0), minutes = call.ArgByte(1);
        call.SetResultWord(2, hours < 24 && minutes < 60 ? uint16_t(hours * 60 + minutes) : invalid);
    });
}
