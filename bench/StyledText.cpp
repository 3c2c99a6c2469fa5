// bench on contents
// Styled text: a key press in a long paragraph, from the character typed to the area known that must be drawn
// again, and the lines of a long text beside those of the toolkit's text documents.
#include "Bench.h"
#include "Options/CommandNumbers.h"

#include "Options/Font.h"
#include "Support/Boxes.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextEdits.h"
#include "Text/StyledText.h"

#include <QFont>
#include <QTextDocument>

namespace {

constexpr int PageWidth = 500;

std::u16string words(int count, int wordsInParagraph)
{
    static constexpr std::u16string_view vocabulary[] = {
        u"representation", u"theory", u"studies",     u"algebraic", u"structures", u"by",     u"their",
        u"elements",       u"as",     u"linear",      u"maps",      u"of",         u"a",      u"vector",
        u"space",          u"(which", u"simplifies)", u"and",       u"the",        u"result", u"is,"};
    std::u16string text;
    unsigned choice = 1;
    for (int i = 1; i <= count; ++i) {
        choice = choice * 1103515245 + 12345;
        text.append(vocabulary[(choice >> 16) % std::size(vocabulary)]);
        text += i % wordsInParagraph == 0 ? u'\n' : u' ';
    }
    return text;
}

CellStyle* style(bool isHyphenated)
{
    return SetCellStyleBool(DefaultSheetStyle("Text"), StyleOption::Hyphenation, isHyphenated);
}

TextSettings settings(CellStyle* style, double justification)
{
    TextSettings settings = GetTextSettings(style);
    settings.width = PageWidth * FixCoordsPerPoint;
    settings.justification = justification;
    settings.specialCharacters = SpecialCharacters::AsCharacters;
    return settings;
}

constexpr int ParagraphWords = 10000;

// Types a character and takes it away again.
void measureKeyPress(std::string const& where, std::u16string paragraph, double place,
                     std::u16string_view key)
{
    CellStyle* const hyphenated = style(true);
    StyledText text(std::move(paragraph), {nullptr, hyphenated});
    text.setSettings(settings(hyphenated, 1));
    text.takeChangedArea();
    TextSelection selection;
    selection.setCaret(int(place * text.length()));
    const double seconds = bench::bestOf(200, [&] {
        TypeText(text, selection, key);
        bench::keep(text.takeChangedArea());
        RunTextAction(CommandOrOption::DeletePrevious, text, selection, int(key.size()));
        bench::keep(text.takeChangedArea());
    });
    bench::limit("key press in a paragraph of 10,000 words, " + where, seconds / 2 * 1e6, 1000, "us");
}

// Each line is full, so a word more at the start moves all words behind it by one.
std::u16string equalWords(int count)
{
    std::u16string text;
    for (int i = 0; i < count; ++i)
        text += u"maps ";
    return text;
}

void measureLines(char const* what, bool isHyphenated)
{
    const std::u16string characters = words(100000, 150);
    const QString same = QString::fromUtf16(characters.data(), qsizetype(characters.size()));
    CellStyle* const textStyle = style(isHyphenated);
    QFont font(GetFontFamily(textStyle->font));
    font.setPixelSize(GetFontSize(textStyle->font) / FixCoordsPerPoint);
    bench::compare(
        what, 1,
        [&] {
            StyledText text(characters, {nullptr, textStyle});
            text.setSettings(settings(textStyle, 0));
            bench::keep(text.height());
        },
        [&] {
            QTextDocument document;
            document.setUndoRedoEnabled(false);
            document.setDefaultFont(font);
            document.setPlainText(same);
            document.setTextWidth(PageWidth);
            bench::keep(document.size().height());
        });
}

}

int main()
{
    test::loadBoxes();
    measureKeyPress("at its start", words(ParagraphWords, ParagraphWords), 0, u"x");
    measureKeyPress("in its middle", words(ParagraphWords, ParagraphWords), 0.5, u"x");
    measureKeyPress("at its end", words(ParagraphWords, ParagraphWords), 1, u"x");
    measureKeyPress("moving every word", equalWords(ParagraphWords), 0, u"maps ");
    measureLines("100,000 words into lines (toolkit's document)", false);
    measureLines("the same with hyphens", true);
}
