// Options whose values are styles: a name, rules, graphics directives, or a list of these, one over the
// other.
#pragma once

#include "Foundation/Temporarily.h"
#include "Options/CellStyle.h"
#include "Options/Place.h"

class Notebook;
struct Cell;

struct NamedStyleRequest
{
    Place place{};
    char const* name = nullptr;
    bool withFurtherNames = false; // the cell's other style names are laid over the first
    bool useEnvironment = true;
    bool inherit = false; // over the notebook's style, not the base style
};

// Who knows the styles that have names.
class NamedStyles
{
public:
    virtual ~NamedStyles() = default;

    // Null when there is none of that name.
    virtual CellStyle* getNamedCellStyle(NamedStyleRequest const&) const { return nullptr; }
    // Another number for other definitions in force there.
    virtual std::uint64_t definitionsFor(Notebook*) const { return 0; }
    // Whether a notebook's styles are those for dark pages, which LightStylesScope puts aside.
    virtual bool areForDarkPages(Notebook*) const { return false; }
};
void SetNamedStyles(NamedStyles const* styles);
bool HasStylesForDarkPages(Notebook* notebook);

// What is laid out in the block stands on a ground of its own: on a light one styles are those for light
// pages, whatever the notebook's page is like.
class LightStylesScope
{
public:
    explicit LightStylesScope(bool isOn);

    static bool isActive();

private:
    Temporarily<bool> const setting;
};
CellStyle* GetNamedCellStyle(NamedStyleRequest const& request);

// Folds a graphics directive into a style; false when the expression is none.
using DirectiveReader = bool (*)(ExprObject const* directive, CellStyle*& style);
void SetDirectiveReader(DirectiveReader reader);
bool AddDirectiveToStyle(ExprObject const* directive, CellStyle*& style);

constexpr int WholeStyleValue = -1;
// With the number of a side added, from below clockwise: a frame's styles are {{left, right}, {below,
// above}}, one for each direction, or one for each side.
constexpr int FrameSideStyle = 4;
// The style that the value names or spells out, kept in the value; the default when it names none. A value
// for several axes or sides is read by index. Without a notebook, that of the current context serves.
CellStyle* StyleFromOptionValue(OptionValue const* value, Notebook* notebook = nullptr,
                                CellStyle* defaultStyle = nullptr, int index = WholeStyleValue);
// The same for an expression that no value holds.
CellStyle* StyleFromExpr(ExprObject const* expression, Notebook* notebook, CellStyle* defaultStyle = nullptr);

// The styles kept in values are not used again.
void ForgetOptionStyles();
