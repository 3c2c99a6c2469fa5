#include "Cells/Typeset/SpokenControls.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Cells/Typeset/FormulaAsText.h"
#include "Controls/ControlBox.h"
#include "Controls/TooltipBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Grids/GridBox.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

using Role = ReadableControl::Role;

// What a token shows: signs that stand for nothing to see are left out.
std::u16string_view shownCharacters(Box const& token)
{
    LexicalClass const* const info = token.getLexicalClass();
    return info && info->implicit ? std::u16string_view() : token.characters();
}

// Those of strings do not show.
void dropQuotes(std::u16string& text)
{
    std::erase_if(text, [](char16_t c) { return c == u'"' || c == InvisibleQuoteCharacter; });
}

std::u16string withoutBlanksAround(std::u16string const& text)
{
    const std::size_t first = text.find_first_not_of(u' '), last = text.find_last_not_of(u' ');
    return first == text.npos ? std::u16string() : text.substr(first, last - first + 1);
}

// Character for character, as a caret counts them.
std::u16string typedIn(Box const& field)
{
    std::u16string text;
    FindInTree(const_cast<Box*>(&field), [&](Box& each) {
        if (each.childCount() == 0 && !AsControl(&each))
            text += shownCharacters(each);
        return false;
    });
    dropQuotes(text);
    return withoutBlanksAround(text);
}

bool hasControls(Box const& box)
{
    return FindInTree(const_cast<Box*>(&box), [](Box& each) {
        ControlBox const* const control = AsControl(&each);
        return control && control->isToldToReaders();
    });
}

// A fraction, a power, a root: their characters alone say something else.
bool isStructure(Box const& box)
{
    switch (box.typeNumber()) {
    case BoxTypeNumber::FractionBox:
    case BoxTypeNumber::SubscriptBox:
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubsuperscriptBox:
    case BoxTypeNumber::UnderscriptBox:
    case BoxTypeNumber::OverscriptBox:
    case BoxTypeNumber::UnderoverscriptBox:
    case BoxTypeNumber::SqrtBox:
    case BoxTypeNumber::RadicalBox:
        return true;
    default:
        return false;
    }
}

bool isChecked(Role role)
{
    return role == Role::CheckBox || role == Role::RadioButton;
}

std::u16string valueOf(ControlForReaders const& control)
{
    if (control.state.role == Role::Field)
        return typedIn(*control.value);
    const std::u16string words = control.value ? SpokenText(*control.value) : std::u16string();
    return words.empty() ? control.state.value : words;
}

std::u16string nameOf(ControlForReaders const& control)
{
    std::u16string names;
    for (Box const* const each : control.name)
        names += (names.empty() ? u"" : u", ") + SpokenText(*each);
    return names;
}

// The note of a button that shows no words, only places of a formula to fill in.
std::u16string noteOf(ControlBox const& control)
{
    auto const* const noted = dynamic_cast<TooltipBox const*>(control.parent);
    const BoxSlot note = noted ? BoxFromExpression(noted->tooltip().get()) : nullptr;
    return note ? SpokenText(*note) : std::u16string();
}

bool hasPlaces(Box const& label)
{
    return FindInTree(const_cast<Box*>(&label), [](Box& each) { return each.isPlaceholder(); });
}

// As the user has written it: those of modules have signs behind their names. Of a list it is "marks 2 1".
std::u16string variableOf(ControlBox const& control)
{
    ExprObject const* const written = control.value()->written();
    if (!written->isCallOf(Symbol::Dynamic) || written->length() == 0)
        return {};
    ExprObject const* const target = written->part(1);
    const bool isElement = target->isCallOf(Symbol::Part) && target->length() > 1;
    ExprObject const* const variable = isElement ? target->part(1) : target;
    if (!variable->isSymbol())
        return {};
    std::u16string name(ExprToUnicode(variable).view());
    name.erase(std::min(name.find(u'$', 1), name.size()));
    for (int i = 2; isElement && i <= target->length(); ++i)
        (name += u' ') += ExprToUnicode(target->part(i)).view();
    return name;
}

// The labels of controls stand before them, or behind what is checked. Who has none goes by its variable.
class ControlTeller
{
public:
    ControlTeller(Cell const& cell, Box const* selected) : cell(cell), selected(selected) {}

