#include "Drawing/Fonts/Faces/SystemFonts.h"

#include "Foundation/Everlasting.h"

#include <fontconfig/fontconfig.h>
#include <map>

namespace {

struct SortedFonts
{
    explicit SortedFonts(FcFontSet* set) : set(set) {}
    ~SortedFonts()
    {
        if (set)
            FcFontSetDestroy(set);
    }
    SortedFonts(SortedFonts const&) = delete;
    SortedFonts& operator=(SortedFonts const&) = delete;

    FcFontSet* const set;
};

using SortedByStyle =
    std::map<std::tuple<std::string, bool, bool, std::string>, std::unique_ptr<SortedFonts>>;
SortedByStyle& sortedFonts()
{
    static Everlasting<SortedByStyle> only;
    return *only;
}

// That of the desktop, where it is one of them.
std::string languageOfIdeographs()
{
    std::string language = "ja";
    FcStrSet* const languages = FcGetDefaultLangs();
    FcStrList* const list = FcStrListCreate(languages);
    while (FcChar8 const* const each = FcStrListNext(list)) {
        const std::string name = reinterpret_cast<const char*>(each);
        if (name.starts_with("zh") || name.starts_with("ko")) {
            language = name;
            break;
        }
    }
    FcStrListDone(list);
    FcStrSetDestroy(languages);
    return language;
}

// The desktop knows the fonts for serifs and those without by the language. Empty for its own.
std::string languageOfWriting(char32_t character)
{
    const auto isIn = [character](char32_t first, char32_t last) {
        return character >= first && character <= last;
    };
    if (isIn(0x3041, 0x30FF) || isIn(0x31F0, 0x31FF) || isIn(0xFF66, 0xFF9F))
        return "ja";
    if (isIn(0x1100, 0x11FF) || isIn(0x3131, 0x318E) || isIn(0xA960, 0xA97F) || isIn(0xAC00, 0xD7FF))
        return "ko";
    if (isIn(0x3105, 0x312F) || isIn(0x31A0, 0x31BF))
        return "zh-tw";
    return isIn(0x2E80, 0x9FFF) || isIn(0xF900, 0xFAFF) || isIn(0xFF00, 0xFFEF) || isIn(0x20000, 0x3FFFF)
               ? languageOfIdeographs()
               : "";
}

// To be destroyed by the caller.
FcPattern* patternOf(std::string const& family, FontStyle style, std::string const& language = {})
{
    FcPattern* const pattern = FcPatternCreate();
    if (!language.empty())
        FcPatternAddString(pattern, FC_LANG, reinterpret_cast<const FcChar8*>(language.c_str()));
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcPatternAddInteger(pattern, FC_WEIGHT, style.isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern, FC_SLANT, style.isItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(pattern, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    return pattern;
}

// The best come first. Those that add no character are left out, but where a bold one is looked for.
SortedFonts const& sortFonts(std::string const& family, FontStyle style, std::string const& language)
{
    auto& sorted = sortedFonts()[{family, style.isBold, style.isItalic, language}];
    if (!sorted) {
        FcPattern* const pattern = patternOf(family, style, language);
        FcResult result;
        sorted = std::make_unique<SortedFonts>(
            FcFontSort(nullptr, pattern, style.isBold ? FcFalse : FcTrue, nullptr, &result));
        FcPatternDestroy(pattern);
    }
    return *sorted;
}

bool isBold(FcPattern* font)
{
    int weight = 0;
    // One that can have any weight has a range of them.
    return FcPatternGetInteger(font, FC_WEIGHT, 0, &weight) != FcResultMatch || weight >= FC_WEIGHT_DEMIBOLD;
}

template <class Test>
std::string firstFamily(SortedFonts const& sorted, char32_t character, Test isWanted)
{
    for (int i = 0; sorted.set && i < sorted.set->nfont; ++i) {
        FcPattern* const font = sorted.set->fonts[i];
        FcCharSet* characters = nullptr;
        FcChar8* name = nullptr;
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) == FcResultMatch &&
            FcCharSetHasChar(characters, character) && isWanted(font) &&
            FcPatternGetString(font, FC_FAMILY, 0, &name) == FcResultMatch)
            return reinterpret_cast<const char*>(name);
    }
    return {};
}

}

std::string SystemFamilyFor(char32_t character, std::string const& family, FontStyle style)
{
    const auto isAny = [](FcPattern*) { return true; };
    const std::string language = languageOfWriting(character);
    if (!style.isBold)
        return firstFamily(sortFonts(family, style, language), character, isAny);
    std::string bold = firstFamily(sortFonts(family, style, language), character, isBold);
    // Where none is bold, letters without serifs look so beside others.
    return bold.empty() ? firstFamily(sortFonts("sans-serif", style, language), character, isAny) : bold;
}

std::string SystemPostScriptName(std::string const& family, FontStyle style)
{
    // The toolkit names the foundry behind some families, in brackets.
    FcPattern* const pattern = patternOf(family.substr(0, family.find(" [")), style);
    FcResult result;
    FcPattern* const font = FcFontMatch(nullptr, pattern, &result);
    FcChar8* text = nullptr;
    std::string name;
    if (font && FcPatternGetString(font, FC_POSTSCRIPT_NAME, 0, &text) == FcResultMatch)
        name = reinterpret_cast<const char*>(text);
    if (font)
        FcPatternDestroy(font);
    FcPatternDestroy(pattern);
    return name;
}

void ForgetSystemFonts()
{
    sortedFonts().clear();
}
