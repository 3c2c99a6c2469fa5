#include "Drawing/Fonts/Faces/FontFace.h"

#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/Faces/ShapingFont.h"
#include "Drawing/Fonts/Faces/SystemFonts.h"
#include "Foundation/Everlasting.h"

#include <algorithm>
#include <map>
#include <QFontDatabase>
#include <QFontInfo>
#include <QtEndian>

namespace {

// Large enough that no rounding of the platform's shows in text.
constexpr double MeasuringSize = 1000;

using Faces = std::map<std::tuple<std::string, bool, bool>, std::unique_ptr<FontFace>>;
Faces& faces()
{
    static Everlasting<Faces> only;
    return *only;
}

QFont fontOf(std::string_view family, FontStyle style)
{
    QFont font;
    font.setFamilies({QString::fromUtf8(family.data(), qsizetype(family.size()))});
    font.setPixelSize(int(MeasuringSize));
    font.setBold(style.isBold);
    font.setItalic(style.isItalic);
    font.setHintingPreference(QFont::PreferNoHinting);
    // Missing characters are the program's business.
    font.setStyleStrategy(QFont::NoFontMerging);
    return font;
}

// Empty where no font is installed; the raw font that the toolkit has then would crash when asked.
QString familyOf(QFont const& font)
{
    return QFontInfo(font).family();
}

// What the font's makers say of it; zeros where they say nothing.
struct MakersClasses
{
    char family = 0, panoseFamily = 0, panoseSerifs = 0;
};
MakersClasses classesOf(QRawFont const& font)
{
    constexpr qsizetype FamilyClass = 30, Panose = 32, TableSize = 42;
    const QByteArray table = font.fontTable("OS/2");
    return table.size() < TableSize ? MakersClasses()
                                    : MakersClasses{table[FamilyClass], table[Panose], table[Panose + 1]};
}

// Where the makers say nothing, by the name.
bool hasSerifs(MakersClasses const& classes, QString const& name)
{
    constexpr char TextFamily = 2, FirstSerif = 2, LastSerif = 10, LastSerifClass = 7, FirstSansClass = 8;
    if (classes.panoseFamily == TextFamily && classes.panoseSerifs >= FirstSerif)
        return classes.panoseSerifs <= LastSerif;
    if (classes.family > 0 && classes.family <= LastSerifClass)
        return true;
    if (classes.family >= FirstSansClass)
        return false;
    return !name.contains(QLatin1String("Sans")) && !name.contains(QLatin1String("Gothic"));
}

bool hasSigns(MakersClasses const& classes)
{
    constexpr char SymbolicClass = 12, SymbolFamily = 5;
    return classes.family == SymbolicClass || classes.panoseFamily == SymbolFamily;
}

// The name with this number in the font's own table, when it is plain ASCII.
std::string nameInFont(QRawFont const& font, int wanted)
{
    const QByteArray table = font.fontTable("name");
    const auto number = [&](qsizetype at) {
        return at + 2 <= table.size() ? int(qFromBigEndian<quint16>(table.constData() + at)) : 0;
    };
    const int count = number(2), texts = number(4);
    for (int i = 0; i < count; ++i) {
        constexpr int HeaderSize = 6, RecordSize = 12, WindowsPlatform = 3;
        const qsizetype record = HeaderSize + qsizetype(i) * RecordSize;
        if (number(record) != WindowsPlatform || number(record + 6) != wanted)
            continue;
        const QByteArray text = table.mid(texts + number(record + 10), number(record + 8));
        std::string name;
        for (qsizetype at = 1; at < text.size(); at += 2)
            name += text[at];
        return name;
    }
    return {};
}

}

bool FontFace::isInstalledSlanted(std::string_view family)
{
    const QString name = QString::fromUtf8(family.data(), qsizetype(family.size()));
    return std::ranges::any_of(QFontDatabase::styles(name),
                               [&](QString const& style) { return QFontDatabase::italic(name, style); });
}

