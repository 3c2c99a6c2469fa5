#include "Application/Scripting/ScriptingObjects.h"

#include "Cells/Cell.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/VersionInformation.h"
#include "Kernels/Kernel.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Options/OptionValue.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Application.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace {

using Kind = ExposedObject::Kind;
using Elements = std::vector<ExposedObject>;

// Windows may get the place of one that has gone, so theirs is looked at again.
using Identity = std::tuple<Kind, void const*, void const*, CommandOrOption, std::string>;

Identity identityOf(ExposedObject const& object)
{
    const void* const inside = object.cell ? static_cast<void const*>(&*object.cell) : object.window.get();
    return {object.kind, object.notebook ? &*object.notebook : nullptr, inside, object.option,
            object.evaluator};
}

struct ObjectTable
{
    std::map<int, ExposedObject> objects;
    std::map<Identity, int> numbers;
    int last = 0;
    std::size_t mostKept = 1000;

    // So that cells that nobody asks for any more do not stay in memory.
    void forgetGone()
    {
        if (objects.size() < mostKept)
            return;
        std::erase_if(objects, [](auto const& entry) { return !entry.second.exists(); });
        std::erase_if(numbers, [this](auto const& entry) { return !objects.contains(entry.second); });
        mostKept = 2 * objects.size() + 1000;
    }
};

ObjectTable& objectTable()
{
    static Everlasting<ObjectTable> only;
    return *only;
}

// Program

BusValue programName(ExposedObject const&)
{
    return std::string(GetProductFrontEndName());
}
BusValue programVersion(ExposedObject const&)
{
    return std::string(GetShortVersionString());
}
BusValue isFrontmost(ExposedObject const&)
{
    return !IsProgramInBackground();
}
BusValue setFrontmost(ExposedObject const&, BusValue const& value)
{
    bool const* const isWanted = std::get_if<bool>(&value);
    if (!isWanted)
        return BusError::BadValue;
    if (*isWanted)
        Application::shared().setFrontmost(true);
    return {};
}

// Windows

BusValue windowName(ExposedObject const& object)
{
    return object.window->getTitle().toUTF8();
}
BusValue windowBounds(ExposedObject const& object)
{
    const Rect bounds = object.window->globalContentBounds();
    return std::vector<int>{FixCoordToShort(bounds.left), FixCoordToShort(bounds.top),
                            FixCoordToShort(bounds.right), FixCoordToShort(bounds.bottom)};
}
BusValue setWindowBounds(ExposedObject const& object, BusValue const& value)
{
    auto const* const edges = std::get_if<std::vector<int>>(&value);
    constexpr int farthest = 0x7FFF;
    const bool isPlace = edges && edges->size() == 4 && (*edges)[0] < (*edges)[2] &&
                         (*edges)[1] < (*edges)[3] &&
                         std::ranges::all_of(*edges, [](int edge) { return std::abs(edge) <= farthest; });
    if (!isPlace)
        return BusError::BadValue;
    const auto at = [&](std::size_t i) { return (*edges)[i] * FixCoordsPerPoint; };
    object.window->sizeTo(at(2) - at(0), at(3) - at(1));
    object.window->moveTo({at(0), at(1)});
    return {};
}
BusValue windowIndex(ExposedObject const& object)
{
    int index = 1;
    for (DesktopWindow* window = GetFirstWindowInList(); window && window != object.window.get();
         window = GetWindowAfter(window))
        ++index;
    return index;
}
BusValue setWindowIndex(ExposedObject const& object, BusValue const& value)
{
    int const* const index = std::get_if<int>(&value);
    if (!index || *index < 1)
        return BusError::BadValue;
    if (*index == 1) {
        object.window->select();
        return {};
    }
    DesktopWindow* before = GetFirstWindowInList();
    for (int i = 2; i < *index && before && GetWindowAfter(before); ++i)
        before = GetWindowAfter(before);
    object.window->sendBehind(before);
    return {};
}
BusValue isWindowVisible(ExposedObject const& object)
{
    return object.window->isVisible();
}
BusValue setWindowVisible(ExposedObject const& object, BusValue const& value)
{
    bool const* const isVisible = std::get_if<bool>(&value);
    if (!isVisible)
        return BusError::BadValue;
    if (Notebook* const notebook = object.window->notebook())
        SetNotebookVisible(*notebook, *isVisible);
    else
        object.window->setVisible(*isVisible);
    return {};
}
BusValue isWindowCollapsed(ExposedObject const& object)
{
    return object.window->isMinimized();
}
BusValue setWindowCollapsed(ExposedObject const& object, BusValue const& value)
{
    bool const* const isMinimized = std::get_if<bool>(&value);
    if (!isMinimized)
        return BusError::BadValue;
    object.window->setMinimized(*isMinimized);
    return {};
}
BusValue windowDocument(ExposedObject const& object)
{
    Notebook* const notebook = object.window->notebook();
    return notebook ? BusValue(NumberOf(ExposedObject::of(*notebook))) : BusValue(BusError::NoSuchObject);
}

