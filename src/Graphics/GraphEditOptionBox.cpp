#include "Graphics/GraphEditOptionBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/FormatInfo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphEditRootBox.h"

bool GraphEditOptionBox::isEmpty() const
{
    return child()->is(BoxTypeNumber::DummyPrimitiveBox);
}

GraphEditRootBox& GraphEditOptionBox::graphic() const
{
    return static_cast<GraphEditRootBox&>(*parent);
}

void GraphEditOptionBox::setContent(BoxSlot content, FormatInfo& info)
{
    if (!content)
        content = CreateBox(BoxTypeNumber::DummyPrimitiveBox, {});
    if (BoxesEqual(child(), content.get(), true))
        return;
    info.replacedBoxes.push_back(std::move(slots[0]));
    setChild(0, std::move(content));
    set(BoxMark::NeedsFormat);
}

bool GraphEditOptionBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement,
                                 CharacterRange& selected, UpdateInfo* update)
{
    if (isEditable()) {
        child()->replace(slots[0], left, right, replacement, selected, update);
        if (!child())
            setChild(0, CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}));
        child()->parent = this;
        recomputeFlags();
        return true;
    }
    if (is(BoxTypeNumber::AxesBox))
        ReportErrorToKernel(TextResource::GEOperationNotPermitted);
    selected = {left, 0};
    return true;
}
