#include "Drawing/Fonts/CharacterEncodings.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/EncodingTables.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/CharacterPages.h"

#include <algorithm>
#include <array>
#include <iconv.h>
#include <map>

namespace {

struct EncodingName
{
    std::string_view name;
    const char* converter; // as the C library calls it
    CharacterSetKind kind = CharacterSetKind::SingleByte;
};

constexpr EncodingName Encodings[] = {
    {"ASCII", "ASCII"},
    {"ISOLatin1", "ISO-8859-1"},
    {"WindowsANSI", "CP1252"},
    {"WindowsEastEurope", "CP1250"},
    {"WindowsCyrillic", "CP1251"},
    {"WindowsGreek", "CP1253"},
    {"WindowsTurkish", "CP1254"},
    {"WindowsBaltic", "CP1257"},
    {"WindowsThai", "CP874"},
    {"WindowsHebrew", "CP1255"},
    {"WindowsArabic", "CP1256"},
    {"WindowsVietnamese", "CP1258"},
    {"PC", "CP437"},
    {"PCLatin1", "CP850"},
    {"MacintoshRoman", "MACINTOSH"},
    {"MacintoshCyrillic", "MAC-CYRILLIC"},
    {"MacintoshCentralEurope", "MAC-CENTRALEUROPE"},
    {"KOI8-R", "KOI8-R"},
    {"ShiftJIS", "CP932", CharacterSetKind::ShiftJIS},
    {"EUC", "EUC-JP", CharacterSetKind::MacintoshKorean},
    {"MacintoshKorean", "EUC-KR", CharacterSetKind::MacintoshKorean},
    {"MacintoshChineseSimplified", "EUC-CN", CharacterSetKind::MacintoshChineseSimplified},
    {"MacintoshChineseTraditional", "BIG5", CharacterSetKind::MacintoshChineseTraditional},
    {"WindowsKorean", "UHC", CharacterSetKind::WindowsKorean},
    {"WindowsChineseSimplified", "GBK", CharacterSetKind::WindowsChineseSimplified},
    {"WindowsChineseTraditional", "BIG5", CharacterSetKind::WindowsChineseTraditional},
};

constexpr std::string_view ISOFamily = "ISO8859-";

// Turns single characters of an encoding into Unicode, to make its table.
class Converter
{
public:
    explicit Converter(const char* name) : converter_(iconv_open("UTF-16LE", name)) {}
    ~Converter()
    {
        if (isOpen())
            iconv_close(converter_);
    }
    Converter(Converter const&) = delete;
    Converter& operator=(Converter const&) = delete;

    bool isOpen() const { return converter_ != iconv_t(-1); }

    // 0 for bytes that are no single character.
    Unicode convert(std::string bytes) const
    {
        iconv(converter_, nullptr, nullptr, nullptr, nullptr);
        Unicode characters[4]{};
        char* in = bytes.data();
        char* out = reinterpret_cast<char*>(characters);
        std::size_t inLeft = bytes.size(), outLeft = sizeof characters;
        const bool isGood = iconv(converter_, &in, &inLeft, &out, &outLeft) != std::size_t(-1) &&
                            iconv(converter_, nullptr, nullptr, &out, &outLeft) != std::size_t(-1);
        return isGood && inLeft == 0 && outLeft == sizeof characters - sizeof(Unicode) ? characters[0] : 0;
    }

private:
    iconv_t converter_;
};

// Bytes, or pairs that begin with a lead byte.
class TableEncoding final : public FontEncoding
{
public:
    // The codes below the first one are ASCII.
    TableEncoding(int firstCode, std::u16string_view characters) : kind_(CharacterSetKind::SingleByte)
    {
        codes_.clear(-1);
        for (int code = 0; code < firstCode; ++code)
            add(code, Unicode(code));
        for (std::size_t i = 0; i < characters.size(); ++i)
            if (characters[i] != kReplacementCharacter)
                add(firstCode + int(i), characters[i]);
    }

