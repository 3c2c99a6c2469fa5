// What PostScript programs work with, and the memory in which it lives.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class PSDictionary;
class PostScriptInterpreter;

using PSOperator = void (*)(PostScriptInterpreter&);

// Interned: within one program a name has one address.
struct PSName
{
    std::string_view text;
    PSOperator operation = nullptr; // of the language's own names, which nobody can define anew
};

enum class PSKind : std::uint8_t
{
    Number,
    Boolean,
    Array,
    Procedure,
    String,
    ExecutableName,
    LiteralName,
    Mark,
    ProcedureMark,
    Dictionary,
    Encoding,
    Saved // what `save` leaves for `restore`
};

struct PSObject
{
    PSKind kind = PSKind::Number;
    std::uint32_t length = 0; // of arrays, procedures and strings
    union {
        double number = 0;
        bool boolean;
        PSObject* elements;
        char* bytes;
        PSName const* name;
        PSDictionary* dictionary;
        char const* encoding;
    };

    PSObject() = default;
    PSObject(double value) : number(value) {}
    explicit PSObject(PSKind mark) : kind(mark) {}
    explicit PSObject(PSDictionary* value) : kind(PSKind::Dictionary), dictionary(value) {}
    PSObject(PSKind kind, PSName const* value) : kind(kind), name(value) {}
    PSObject(PSKind kind, std::span<PSObject> values)
        : kind(kind), length(std::uint32_t(values.size())), elements(values.data())
    {}

    static PSObject ofBoolean(bool value)
    {
        PSObject object(PSKind::Boolean);
        object.boolean = value;
        return object;
    }
    static PSObject ofString(std::span<char> text)
    {
        PSObject object(PSKind::String);
        object.length = std::uint32_t(text.size());
        object.bytes = text.data();
        return object;
    }
    static PSObject ofEncoding(char const* encoding)
    {
        PSObject object(PSKind::Encoding);
        object.encoding = encoding;
        return object;
    }

    bool isNumber() const { return kind == PSKind::Number; }
    bool isName() const { return kind == PSKind::ExecutableName || kind == PSKind::LiteralName; }
    bool hasText() const { return kind == PSKind::String || isName(); }
    // Of a string or a name.
    std::string_view text() const
    {
        return kind == PSKind::String ? std::string_view(bytes, length) : name->text;
    }
    // Of an array or a procedure.
    std::span<PSObject> values() const { return {elements, length}; }
};

// Their numbers are those of the messages that tell about them.
enum class PSError
{
    NoCurrentPoint = 807,
    DictionaryStackFull,
    DictionaryStackEmpty,
    NoLines,
    WrongKind,
    TooFewOperands,
    OutOfRange,
    NoElements,
    Undefined,
    NoFontName,
    NoMark,
    Singular
};

// Ends a program. The name is mostly that of the operator.
struct PostScriptException
{
    PSError error;
    std::string name;
};

[[noreturn]] inline void pserror(std::string_view name, PSError error)
{
    throw PostScriptException{error, std::string(name)};
}

// All that a program makes stays until its end, and there is a limit to that.
class PSMemory
{
public:
    static constexpr std::size_t Most = std::size_t(256) << 20;

    explicit PSMemory(std::size_t size) : left(size) {}

    // Counts memory that others hold for the program.
    void count(std::size_t bytes)
    {
        if (bytes > left)
            pserror("memory", PSError::OutOfRange);
        left -= bytes;
    }

    template <class T>
    std::span<T> take(std::size_t count_)
    {
        count(count_ * sizeof(T) + alignof(T));
        T* const first = static_cast<T*>(blocks.allocate(count_ * sizeof(T), alignof(T)));
        std::uninitialized_value_construct_n(first, count_);
        return {first, count_};
    }
    std::string_view copy(std::string_view text)
    {
        const std::span<char> room = take<char>(text.size());
        std::copy(text.begin(), text.end(), room.begin());
        return {room.data(), room.size()};
    }

    template <class T>
    void add(std::vector<T>& list, T const& value)
    {
        if (list.size() == list.capacity())
            makeRoom(list, 1);
        list.push_back(value);
    }
    template <class T>
    void makeRoom(std::vector<T>& list, std::size_t more)
    {
        if (list.size() + more <= list.capacity())
            return;
        const std::size_t capacity = std::max({list.size() + more, 2 * list.capacity(), std::size_t(16)});
        count((capacity - list.capacity()) * sizeof(T));
        list.reserve(capacity);
    }

private:
    std::size_t left;
    std::pmr::monotonic_buffer_resource blocks;
};
