// The sample with every control.
#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Support/Fixtures.h"
#include "Support/Folders.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <set>

namespace {

std::set<std::string> typesIn(cellRecord& cell)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    std::set<std::string> names;
    if (BoxDataBox* const root = scope.shown().boxTree())
        for (Box* box = root; box; box = BoxNextInTree(box))
            names.insert(box->type().name);
    return names;
}

TEST(ControlsSample, ShowsThemAll)
{
    test::loadDocuments();
    const std::string text = test::readFile(test::sourcePath("resources/Samples/Controls.nb"));
    const auto notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, FERef<StoredText>::make(text));
    std::set<std::string> shown;
    for (cellRecord& cell : notebook->cells)
        shown.merge(typesIn(cell));
    EXPECT_FALSE(shown.contains("ErrorBox"));
    for (char const* const control :
         {"SliderBox", "Slider2DBox", "AnimatorBox", "ProgressIndicatorBox", "SetterBox", "RadioButtonBox",
          "PopupMenuBox", "TogglerBox", "CheckboxBox", "OpenerBox", "ButtonBox", "PanelBox", "ColorSetterBox",
          "InputFieldBox", "TabViewBox", "LocatorPaneBox"})
        EXPECT_TRUE(shown.contains(control)) << control;
}

}