    void read(Box& box)
    {
        ControlBox* const control = AsControl(&box);
        if (control && control->isToldToReaders() && !tell(*control))
            return;
        if (isStructure(box) && !hasControls(box))
            return readStructure(box);
        const std::u16string token(box.childCount() == 0 && !control ? shownCharacters(box)
                                                                     : std::u16string_view());
        text += token;
        endsWithResult &= plain(token).empty();
        auto const* const grid = dynamic_cast<GridBox const*>(&box);
        const std::size_t controlsBefore = controls.size(), start = text.size();
        for (int i = 0; i < box.childCount(); ++i) {
            if (Box* const child = box.child(i); child && !(grid && grid->spans().isCovered(i)))
                read(*child);
            if (grid)
                text += (i + 1) % grid->columnCount() == 0 ? u'\n' : u'\t';
        }
        if (box.is(BoxFlag::Dynamic) && controls.size() == controlsBefore)
            endsWithResult |= !plain(text.substr(start)).empty();
    }
    std::vector<ReadableControl> take()
    {
        nameLast();
        return std::move(told);
    }
    std::span<ControlBox* const> found() const { return controls; }

private:
    // A number before a fraction stays one of its own.
    void readStructure(Box const& box)
    {
        const bool isBehindNumber = !text.empty() && text.back() >= u'0' && text.back() <= u'9';
        text += (isBehindNumber ? u" " : u"") + FormulaAsText(box);
        endsWithResult = false;
    }
    // Whether its content is told, too.
    bool tell(ControlBox& control)
    {
        nameLast();
        controls.push_back(&control);
        ControlForReaders const shown = control.forReaders();
        ReadableControl& each = told.emplace_back(shown.state);
        each.isEnabled = control.isEnabled();
        each.hasKeys = &control == selected;
        each.area = AreaInOutermostCell(cell, control);
        each.name = hasPlaces(control) ? noteOf(control) : std::u16string();
        if (each.name.empty())
            each.name = shown.name.empty() ? labelBefore(each.role) : nameOf(shown);
        each.value = valueOf(shown);
        text.clear();
        endsWithResult = false;
        return shown.holdsControls;
    }
    // Beside it or, but for what is checked, alone in the line above. What shows a result there may ask for
    // what is typed, and is no label of others.
    std::u16string labelBefore(Role role) const
    {
        const std::u16string beside = lastCell(text.substr(text.rfind(u'\n') + 1));
        if (!beside.empty() || isChecked(role) || (endsWithResult && role != Role::Field))
            return beside;
        const std::u16string all = plain(text), above = all.substr(all.rfind(u'\n') + 1);
        return above.find(u'\t') == above.npos ? above : std::u16string();
    }
    void nameLast()
    {
        if (told.empty() || !told.back().name.empty())
            return;
        ReadableControl& last = told.back();
        if (isChecked(last.role))
            last.name = takeFirstCell();
        // A field has the label of the slider before it.
        const std::size_t before = told.size() - 2;
        if (last.name.empty() && last.role == Role::Field && told.size() > 1 &&
            controls[before]->value()->written() == controls.back()->value()->written())
            last.name = told[before].name;
        if (last.name.empty())
            last.name = variableOf(*controls.back());
    }
    // Of a table. The rest may be the label of the next control.
    std::u16string takeFirstCell()
    {
        const std::u16string row = plain(text.substr(0, text.find(u'\n')));
        text.erase(0, text.find(u'\n'));
        return plain(row.substr(0, row.find(u'\t')));
    }
    static std::u16string lastCell(std::u16string const& text)
    {
        const std::u16string label = plain(text);
        return plain(label.substr(label.find_last_of(u"\t\n") + 1));
    }
    static std::u16string plain(std::u16string text)
    {
        dropQuotes(text);
        constexpr std::u16string_view signs = u" \"{}(),;:\n\t";
        const std::size_t first = text.find_first_not_of(signs), last = text.find_last_not_of(signs);
        return first == text.npos ? std::u16string() : text.substr(first, last - first + 1);
    }

    Cell const& cell;
    Box const* const selected;
    std::u16string text; // since the control before
    bool endsWithResult = false;
    std::vector<ReadableControl> told;
    std::vector<ControlBox*> controls;
};

// What a control shows.
std::u16string shownBy(ControlBox const& control)
{
    ControlForReaders const shown = control.forReaders();
    const std::u16string words = shown.name.empty() ? valueOf(shown) : nameOf(shown);
    if (!isChecked(shown.state.role))
        return words;
    const std::u16string mark = shown.state.isOn ? u"\u2611" : u"\u2610";
    return words.empty() ? mark : mark + u" " + words;
}

std::u16string nothing(ControlBox const&)
{
    return {};
}

