#include "Text/Spelling/DictionaryEncoding.h"

#include "Foundation/Text/UTF8.h"

#include <iconv.h>

namespace {

constexpr char Units[] = "UTF-16LE";

void* open(char const* to, char const* from)
{
    const iconv_t converter = iconv_open(to, from);
    return converter == iconv_t(-1) ? nullptr : converter;
}

template <class Out, class In>
std::optional<Out> convert(void* converter, In text)
{
    Out out(text.size() * 4 + 4, typename Out::value_type());
    char* in = reinterpret_cast<char*>(const_cast<typename In::value_type*>(text.data()));
    char* end = reinterpret_cast<char*>(out.data());
    std::size_t inLeft = text.size() * sizeof(typename In::value_type);
    std::size_t outLeft = out.size() * sizeof(typename Out::value_type);
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    if (iconv(converter, &in, &inLeft, &end, &outLeft) == std::size_t(-1))
        return {};
    out.resize(out.size() - outLeft / sizeof(typename Out::value_type));
    return out;
}

// Some dictionaries call code pages after their maker.
std::string converterName(std::string_view name)
{
    constexpr std::string_view maker = "microsoft-";
    return std::string(name.starts_with(maker) ? name.substr(maker.size()) : name);
}

}

DictionaryEncoding::DictionaryEncoding(char const* name)
{
    const std::string known = converterName(name);
    if (known == "UTF-8" || known.empty())
        return;
    toBytes = open(known.c_str(), Units);
    fromBytes = open(Units, known.c_str());
}

DictionaryEncoding::~DictionaryEncoding()
{
    for (void* const converter : {toBytes, fromBytes})
        if (converter)
            iconv_close(converter);
}

std::optional<std::string> DictionaryEncoding::encode(std::u16string_view word) const
{
    return toBytes ? convert<std::string>(toBytes, word) : ToUTF8(word);
}

std::u16string DictionaryEncoding::decode(std::string_view word) const
{
    return fromBytes ? convert<std::u16string>(fromBytes, word).value_or(std::u16string()) : FromUTF8(word);
}
