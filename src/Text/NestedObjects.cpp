#include "Text/NestedObjects.h"

#include "Text/FormatRuns.h"

#include <algorithm>

namespace {

class Nesting
{
public:
    Nesting() { ++depth; }
    ~Nesting() { --depth; }
    Nesting(Nesting const&) = delete;
    Nesting& operator=(Nesting const&) = delete;

    bool isTooDeep() const
    {
        constexpr int deepest = 100;
        return depth > deepest;
    }

private:
    static inline int depth = 0;
};

}

TextObjectMetrics MeasureObject(TextObjectPlace const& place)
{
    constexpr FixCoord largest = UnboundedWidth - 1;
    const Nesting nesting;
    if (nesting.isTooDeep())
        return {};
    const TextObjectMetrics metrics = place.run.object->metrics(place);
    return {std::clamp(metrics.width, 0, largest), std::clamp(metrics.ascent, -largest, largest),
            std::clamp(metrics.descent, -largest, largest)};
}

void DrawObject(NGraphics& graphics, TextObjectPlace const& place, NPoint baseline, bool fillsBackground,
                FixCoord above, FixCoord below)
{
    const Nesting nesting;
    if (!nesting.isTooDeep())
        place.run.object->draw(graphics, place, baseline, fillsBackground, above, below);
}
