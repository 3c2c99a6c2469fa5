#include "Boxes/BoxMakers.h"

#include "Boxes/BoxClassTable.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Containers/Map.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TemplateOperators.h"
#include "Foundation/Assertions.h"
#include "Foundation/Everlasting.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

constexpr int NameContexts = 4; // Typeset to GraphicsRoot

BoxClassTable const* boxClasses = nullptr;

struct BoxRegistry
{
    std::vector<std::unique_ptr<BoxTypeOptions>> types;
    Map<std::string_view, BoxType const*> names[NameContexts];
};

BoxRegistry& registry()
{
    static Everlasting<BoxRegistry> only;
    return *only;
}

// Whether an expression of this name is read as the type there. The others are made by other means.
bool hasNameIn(BoxType const& type, BoxContext context)
{
    using enum BoxTypeNumber;
    const bool isRoot = type.has(BoxFlag::Graphics2DRoot) || type.has(BoxFlag::Graphics3DRoot);
    const bool isAny = type.ownContext == BoxContext::Any;
    switch (context) {
    case BoxContext::Graphics2D:
        return isAny || type.has(BoxFlag::InGraphics2D);
    case BoxContext::Graphics3D:
        return isAny || type.has(BoxFlag::InGraphics3D);
    case BoxContext::GraphicsRoot:
        return isAny || isRoot;
    default:
        return isRoot || !(type.has(BoxFlag::StringLeaf) || type.has(BoxFlag::GraphicElement) ||
                           type.number == BoxDataBox || type.number == ErrorBox ||
                           type.number == LineWrapBox || type.number == TextBox);
    }
}

void addNames()
{
    for (BoxType const& type : BoxTypes)
        for (int context = 0; context < NameContexts; ++context)
            if (hasNameIn(type, BoxContext(context)))
                registry().names[context].put(type.name, &type, true);
    BoxType const& pane = BoxTypeOf(BoxTypeNumber::LocatorPaneBox);
    for (char const* const alias : {"SliderPaneBox", "ChildedSlider2DBox"})
        registry().names[int(BoxContext::Typeset)].put(alias, &pane, true);
}

}

void RegisterBoxClasses(BoxClassTable const& classes)
{
    if (boxClasses)
        return;
    boxClasses = &classes;
    for (BoxType const& type : BoxTypes) {
        registry().types.push_back(std::make_unique<BoxTypeOptions>(
            type.name, int(type.number), type.firstOption, type.lastOption, type.argumentOption));
        RegisterBoxOptions(BoxClassOf(type.number).makeOptionValues(registry().types.back().get()));
    }
    FinishBoxOptions();
    addNames();
    InitLexicalClasses();
    InitTemplateOperators();
}

BoxClass const& BoxClassOf(BoxTypeNumber type)
{
    return (*boxClasses)[std::size_t(type)];
}

BoxOptions const* DefaultOptionsOf(BoxTypeNumber type)
{
    return DefaultBoxOptionsTable()[std::size_t(type)].get();
}

BoxType const* FindBoxType(std::string_view name, BoxContext context)
{
    if (int(context) < NameContexts)
        return registry().names[int(context)].get(name);
    for (auto const& names : registry().names)
        if (BoxType const* const type = names.get(name))
            return type;
    return nullptr;
}

BoxSlot CreateBox(BoxTypeNumber type, std::span<BoxSlot> children, BoxOptionsRef optionValues,
                  CellStyle* style)
{
    if (!optionValues)
        optionValues = BoxOptionsRef(DefaultOptionsOf(type));
    const int fixedCount = BoxTypeOf(type).childCount;
    std::vector<BoxSlot> complete;
    if (fixedCount >= 0) {
        if (!CheckThat(int(children.size()) == fixedCount)) {
            std::ranges::move(children, std::back_inserter(complete));
            complete.resize(std::size_t(fixedCount));
            children = complete;
        }
        for (BoxSlot& child : children)
            if (!child)
                child = MakePlaceholder();
    }
    BoxSlot box = BoxClassOf(type).make(children, std::move(optionValues));
    FormatBox(box, style);
    return box;
}

BoxSlot MakePlaceholder()
{
    return MakeEmptyOperand();
}

Box const& StructureToken()
{
    static const BasicBox token({&StructureCharacter, 1}, StructuralOperandLexicalClass);
    return token;
}