    TableEncoding(const char* converterName, CharacterSetKind kind) : kind_(kind)
    {
        codes_.clear(-1);
        const Converter converter(converterName);
        if (!converter.isOpen())
            return;
        for (int byte = 0; byte < 256; ++byte) {
            const char lead = char(byte);
            if (const Unicode character = converter.convert({lead}); character || byte == 0)
                add(byte, character);
            else if (kind != CharacterSetKind::SingleByte)
                addPairs(converter, lead);
        }
    }

    CharacterSetKind kind() const override { return kind_; }
    int codeOf(Unicode character) const override { return codes_[character]; }
    bool keepsASCII() const override { return single_['A'] == 'A'; }

    int decode(std::string_view bytes, char32_t& code) const override
    {
        const auto lead = std::uint8_t(bytes[0]);
        const auto& pairs = pairs_[lead];
        if (!pairs || bytes.size() < 2) {
            code = single_[lead];
            return 1;
        }
        code = (*pairs)[std::uint8_t(bytes[1])];
        if (code != 0)
            return 2;
        // The second byte is a character of its own.
        code = kReplacementCharacter;
        return 1;
    }

private:
    using Row = std::array<Unicode, 256>;

    void addPairs(Converter const& converter, char lead)
    {
        auto row = std::make_unique<Row>();
        for (int trail = 0x40; trail < 256; ++trail)
            if (const Unicode character = converter.convert({lead, char(trail)})) {
                (*row)[std::size_t(trail)] = character;
                codes_.set(character, std::uint8_t(lead) << 8 | trail);
            }
        pairs_[std::uint8_t(lead)] = std::move(row);
    }

    void add(int code, Unicode character)
    {
        single_[std::size_t(code)] = character;
        codes_.set(character, code);
    }

    const CharacterSetKind kind_;
    Row single_{};
    std::array<std::unique_ptr<Row>, 256> pairs_;
    CharacterPages<int> codes_;
};

class UTF8Encoding final : public FontEncoding
{
public:
    CharacterSetKind kind() const override { return CharacterSetKind::UTF8; }
    int codeOf(Unicode character) const override { return character; }
    bool keepsASCII() const override { return true; }
    int decode(std::string_view bytes, char32_t& code) const override
    {
        std::size_t position = 0;
        code = NextUTF8(bytes, position);
        return int(position);
    }
};

// Two bytes, the high one first: characters, or the glyph codes of the program's own encodings.
class WideEncoding final : public FontEncoding
{
public:
    explicit WideEncoding(bool holdsCharacters) : holdsCharacters_(holdsCharacters) {}

    CharacterSetKind kind() const override { return CharacterSetKind::Unicode; }
    int codeOf(Unicode character) const override { return character; }
    bool keepsASCII() const override { return holdsCharacters_; }
    int decode(std::string_view bytes, char32_t& code) const override
    {
        code = std::uint8_t(bytes[0]);
        if (bytes.size() < 2)
            return 1;
        code = code << 8 | std::uint8_t(bytes[1]);
        return 2;
    }

private:
    const bool holdsCharacters_;
};

std::unique_ptr<const FontEncoding> makeEncoding(std::string_view name)
{
    if (name == GlyphSet::MathGlyphs || name == GlyphSet::PrivateShapes)
        return std::make_unique<WideEncoding>(false);
    if (name == "Unicode")
        return std::make_unique<WideEncoding>(true);
    if (name == "MacintoshGreek")
        return std::make_unique<TableEncoding>(FirstMacintoshGreekCode, MacintoshGreekCharacters);
    if (name == "Symbol")
        return std::make_unique<TableEncoding>(FirstSymbolCode, SymbolCharacters);
    for (EncodingName const& encoding : Encodings)
        if (encoding.name == name)
            return std::make_unique<TableEncoding>(encoding.converter, encoding.kind);
    if (name.starts_with(ISOFamily)) {
        const std::string converter = "ISO-8859-" + std::string(name.substr(ISOFamily.size()));
        if (Converter(converter.c_str()).isOpen())
            return std::make_unique<TableEncoding>(converter.c_str(), CharacterSetKind::SingleByte);
    }
    return std::make_unique<UTF8Encoding>();
}

void appendUnits(std::u16string& text, char32_t character)
{
    if (character > 0xFFFF)
        text += Unicode(0xD7C0 + (character >> 10));
    text += Unicode(character > 0xFFFF ? 0xDC00 + (character & 0x3FF) : character);
}

class FontsOfStreams final : public StreamFonts
{
public:
    Font* fontForWriting(Font* font) const override { return GetCompositeFont(font); }
    const StreamEncoding& encodingOf(Font* font) const override { return FontEncoding::of(font); }
};

}

