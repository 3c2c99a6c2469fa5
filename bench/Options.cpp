// bench on values
// Reading options and laying styles over one another, as every box does at every layout, and what start-up
// costs.
#include "Bench.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/Values/OptionValueTable.h"

#include <memory>
#include <unordered_map>
#include <vector>

namespace {

using Option = StyleOption;

std::vector<CellStyle*> makeStyles(int count)
{
    std::vector<CellStyle*> styles;
    for (int i = 0; i < count; ++i)
        styles.push_back(SetCellStyleInt(GetBaseCellStyle(), Option::ScriptMinSize, i * 16));
    return styles;
}

// The plainest way to hold the same: a record behind a pointer.
struct PlainOptions
{
    int before[16];
    int scriptMinSize;
};
struct PlainStyle
{
    int before[8];
    PlainOptions const* options;
};

void measureReading()
{
    // As many as a page has: both sides stay in the nearest cache.
    const std::vector<CellStyle*> styles = makeStyles(16);
    constexpr int rounds = 64;
    std::vector<std::unique_ptr<PlainOptions>> options;
    std::vector<std::unique_ptr<PlainStyle>> plain;
    for (std::size_t i = 0; i < styles.size(); ++i) {
        options.push_back(std::make_unique<PlainOptions>(PlainOptions{{}, int(i) * 16}));
        plain.push_back(std::make_unique<PlainStyle>(PlainStyle{{}, options.back().get()}));
    }
    bench::compare(
        "read an option of a style, and a field behind two pointers", 1.3,
        [&] {
            for (int round = 0; round < rounds; ++round)
                for (CellStyle const* style : styles)
                    bench::keep(GetCellStyleInt(style, Option::ScriptMinSize));
        },
        [&] {
            for (int round = 0; round < rounds; ++round)
                for (auto const& style : plain)
                    bench::keep(style->options->scriptMinSize);
        },
        double(rounds) * double(styles.size()));
}

struct StylePair
{
    CellStyle* base;
    CellStyle* overlay;

    friend bool operator==(StylePair const&, StylePair const&) = default;
};
struct StylePairHash
{
    std::size_t operator()(StylePair const& pair) const
    {
        return std::hash<CellStyle*>()(pair.base) * 9 + std::hash<CellStyle*>()(pair.overlay);
    }
};

void measureCombining()
{
    const std::vector<CellStyle*> styles = makeStyles(512);
    CellStyle* const overlay =
        SetCellStyleBool(CellStyleWithNothingSet(GetBaseCellStyle()), Option::Editable, false);
    EvaluationContext context;
    std::unordered_map<StylePair, CellStyle*, StylePairHash> known;
    for (CellStyle* style : styles)
        known[{style, overlay}] = overlay;
    const auto combine = [&] {
        for (CellStyle* style : styles)
            bench::keep(
                CombineCellStyles(&context, style, overlay, nullptr, StyleCombination::NoValues, true));
    };
    combine();
    bench::compare(
        "combine styles again, and std::unordered_map", 1.8, combine,
        [&] {
            for (CellStyle* style : styles)
                bench::keep(known.find({style, overlay})->second);
        },
        double(styles.size()));
    bench::compare(
        "change the size of a font again, and std::unordered_map", 2,
        [&] {
            for (int i = 0; i < 512; ++i)
                bench::keep(SetFontSize(GetDefaultFont(), 160 + 16 * (i % 4)));
        },
        [&] {
            for (CellStyle* style : styles)
                bench::keep(known.find({style, overlay})->second);
        },
        512);
}

// Cells differ in a few options, such as their change times.
void measureMemory()
{
    constexpr int cells = 10000;
    const std::size_t before = StyleTablesMemory();
    for (int i = 0; i < cells; ++i)
        bench::keep(SetCellStyleExprUncached(GetBaseCellStyle(), Option::CellChangeTimes,
                                             MakeListExpr({3.4e9 + i}).get(), true));
    bench::limit("bytes for a cell with change times of its own",
                 double(StyleTablesMemory() - before) / cells, 600, "bytes");
    SweepCellStyles();
}

}

int main()
{
    const auto start = std::chrono::steady_clock::now();
    InitCellStyles();
    for (int option = 1; option < CommandOrOptionCount; ++option)
        bench::keep(DefaultOptionValue(CommandOrOption(option)));
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    bench::limit("make the command table, the first styles and every default", seconds * 1000, 15, "ms");
    bench::limit("held by the tables of styles", double(StyleTablesMemory()) / (1 << 20), 8, "MB");
    measureReading();
    measureCombining();
    measureMemory();
}