FontFace& FontFace::get(std::string_view family, FontStyle style)
{
    auto& face = faces()[{std::string(family), style.isBold, style.isItalic}];
    if (!face)
        face.reset(new FontFace(fontOf(family, style)));
    return *face;
}

bool FontFace::isInstalled(std::string_view family)
{
    return QFontDatabase::hasFamily(QString::fromUtf8(family.data(), qsizetype(family.size())));
}

void ForgetFontFaces()
{
    faces().clear();
}

FontFace::FontFace(QFont const& font)
    : font_(QRawFont::fromFont(font)), ascent_(font_.ascent() / MeasuringSize),
      descent_(font_.descent() / MeasuringSize), isMonospaced_(QFontInfo(font).fixedPitch()),
      isSerifed_(hasSerifs(classesOf(font_), familyOf(font))), isOfSigns_(hasSigns(classesOf(font_))),
      hasLetters_(!familyOf(font).isEmpty())
{
    constexpr int PostScriptName = 6;
    postScriptName_ = nameInFont(font_, PostScriptName);
    // Some formats have no table of names.
    if (postScriptName_.empty())
        postScriptName_ = SystemPostScriptName(familyOf(font).toStdString(), {font.bold(), font.italic()});
}

FontFace::~FontFace() = default;

quint32 FontFace::glyphOf(char32_t character) const
{
    QChar units[2]{QChar(char16_t(character)), {}};
    int count = 1;
    if (character > 0xFFFF) {
        units[0] = QChar::highSurrogate(character);
        units[1] = QChar::lowSurrogate(character);
        count = 2;
    }
    quint32 glyphs[2]{};
    int found = 2;
    const bool isFound = hasLetters_ && font_.glyphIndexesForChars(units, count, glyphs, &found) && found > 0;
    if (isFound && glyphs[0] != 0 && character > 0xFFFF)
        rareCharacters_[glyphs[0]] = character;
    return isFound ? glyphs[0] : 0;
}

char32_t FontFace::rareCharacterOf(quint32 glyph) const
{
    const auto known = rareCharacters_.find(glyph);
    return known == rareCharacters_.end() ? 0 : known->second;
}

void FontFace::noteSizes(char32_t character, std::span<std::uint16_t const> glyphs)
{
    const quint32 usual = glyphOf(character);
    for (const std::uint16_t glyph : glyphs)
        if (glyph != usual)
            rareCharacters_[glyph] = character;
}

FontFace::Glyph const& FontFace::measure(quint32 glyph) const
{
    const auto [place, isNew] = glyphs_.try_emplace(glyph);
    if (isNew) {
        QPointF advance;
        font_.advancesForGlyphIndexes(&glyph, &advance, 1);
        place->second = {advance.x() / MeasuringSize, outline(glyph).boundingRect()};
    }
    return place->second;
}

QPainterPath FontFace::outline(quint32 glyph) const
{
    return QTransform::fromScale(1 / MeasuringSize, 1 / MeasuringSize).map(font_.pathForGlyph(glyph));
}

QRawFont FontFace::atSize(double pixels) const
{
    // Zooming and animated sizes would gather them without end.
    constexpr std::size_t MostSizes = 32;
    if (sizes_.size() >= MostSizes)
        sizes_.clear();
    const auto [place, isNew] = sizes_.try_emplace(int(pixels * 16), font_);
    if (isNew)
        place->second.setPixelSize(pixels);
    return place->second;
}

double FontFace::kerning(char32_t first, char32_t second) const
{
    if (!shaping_)
        shaping_ = std::make_unique<ShapingFont>(font_);
    const auto [place, isNew] = pairs_.try_emplace(std::uint64_t(first) << 32 | second);
    if (isNew)
        place->second = shaping_->kerning(first, second);
    return place->second;
}

FormulaFont* FontFace::formulaFont()
{
    if (!hasLookedForFormulas_) {
        hasLookedForFormulas_ = true;
        formulaFont_ = FormulaFont::read(*this, font_);
    }
    return formulaFont_.get();
}