// Documents

BusValue setProgramOption(CommandOrOption option, ExprRef const& value)
{
    const ExprRef rule = MakeRuleExpr(MakeSymbolExpr(CommandOwnName(option)), value);
    ExprObject const* const rules = rule.get();
    StyleReading reading;
    reading.group = CommandGroup(option);
    CellStyle* const changed = ReadCellStyleFromExprs({&rules, 1}, GetGlobalCellStyle(), reading);
    if (!changed)
        return BusError::BadValue;
    ApplyGlobalOptionChanges(changed);
    return {};
}

BusValue setOption(ExposedObject const& object, CommandOrOption option, ExprRef const& value)
{
    if (!object.notebook)
        return setProgramOption(option, value);
    return SetOptionInScope(*object.notebook, OptionScope::NotebookDefault, option, value.get())
               ? BusValue()
               : BusError::BadValue;
}

BusValue documentName(ExposedObject const& object)
{
    return NotebookTitle(*object.notebook, TitleUse::Name).toUTF8();
}
BusValue setDocumentName(ExposedObject const& object, BusValue const& value)
{
    auto const* const name = std::get_if<std::string>(&value);
    return name ? setOption(object, CommandOrOption::WindowTitle, MakeStringExpr(*name)) : BusError::BadValue;
}
BusValue documentWindow(ExposedObject const& object)
{
    DesktopWindow* const window = object.notebook->window();
    return window ? BusValue(NumberOf(ExposedObject::of(*window))) : BusValue(BusError::NoSuchObject);
}
BusValue isDocumentModified(ExposedObject const& object)
{
    return object.notebook->isModified();
}
BusValue isDocumentVisible(ExposedObject const& object)
{
    DesktopWindow* const window = object.notebook->window();
    return window && window->isVisible();
}
BusValue setDocumentVisible(ExposedObject const& object, BusValue const& value)
{
    bool const* const isVisible = std::get_if<bool>(&value);
    if (!isVisible)
        return BusError::BadValue;
    SetNotebookVisible(*object.notebook, *isVisible);
    return {};
}

// Cells

BusValue cellNumber(ExposedObject const& object)
{
    return object.cell->cellID;
}
BusValue cellStyleName(ExposedObject const& object)
{
    return std::string(object.cell->styleName ? object.cell->styleName : "");
}
BusValue cellText(ExposedObject const& object)
{
    WritingOptions options;
    options.lineWidth = -1;
    return WriteCellText(*object.cell, options);
}

// Options

// Such values are code that the program runs by itself.
bool mayHoldCode(CommandOrOption option)
{
    const OptionValueType type = CommandValueType(option);
    return type == OptionValueType::Expression || type == OptionValueType::EvaluatorList;
}

