#include "Boxes/Inspection/DefaultSheet.h"

#include "Boxes/BoxesAlone.h"
#include "Foundation/Everlasting.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/NotebookStyles.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Resources/ResourceMessageServices.h"

namespace {

class DefaultSheet : public StyledNotebooks, public BoxesAlone
{
public:
    DefaultSheet() : styles(*this) {}

    StyleSheet* styleSheet(Notebook*) const override { return &BuiltInStyleSheet(); }
    CellStyle* namedStyle(Place const&, char const* name) const override
    {
        return BuiltInStyleSheet().namedValues(name, nullptr);
    }

    SheetStyles const styles;
    ResourceMessageServices const messages; // boxes keep those about themselves
};

DefaultSheet& defaultSheet()
{
    static Everlasting<DefaultSheet> only;
    return *only;
}

CellStyle* laidOver(CellStyle* style, char const* name)
{
    return CombineCellStyles(nullptr, style, defaultSheet().namedStyle({}, name), nullptr,
                             StyleCombination::BothValues, true);
}

}

void UseDefaultSheet()
{
    SetNamedStyles(&defaultSheet().styles);
    SetCellServices(&defaultSheet());
    SetMessageServices(&defaultSheet().messages);
}

CellStyle* DefaultSheetStyle(char const* cell, char const* form)
{
    return laidOver(laidOver(laidOver(RootCellStyle(), "Notebook"), cell), form);
}
