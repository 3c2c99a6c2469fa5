// What boxes are as text.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellRecord.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/SelectionQueries.h"
#include "Expressions/LexicalInfo.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// The mark of the end is no character of the content.
std::u16string charactersOf(Box const& root, ContentSelection::Range const& range)
{
    std::u16string characters = FlattenTree(&root);
    characters.resize(std::min(characters.size(), std::size_t(range.end)));
    return characters.substr(std::min(characters.size(), std::size_t(range.start)));
}

// What the editor puts in by itself is none of it.
std::u16string typedCharacters(std::u16string characters)
{
    std::ranges::replace(characters, IndentingNewlineCharacter, u'\n');
    std::erase_if(characters, [](char16_t c) {
        LexicalInfo const* const known = BuiltinLexicalInfo(c);
        return known && known->implicit;
    });
    return characters;
}

// Only the marks around them tell boxes in a string from its text.
bool isStringWithBoxes(Box const& box)
{
    return box.is(BoxTypeNumber::TextBox) && !std::ranges::all_of(box.children(), [](BoxSlot const& child) {
               return !child || IsStringText(*child);
           });
}

// Tags, templates and what could not be read stand for more than they show.
bool saysAllInCharacters(Box const& root)
{
    return !FindOuterBox(root, 0, root.nChars, [](Box const& each) {
        return isStringWithBoxes(each) ||
               (each.is(BoxFlag::NeedsFullForm) && !each.is(BoxFlag::RestyledChild));
    });
}

BoxTextMode modeFor(TextUse use, sCellStyle const* style)
{
    ClipboardFormat form = use == TextUse::Package ? ClipboardFormat::Package : ClipboardFormat::InputText;
    if (use == TextUse::Reading)
        form = ClipboardFormat(GetCellStyleInt(style, CellStyleCommand::TextClipboardType));
    return form == ClipboardFormat::PlainText ? BoxTextMode::PlainText
           : form == ClipboardFormat::Package ? BoxTextMode::InputText
                                              : BoxTextMode::SpacedText;
}

}

BoxSlot TypesetContent::asBoxes(ContentSelection const* part) const
{
    return part ? SelectionToBoxCopy(static_cast<BoxSelection const&>(*part).boxes)
                : root().content()->clone();
}

bool TypesetContent::isPlainText() const
{
    return IsPlainTextBox(*root().content(), false);
}

std::u16string TypesetContent::asText(TextUse use, ContentSelection const* part) const
{
    if (use == TextUse::Spelling)
        return charactersOf(*boxes, part ? part->range() : ContentSelection::Range{0, length()});
    // In files code stays as it was typed.
    if (use == TextUse::Package && isPlainText() && saysAllInCharacters(*root().content())) {
        std::u16string characters =
            charactersOf(*boxes, part ? part->range() : ContentSelection::Range{0, length()});
        if (characters.find(StructureCharacter) == characters.npos)
            return typedCharacters(std::move(characters));
    }
    const BoxSlot selected = part ? asBoxes(part) : nullptr;
    Box const* const all = part ? selected.get() : root().content();
    const BoxSlot shown = all && use == TextUse::Reading ? WithoutHiddenBoxes(*all) : nullptr;
    const auto write = [&](sNoteStream* stream) {
        WriteBoxAsLinearSyntax(shown ? shown.get() : all, modeFor(use, cell.style()), stream);
    };
    PutFileOptions options;
    options.lineWidth = -1;
    return WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, write)));
}
