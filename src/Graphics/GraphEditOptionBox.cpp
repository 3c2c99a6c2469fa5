#include "Graphics/GraphEditOptionBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/FormatInfo.h"

bool GraphEditOptionBox::isEmpty() const
{
    return child()->is(BoxTypeNumber::DummyPrimitiveBox);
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