const FontEncoding& FontEncoding::named(const char* name)
{
    static std::map<std::string, std::unique_ptr<const FontEncoding>, std::less<>> encodings;
    const std::string_view key = name ? name : "";
    const auto known = encodings.find(key);
    if (known != encodings.end())
        return *known->second;
    return *encodings.emplace(key, makeEncoding(key)).first->second;
}

const FontEncoding& FontEncoding::of(const Font* font)
{
    return named(font->encoding);
}

std::vector<std::string> CharacterEncodingNames()
{
    std::vector<std::string> names = {"UTF8"};
    for (EncodingName const& encoding : Encodings)
        names.emplace_back(encoding.name);
    return names;
}

std::u16string FontEncoding::decodeText(std::string_view bytes) const
{
    std::u16string text;
    while (!bytes.empty()) {
        char32_t code;
        bytes.remove_prefix(std::size_t(decode(bytes, code)));
        appendUnits(text, code);
    }
    return text;
}

std::string FontEncoding::encode(std::u16string_view text) const
{
    if (kind() == CharacterSetKind::UTF8)
        return ToUTF8(text);
    std::string bytes;
    for (const Unicode character : text) {
        const int code = codeOf(character);
        if (code > 255 || kind() == CharacterSetKind::Unicode)
            bytes += char(code >> 8);
        bytes += code < 0 ? '?' : char(code);
    }
    return bytes;
}

int FontEncoding::charactersOf(Unicode* codes, int n) const
{
    if (kind() == CharacterSetKind::Unicode)
        return n;
    int written = 0;
    for (int i = 0; i < n;) {
        if (codes[i] > 255) {
            codes[written++] = codes[i++];
            continue;
        }
        char bytes[4];
        int count = 0;
        while (count < int(sizeof bytes) && i + count < n && codes[i + count] <= 255) {
            bytes[count] = char(codes[i + count]);
            ++count;
        }
        char32_t character = 0;
        i += decode({bytes, std::size_t(count)}, character);
        std::u16string units;
        appendUnits(units, character);
        written += int(units.copy(codes + written, units.size()));
    }
    return written;
}

std::u16string DecodeFontCodes(std::u16string_view codes, const Font* font)
{
    if (font->encoding && font->encoding == GlyphSet::PrivateShapes)
        return WithPrivateCharactersAsDrawn(codes);
    std::u16string characters(codes);
    characters.resize(std::size_t(FontEncoding::of(font).charactersOf(characters.data(), int(codes.size()))));
    return characters;
}

const char* CharsetToEncoding(int charset)
{
    static constexpr std::pair<int, const char*> names[] = {
        {2, "Symbol"},
        {77, "MacintoshRoman"},
        {128, "ShiftJIS"},
        {129, "MacintoshKorean"},
        {134, "MacintoshChineseSimplified"},
        {136, "MacintoshChineseTraditional"},
        {161, "WindowsGreek"},
        {162, "WindowsTurkish"},
        {163, "WindowsVietnamese"},
        {177, "WindowsHebrew"},
        {178, "WindowsArabic"},
        {186, "WindowsBaltic"},
        {204, "WindowsCyrillic"},
        {222, "WindowsThai"},
        {238, "WindowsEastEurope"},
    };
    for (auto const& [number, name] : names)
        if (number == charset)
            return InternText(name);
    return InternText("WindowsANSI");
}

void ConnectFontsToStreams()
{
    static const FontsOfStreams fonts;
    SetStreamFonts(&fonts);
}
