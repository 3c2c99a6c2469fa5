#include "Application/Scripting/ScriptingObjects.h"
#include "Notebook/View/NotebookWindow.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

BusValue get(BusObject object, std::string_view property)
{
    ExposedObject const* const found = FindScriptingObject(object);
    return found ? GetScriptingProperty(*found, property) : BusError::NoSuchObject;
}
BusValue set(BusObject object, std::string_view property, BusValue const& value)
{
    return SetScriptingProperty(*FindScriptingObject(object), property, value);
}

BusObject findOption(BusObject container, std::string const& name)
{
    const auto options = ScriptingElements(*FindScriptingObject(container), "option");
    for (ExposedObject const& option : *options)
        if (GetScriptingProperty(option, "name") == BusValue(name))
            return NumberOf(option);
    return {};
}

}

TEST(Scripting, ShowsNotebooksAndSetsTheirOptions)
{
    LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Words", "Text"], Cell["More", "Title"])");
    auto window = CountedRef<NotebookWindow>::make(*notebook);
    const BusObject document = NumberOf(ExposedObject::of(*notebook));
    EXPECT_EQ(document, NumberOf(ExposedObject::of(*notebook)));
    EXPECT_EQ(get(document, "window"), BusValue(NumberOf(ExposedObject::of(*window))));
    EXPECT_EQ(get(document, "imod"), BusValue(false));
    EXPECT_EQ(set(document, "is modified", true), BusValue(BusError::ReadOnly));
    EXPECT_EQ(get(document, "nonsense"), BusValue(BusError::NoSuchProperty));

    const auto cells = ScriptingElements(*FindScriptingObject(document), "cell");
    ASSERT_EQ(cells->size(), 2U);
    EXPECT_EQ(GetScriptingProperty(cells->back(), "style name"), BusValue(std::string("Title")));
    EXPECT_FALSE(ScriptingElements(cells->back(), "cell"));

    const BusObject size = findOption(document, "Magnification"),
                    actions = findOption(document, "NotebookEventActions");
    EXPECT_EQ(set(size, "value", std::string("1.5")), BusValue());
    EXPECT_EQ(get(size, "value"), BusValue(std::string("1.5")));
    EXPECT_EQ(get(findOption({}, "Magnification"), "value"), BusValue(std::string("1.")));
    for (std::string const other : {"True", "{1, 2", "\"large\""})
        EXPECT_EQ(set(size, "value", other), BusValue(BusError::BadValue)) << other;
    EXPECT_EQ(get(size, "value"), BusValue(std::string("1.5")));
    // Nothing that another program sends is ever run.
    EXPECT_EQ(set(size, "value", std::string("Dynamic[Quit[]]")), BusValue(BusError::BadValue));
    EXPECT_EQ(set(actions, "value", std::string("{}")), BusValue(BusError::BadValue));

    const BusObject group = findOption(document, "PrivateNotebookOptions");
    EXPECT_EQ(set(group, "value", std::string(R"({"FileOutlineCache" -> False})")), BusValue());
    EXPECT_EQ(get(findOption(document, "PrivateNotebookOptionsFileOutlineCache"), "value"),
              BusValue(std::string("False")));
    for (std::string const other : {"False", R"({"FileOutlineCache" -> 3})", R"({"Nonsense" -> True})"})
        EXPECT_EQ(set(group, "value", other), BusValue(BusError::BadValue)) << other;
    const BusValue rules = get(group, "value");
    EXPECT_NE(std::get<std::string>(rules).find(R"("FileOutlineCache"->False)"), std::string::npos)
        << std::get<std::string>(rules);

    window = nullptr;
    notebook = nullptr;
    EXPECT_EQ(get(document, "name"), BusValue(BusError::NoSuchObject));
    EXPECT_EQ(get(size, "value"), BusValue(BusError::NoSuchObject));
}
