// What other programs of the user may ask of this one, over the session's bus. The program is one object
// there; below it stand others, known by their numbers.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <variant>
#include <vector>

struct BusObject
{
    int number = 0; // 0 is the program itself

    friend bool operator==(BusObject const&, BusObject const&) = default;
};

enum class BusError
{
    NoSuchObject,
    NoSuchProperty,
    ReadOnly,
    BadValue,
    Cancelled,
    Busy
};

// What went wrong, as the user would read it.
struct BusFailure
{
    std::string message;

    friend bool operator==(BusFailure const&, BusFailure const&) = default;
};

// Nothing also stands for an argument that the program has no use for.
using BusValue =
    std::variant<std::monostate, BusError, bool, int, std::int64_t, double, std::string, BusObject,
                 std::vector<int>, std::vector<std::string>, std::vector<BusObject>, BusFailure>;

struct BusMethod
{
    char const* interface;
    char const* name;
    char const* arguments; // the bus's types with names: "o object, s property"
    char const* answer;    // its type; empty for none
    BusValue (*run)(std::span<const BusValue> arguments);
};

// Of a local file its path; any other address as it is.
std::string PathFromAddress(std::string const& address);

bool IsSessionBusThere();
// Without a bus nothing happens. A second program beside the first has its process number in its name.
void StartSessionBus(std::span<const BusMethod> methods);
// An idle task: calls wait while the program works, and are refused while a dialog is open. Only what the
// desktop asks for itself comes after that.
void ServeSessionBus();
