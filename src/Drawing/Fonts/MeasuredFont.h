// What was found out about a font record: its metrics, and for each character the component that draws it and
// its advance. Records that differ in looks alone share it.
#pragma once

#include "Foundation/CountedObject.h"
#include "Options/Font.h"
#include "Resources/CharacterPages.h"

#include <algorithm>
#include <array>
#include <limits>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class PlatformFont;
class StretchMeasures;
struct MeasuredFontKey;
struct StretchyCharacter;

// What boxes lay out by, all positive lengths.
struct FontMetrics
{
    FixCoord emWidth = 0;
    FixCoord xHeight = 0;
    FixCoord axisOffset = 0; // the middle of a minus sign above the baseline
    FixCoord parenthesisHeight = 0;
    FixCoord descenderDepth = 0;
    FixCoord digitHeight = 0;
    FixCoord lowercaseAscenderHeight = 0;
    FixCoord thickness = 0; // of rules: a minus sign's height
    FixCoord ascent = 0;
    FixCoord descent = 0;
    bool isMonospaced = false;
    bool isSerifed = false;

    FixCoord lineHeight() const { return descenderDepth + digitHeight; }
};

struct CharacterGlyph
{
    int component = 0;
    std::uint32_t code = 0; // in the component's encoding
};

// The advance stands in the low 24 bits, the component's index above it.
class CharacterEntry
{
public:
    constexpr CharacterEntry() = default;
    constexpr CharacterEntry(int component, FixCoord advance)
        : word_(std::uint32_t(component) << 24 |
                (std::uint32_t(std::clamp(advance, -MostAdvance, MostAdvance)) & 0xFFFFFF))
    {}

    constexpr bool isMeasured() const { return word_ != Unmeasured; }
    constexpr int component() const { return int(word_ >> 24); }
    constexpr FixCoord advance() const { return FixCoord(word_ << 8) >> 8; }

private:
    static constexpr FixCoord MostAdvance = 0x7FFFFF;
    static constexpr std::uint32_t Unmeasured = 0xFF800000;
    std::uint32_t word_ = Unmeasured;
};

class MeasuredFont : public FontMetrics
{
public:
    // Shared by the records that need it, and gone with the last of them.
    static std::shared_ptr<MeasuredFont> get(const Font* font);

    ~MeasuredFont();
    MeasuredFont(MeasuredFont const&) = delete;
    MeasuredFont& operator=(MeasuredFont const&) = delete;

    CharacterEntry entry(char32_t character)
    {
        if (character < 0x10000)
            if (const CharacterEntry known = entries_[Unicode(character)]; known.isMeasured())
                return known;
        return measure(character);
    }
    FixCoord advance(char32_t character) { return entry(character).advance(); }
    CharacterGlyph glyph(char32_t character);
    // Whether letters in running text stand closer or further apart, pair by pair.
    bool canKern() const { return canKern_; }
    // How far a character takes the pen on, kerned with the one before; 0 when none is.
    FixCoord step(char32_t before, char32_t character)
    {
        if ((before ^ character) >= StepRow().size() || character >= 0x10000)
            return before == 0 ? advance(character) : measureStep(before, character);
        const std::int16_t known = (*steps_[Unicode(before)])[character & 0xFF];
        return known != UnknownStep ? known : measureStep(before, character);
    }
    Rect ink(char32_t character)
    {
        if (character < 0x10000)
            if (const Rect known = ink_[Unicode(character)]; known.left != Unmeasured.left)
                return known;
        return measureInk(character);
    }

    // The fonts of the chain: this one, the mapping's, the internal one, the system's that stood in so far.
    PlatformFont& component(int index);
    // How the font record of a component is called.
    struct ComponentName
    {
        std::string family;
        std::string encoding;
    };
    ComponentName componentName(int index) const;

    // Of characters stretched beside text in this font; StretchMeasures::of measures them.
    std::unordered_map<StretchyCharacter const*, CountedRef<StretchMeasures const>> stretchMeasures;

private:
    // By the second of two letters from one page of 256.
    using StepRow = std::array<std::int16_t, 256>;
    static constexpr std::int16_t UnknownStep = std::numeric_limits<std::int16_t>::min();
    static const StepRow unknownSteps;

    explicit MeasuredFont(MeasuredFontKey const& key);

    CharacterEntry measure(char32_t character);
    Rect measureInk(char32_t character);
    FixCoord measureStep(char32_t before, char32_t character);
    FixCoord kerning(char32_t first, char32_t second);
    int chooseComponent(char32_t character);
    int systemComponent(char32_t character);
    std::uint32_t codeIn(int component, char32_t character) const;
    void measureLetters();
    void useFormulaAxis();

    std::unique_ptr<const MeasuredFontKey> key_;
    CharacterPages<CharacterEntry> entries_;
    std::unordered_map<char32_t, CharacterEntry> rareEntries_;
    static constexpr Rect Unmeasured = InvertedRect; // the ink of no character
    CharacterPages<Rect> ink_;
    std::unordered_map<char32_t, Rect> rareInk_;
    CharacterPages<StepRow const*> steps_; // by the first of the two
    std::unordered_map<Unicode, StepRow> stepRows_;
    std::unordered_map<std::uint64_t, FixCoord> rareSteps_;
    bool canKern_ = false;
    std::vector<std::shared_ptr<PlatformFont>> components_;
    std::vector<std::string> systemFamilies_;
};

// What hangs on a font record.
class FontCache final : public FontAttachment
{
public:
    static FontCache& of(const Font* font);

    FontCache();
    ~FontCache() override;
    void markFontsInUse() override;

    std::shared_ptr<MeasuredFont> measured;
    Font* composite = nullptr;
    Font* span = nullptr;
    Font* runningText = nullptr;
    std::vector<Font*> components;
};

MeasuredFont& MeasureFont(Font* font);

inline MeasuredFont& MeasurementsOf(Font* font)
{
    const auto* const cache = static_cast<const FontCache*>(font->attachment.get());
    return cache && cache->measured ? *cache->measured : MeasureFont(font);
}