// Numbers, texts, keywords, and what is made of them.
bool isPlainValue(ExprObject const& value)
{
    constexpr std::string_view heads[] = {"List",      "Rule",   "RGBColor", "GrayLevel",        "Hue",
                                          "CMYKColor", "Scaled", "Offset",   "FrontEnd`FileName"};
    if (value.isAtom())
        return true;
    char const* const head = value.head()->text();
    if (!head || std::ranges::find(heads, head) == std::end(heads))
        return false;
    for (int i = 1; i <= value.length(); ++i)
        if (!isPlainValue(*value.part(i)))
            return false;
    return true;
}

// A group takes rules for its options.
bool canBe(CommandOrOption option, ExprObject const& value)
{
    if (CommandValueClass(option) != OptionClass::Group)
        return !mayHoldCode(option) && CanOptionBe(option, &value);
    for (int i = 1; i <= value.length(); ++i) {
        ExprObject const* const rule = value.part(i);
        const bool isNamed = rule->isRule() && rule->part(1)->isSymbolOrString();
        const CommandOrOption named =
            isNamed ? OptionNumberFromName(rule->text(1), option) : CommandOrOption::None;
        if (named == CommandOrOption::None || !canBe(named, *rule->part(2)))
            return false;
    }
    return value.isList();
}

BusValue optionName(ExposedObject const& object)
{
    return std::string(CommandName(object.option));
}
BusValue optionValue(ExposedObject const& object)
{
    CellStyle const* const style = object.notebook ? object.notebook->style() : GetGlobalCellStyle();
    const ExprRef value = OptionInForce(style, object.option);
    return value ? ExprToString(value.get()) : std::string("None");
}
BusValue setOptionValue(ExposedObject const& object, BusValue const& value)
{
    auto const* const text = std::get_if<std::string>(&value);
    const ExprRef read = text ? ParseStringToExpr(*text) : ExprRef();
    if (!read || !isPlainValue(*read) || !canBe(object.option, *read))
        return BusError::BadValue;
    return setOption(object, object.option, read);
}

// Kernels

BusValue evaluatorName(ExposedObject const& object)
{
    return object.evaluator;
}
BusValue isEvaluatorRunning(ExposedObject const& object)
{
    return FindKernel(object.evaluator.c_str(), Launch::Never) != nullptr;
}

struct Property
{
    Kind kind;
    std::string_view name, code;
    BusValue (*get)(ExposedObject const&);
    BusValue (*set)(ExposedObject const&, BusValue const&) = nullptr;
};

constexpr Property Properties[] = {
    {Kind::Program, "name", "pnam", programName},
    {Kind::Program, "frontmost", "pisf", isFrontmost, setFrontmost},
    {Kind::Program, "version", "vers", programVersion},
    {Kind::Window, "name", "pnam", windowName},
    {Kind::Window, "bounds", "pbnd", windowBounds, setWindowBounds},
    {Kind::Window, "index", "pidx", windowIndex, setWindowIndex},
    {Kind::Window, "is visible", "pvis", isWindowVisible, setWindowVisible},
    {Kind::Window, "is collapsed", "wshd", isWindowCollapsed, setWindowCollapsed},
    {Kind::Window, "document", "docu", windowDocument},
    {Kind::Document, "window", "cwin", documentWindow},
    {Kind::Document, "name", "pnam", documentName, setDocumentName},
    {Kind::Document, "is modified", "imod", isDocumentModified},
    {Kind::Document, "is visible", "pvis", isDocumentVisible, setDocumentVisible},
    {Kind::NotebookCell, "id", "ID  ", cellNumber},
    {Kind::NotebookCell, "style name", "stnm", cellStyleName},
    {Kind::NotebookCell, "text", "ctxt", cellText},
    {Kind::Option, "name", "pnam", optionName},
    {Kind::Option, "value", "valL", optionValue, setOptionValue},
    {Kind::Evaluator, "name", "pnam", evaluatorName},
    {Kind::Evaluator, "is running", "prun", isEvaluatorRunning},
};

