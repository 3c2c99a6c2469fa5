// Dictionaries have encodings of their own.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class DictionaryEncoding
{
public:
    explicit DictionaryEncoding(char const* name);
    ~DictionaryEncoding();
    DictionaryEncoding(DictionaryEncoding const&) = delete;
    DictionaryEncoding& operator=(DictionaryEncoding const&) = delete;

    // Nothing for a word with a character that the encoding lacks.
    std::optional<std::string> encode(std::u16string_view word) const;
    std::u16string decode(std::string_view word) const;
    bool isUTF8() const { return !toBytes; }

private:
    void* toBytes = nullptr; // iconv's
    void* fromBytes = nullptr;
};
