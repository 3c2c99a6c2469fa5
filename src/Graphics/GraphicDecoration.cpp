#include "Graphics/GraphicDecoration.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CompareBoxes.h"
#include "Boxes/FormatPass.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicRoot.h"

bool GraphicDecoration::isEmpty() const
{
    return child()->is(BoxTypeNumber::DummyPrimitiveBox);
}

GraphicRoot& GraphicDecoration::graphic() const
{
    return static_cast<GraphicRoot&>(*parent);
}

void GraphicDecoration::setContent(BoxSlot content, FormatPass& info)
{
    if (!content)
        content = CreateBox(BoxTypeNumber::DummyPrimitiveBox, {});
    if (made[0] && AreSameBoxes(*made[0], *content))
        return;
    made[0] = content->clone();
    if (AreSameBoxes(*child(), *content))
        return;
    info.replacedBoxes.push_back(std::move(slots[0]));
    setChild(0, std::move(content));
    set(BoxMark::NeedsFormat);
}

void GraphicDecoration::markStylesInUse() const
{
    ElementWithContent::markStylesInUse();
    if (made[0])
        MarkBoxStylesInUse(*made[0]);
}

bool GraphicDecoration::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                                EditReport* update)
{
    if (isEditable()) {
        child()->replace(slots[0], left, right, replacement, selected, update);
        if (!child())
            setChild(0, CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}));
        child()->parent = this;
        recomputeMarks();
        return true;
    }
    if (is(BoxTypeNumber::AxesBox))
        ReportErrorOfObject(TextResource::GEOperationNotPermitted);
    selected = {left, 0};
    return true;
}
