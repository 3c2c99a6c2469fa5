#include "Controls/LiteralContent.h"

#include "Boxes/BoxDataBox.h"
#include "Controls/DynamicBox.h"
#include "Controls/MultiValuedControlBox.h"

namespace {

bool givesWay(Box const& box)
{
    const bool isModule = box.is(BoxTypeNumber::DynamicModuleBox) || box.is(BoxTypeNumber::DynamicWrapperBox);
    return isModule ||
           (box.is(BoxTypeNumber::DynamicBox) && static_cast<DynamicBox const&>(box).showsValue());
}

bool keepPlainValues(ControlBox& control)
{
    bool isChanged = false;
    for (const auto which : {ControlBox::OwnValue, ControlBox::SecondValue}) {
        OptionValue const* const value = control.value(which);
        if (!value || !control.isGiven(which) || !value->value() || !value->written()->containsDynamic())
            continue;
        const ExprRef present = value->value();
        control.giveValue(which, value->option(), present.get());
        isChanged = true;
    }
    return isChanged;
}

bool makeLiteral(BoxSlot& slot);

bool makeContentLiteral(Box& box)
{
    bool isChanged = false;
    for (BoxSlot& child : box.children())
        isChanged |= child && makeLiteral(child);
    if (auto* const control = dynamic_cast<MultiValuedControlBox*>(&box))
        for (BoxSlot* const hidden : control->hiddenBoxes())
            isChanged |= makeLiteral(*hidden);
    if (isChanged)
        box.recomputeMarks();
    return isChanged;
}

bool makeLiteral(BoxSlot& slot)
{
    bool isChanged = makeContentLiteral(*slot);
    if (givesWay(*slot)) {
        Box* const parent = slot->parent;
        BoxSlot content = std::move(slot->children()[0]);
        slot = std::move(content);
        slot->parent = parent;
        return true;
    }
    ControlBox* const control = AsControl(slot.get());
    if (control && !slot->is(BoxFlag::Dynamic))
        isChanged |= keepPlainValues(*control);
    if (isChanged)
        slot->set(BoxMark::NeedsFormat);
    return isChanged;
}

}

bool MakeDynamicLiteral(BoxDataBox& root)
{
    return makeContentLiteral(root);
}
