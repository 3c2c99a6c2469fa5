// bench on contents
// A table of 1,000 rows and 20 columns: laid out, laid out again, and with one item changed. All that must
// cost as much for each item as in a small table, or next to nothing.
#include "Bench.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Contents/InitContents.h"
#include "Editing/EditReport.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Memory.h"
#include "Layout/Grids/GridBox.h"
#include "Platform/Application.h"
#include "Support/Folders.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

constexpr int ColumnCount = 20;

BoxSlot makeTable(int rows, int columns)
{
    std::vector<BoxSlot> items;
    for (int i = 0; i < rows * columns; ++i) {
        std::u16string text = u"item";
        text += char16_t(u'a' + i % 26);
        items.push_back(BasicBox::create(text, SymbolLexicalClass));
    }
    return MakeGridBox(items, columns);
}

// For one item, the table new each time.
double secondsToLayOut(int rows, CellStyle* style)
{
    double best = 1e300;
    for (int i = 0; i < 10; ++i) {
        BoxSlot table = makeTable(rows, ColumnCount);
        const auto layOut = [&] { FormatBox(table, style); };
        best = std::min(best, bench::secondsFor(layOut, 1));
    }
    return best / (rows * ColumnCount);
}

}

int main(int argumentCount, char** arguments)
{
    Application::shared().initialize(argumentCount, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    CellStyle* const style = DefaultSheetStyle("Output", "StandardForm");

    const double small = secondsToLayOut(20, style), large = secondsToLayOut(1000, style);
    bench::printLine("an item of 1,000 x 20 laid out, and one of 20 x 20", bench::durationText(large),
                     bench::durationText(small), large / small, 2);

    const std::size_t before = BytesInUse();
    BoxSlot table = makeTable(1000, ColumnCount);
    FormatBox(table, style);
    bench::limit("bytes for an item of that table", double(BytesInUse() - before) / (1000 * ColumnCount), 200,
                 "bytes");

    const double whole = large * 1000 * ColumnCount;
    const double changed = bench::bestOf(20, [&] {
        table->child(10010)->invalidateFormat();
        FormatBox(table, style);
    });
    bench::printLine("its layout after a change in one item, and the first one", bench::durationText(changed),
                     bench::durationText(whole), changed / whole, 0.5);
    const double typed = bench::bestOf(20, [&] {
        EditReport update({}, nullptr);
        CharacterRange selected;
        BoxSlot letter = BasicBox::create(u"itemz", SymbolLexicalClass, style);
        const int start = table->characterOffsetToChild(10010);
        table->replace(table, start, start + 5, letter, selected, &update);
    });
    bench::printLine("an item replaced by one that fits", bench::durationText(typed),
                     bench::durationText(whole), typed / whole, 0.01);
}