Property const* findProperty(ExposedObject const& object, std::string_view name)
{
    const auto found = std::ranges::find_if(Properties, [&](Property const& property) {
        return property.kind == object.kind && (property.name == name || property.code == name);
    });
    return found == std::end(Properties) ? nullptr : &*found;
}

Elements windowsOf(ExposedObject const&)
{
    Elements windows;
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        windows.push_back(ExposedObject::of(*window));
    return windows;
}

Elements documentsOf(ExposedObject const&)
{
    Elements documents;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        documents.push_back(ExposedObject::of(*window->notebook()));
    return documents;
}

Elements cellsOf(ExposedObject const& document)
{
    Elements cells;
    for (Cell& cell : document.notebook->cells)
        cells.push_back(ExposedObject::of(cell));
    return cells;
}

Elements optionsOf(ExposedObject const& container)
{
    Elements options;
    for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
         option = option + 1)
        if (!IsInternalCommand(option) && CommandOwner(option) != OptionOwner::Nobody)
            options.push_back({.kind = Kind::Option, .notebook = container.notebook, .option = option});
    return options;
}

Elements evaluatorsOf(ExposedObject const& container)
{
    Elements evaluators;
    const LivePlace place{container.notebook, nullptr};
    for (EvaluatorConfig const& evaluator : EvaluatorsFor(place))
        evaluators.push_back(
            {.kind = Kind::Evaluator, .notebook = container.notebook, .evaluator = evaluator.name});
    return evaluators;
}

constexpr struct
{
    Kind container;
    std::string_view className;
    Elements (*list)(ExposedObject const&);
} ElementLists[] = {
    {Kind::Program, "window", windowsOf},        {Kind::Program, "document", documentsOf},
    {Kind::Program, "option", optionsOf},        {Kind::Program, "evaluator", evaluatorsOf},
    {Kind::Document, "option", optionsOf},       {Kind::Document, "cell", cellsOf},
    {Kind::Document, "evaluator", evaluatorsOf},
};

}

ExposedObject ExposedObject::of(DesktopWindow& window)
{
    return {.kind = Window, .window = &window};
}

ExposedObject ExposedObject::of(Notebook& notebook)
{
    return {.kind = Document, .notebook = notebook};
}

ExposedObject ExposedObject::of(Cell& cell)
{
    return {.kind = NotebookCell, .cell = cell};
}

bool ExposedObject::exists() const
{
    switch (kind) {
    case Window:
        return bool(window);
    case Document:
        return bool(notebook);
    case NotebookCell:
        return bool(cell);
    default: // it ends with the notebook that it belongs to
        return notebook || notebook == LiveRef<Notebook>();
    }
}

BusObject NumberOf(ExposedObject const& object)
{
    if (object.kind == ExposedObject::Program)
        return {};
    ObjectTable& table = objectTable();
    table.forgetGone();
    int& number = table.numbers[identityOf(object)];
    if (number == 0 || !FindScriptingObject({number})) {
        number = ++table.last;
        table.objects.insert_or_assign(number, object);
    }
    return {number};
}

ExposedObject const* FindScriptingObject(BusObject number)
{
    static const ExposedObject program;
    if (number.number == 0)
        return &program;
    const auto found = objectTable().objects.find(number.number);
    return found == objectTable().objects.end() || !found->second.exists() ? nullptr : &found->second;
}

BusValue GetScriptingProperty(ExposedObject const& object, std::string_view name)
{
    Property const* const property = findProperty(object, name);
    return property ? property->get(object) : BusError::NoSuchProperty;
}

BusValue SetScriptingProperty(ExposedObject const& object, std::string_view name, BusValue const& value)
{
    Property const* const property = findProperty(object, name);
    if (!property)
        return BusError::NoSuchProperty;
    return property->set ? property->set(object, value) : BusError::ReadOnly;
}

std::unique_ptr<Elements> ScriptingElements(ExposedObject const& container, std::string_view className)
{
    for (auto const& row : ElementLists)
        if (row.container == container.kind && row.className == className)
            return std::make_unique<Elements>(row.list(container));
    return nullptr;
}
