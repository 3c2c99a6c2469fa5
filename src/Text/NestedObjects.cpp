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
    TextObjectMetrics metrics = place.run.object->metrics(place);
    metrics.width = std::clamp(metrics.width, 0, largest);
    metrics.ascent = std::clamp(metrics.ascent, -largest, largest);
    metrics.descent = std::clamp(metrics.descent, -largest, largest);
    return metrics;
}

void DrawObject(Graphics& graphics, TextObjectPlace const& place, Point baseline, bool fillsBackground,
                FixCoord above, FixCoord below)
{
    const Nesting nesting;
    if (!nesting.isTooDeep())
        place.run.object->draw(graphics, place, baseline, fillsBackground, above, below);
}
