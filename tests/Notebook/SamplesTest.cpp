// The notebooks that show everything of a kind.
#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Support/FirstBox.h"
#include "Support/Fixtures.h"
#include "Support/Folders.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <set>

namespace {

std::set<std::string> typesIn(Cell& cell)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    std::set<std::string> names;
    if (BoxDataBox* const root = scope.shown().boxTree())
        for (Box* box = root; box; box = test::nextBox(box))
            names.insert(box->type().name);
    return names;
}

struct Sample
{
    char const* file;
    std::set<std::string> types;
};

class SampleNotebook : public testing::TestWithParam<Sample>
{};

TEST_P(SampleNotebook, ShowsThemAll)
{
    auto const& [file, types] = GetParam();
    const std::string text = test::readFile(test::sourcePath("resources/Samples/" + std::string(file)));
    const auto notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(text), ContentOrigin::ofUser());
    std::set<std::string> shown;
    for (Cell& cell : notebook->cells)
        shown.merge(typesIn(cell));
    EXPECT_FALSE(shown.contains("ErrorBox"));
    EXPECT_FALSE(shown.contains("GraphEditErrorBox"));
    for (std::string const& type : types)
        EXPECT_TRUE(shown.contains(type)) << type;
}

const Sample samples[] = {
    {"Controls.nb",
     {"SliderBox", "Slider2DBox", "AnimatorBox", "ProgressIndicatorBox", "SetterBox", "RadioButtonBox",
      "PopupMenuBox", "TogglerBox", "CheckboxBox", "OpenerBox", "ButtonBox", "PanelBox", "ColorSetterBox",
      "InputFieldBox", "TabViewBox", "LocatorPaneBox"}},
    {"Graphics.nb",
     {"GraphicsBox", "PointBox", "LineBox", "ArrowBox", "PolygonBox", "CircleBox", "DiskBox", "RectangleBox",
      "RasterBox", "InsetBox", "GeometricTransformationBox", "AxesBox", "FrameOptionBox", "GridLinesBox",
      "PlotLabelBox"}},
    {"Graphics3D.nb",
     {"Graphics3DBox", "Point3DBox", "Line3DBox", "Polygon3DBox", "SphereBox", "CuboidBox", "CylinderBox",
      "GraphicsComplex3DBox", "GraphicsGroup3DBox", "GeometricTransformation3DBox", "Text3DBox", "Axes3DBox",
      "FaceGridsBox", "PlotLabelBox", "PrologBox", "EpilogBox"}},
};

INSTANTIATE_TEST_SUITE_P(Notebook, SampleNotebook, testing::ValuesIn(samples), [](auto const& info) {
    const std::string file = info.param.file;
    return file.substr(0, file.find('.'));
});

}