void speak(BoxSlot& slot, std::u16string (*textOf)(ControlBox const& control))
{
    Box* const parent = slot->parent;
    ControlBox* const control = AsControl(slot.get());
    if (control && control->isToldToReaders() && control->forReaders().state.role != Role::Tabs) {
        const std::u16string text = textOf(*control);
        slot = BoxFromExpression(MakeStringExprFromUnicode(u"\" " + text + u" \"").get());
        slot->parent = parent;
        return;
    }
    for (BoxSlot& child : slot->children())
        if (child)
            speak(child, textOf);
    // What only makes its content live, or frames it, is not told.
    const bool isAround = control || slot->is(BoxTypeNumber::DynamicWrapperBox);
    if (isAround && slot->childCount() == 1 && slot->child(0)) {
        BoxSlot content = std::move(slot->children()[0]);
        slot = std::move(content);
        slot->parent = parent;
    }
    slot->recomputeMarks();
}

// Selects the control of that number, if there is one, for what `act` does with it.
template <class Act>
void actOnControl(Notebook& notebook, int number, Act act)
{
    FinishFieldAtCaret(notebook, FieldCaret::Leaves); // may bring other boxes
    if (!SelectionInBoxes(notebook.selection))
        return;
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    ControlTeller teller(cell, nullptr);
    teller.read(*scope.shown().boxTree());
    if (number < 0 || std::size_t(number) >= teller.found().size())
        return;
    ControlBox& control = *teller.found()[std::size_t(number)];
    if (TakesKeys(control) && SelectControl(cell, control))
        act(control);
}

std::u16string textWith(std::u16string (*textOf)(ControlBox const& control), CellContent const& content,
                        ContentSelection const* part)
{
    const auto isLive = [](Box const& box) { return AsControl(const_cast<Box*>(&box)) != nullptr; };
    BoxDataBox const* const root = content.boxTree();
    if (!root || !FindOuterBox(*root, 0, root->characterCount, isLive))
        return content.asText(TextUse::Reading, part);
    BoxSlot spoken = content.asBoxes(part);
    if (!spoken)
        return {};
    speak(spoken, textOf);
    std::u16string text = FormulaAsText(*spoken);
    dropQuotes(text);
    return text;
}

}

std::u16string SpokenText(CellContent const& content, ContentSelection const* part)
{
    return textWith(shownBy, content, part);
}

std::u16string SpokenText(Box const& label)
{
    std::u16string text = FormulaAsText(label);
    dropQuotes(text);
    return withoutBlanksAround(text);
}

std::vector<ReadableControl> ControlsAtCaret(Notebook& notebook)
{
    if (!SelectionInBoxes(notebook.selection))
        return {};
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    ControlBox* const withKeys = ControlWithKeys(notebook);
    ControlTeller teller(cell, withKeys);
    teller.read(*scope.shown().boxTree());
    std::vector<ReadableControl> controls = teller.take();
    const auto typedInto = std::ranges::find(controls, true, &ReadableControl::hasKeys);
    if (typedInto != controls.end() && typedInto->role == Role::Field) {
        Selection const& selection = *SelectionInBoxes(notebook.selection);
        const int before = withKeys->child(0)->characterOffsetInAncestor(selection.root);
        const auto placeOf = [&](int place) {
            return std::clamp(place - before, 0, int(typedInto->value.size()));
        };
        typedInto->start = placeOf(selection.left());
        typedInto->end = placeOf(selection.last());
    }
    return controls;
}

ReadableSurroundings TextAroundControlsAtCaret(Notebook& notebook)
{
    if (!SelectionInBoxes(notebook.selection))
        return {};
    Cell& cell = *notebook.selection.anchorCell;
    return {&cell, textWith(nothing, CellScope(cell).shown(), nullptr)};
}

void OperateControlAtCaret(Notebook& notebook, int number, ReadableAction action)
{
    actOnControl(notebook, number, [&](ControlBox const& control) {
        if (action == ReadableAction::Select || control.is(BoxFlag::InputField))
            return;
        OperateSelectedControl(notebook, action == ReadableAction::Press      ? KeyAction::Press
                                         : action == ReadableAction::Increase ? KeyAction::Right
                                                                              : KeyAction::Left);
    });
}

void SetSliderAtCaret(Notebook& notebook, int number, double value)
{
    actOnControl(notebook, number, [&](ControlBox const&) { SetSelectedSlider(notebook, value); });
}

void SetFieldAtCaret(Notebook& notebook, int number, std::u16string const& text)
{
    bool isSelected = false;
    actOnControl(notebook, number,
                 [&](ControlBox const& control) { isSelected = control.is(BoxFlag::InputField); });
    if (!isSelected)
        return;
    if (text.empty())
        DoEditingCommand(notebook, CommandOrOption::DeletePrevious);
    else
        TypeTextAtSelection(notebook, text);
}
