#include "Menus/MenuSpecification.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/ResourceExpressions.h"
#include "Support/Documents.h"

#include <gtest/gtest.h>
#include <map>

namespace {

using Kind = MenuSpecification::Kind;

int countItems(ExprObject const& expression)
{
    int count = expression.hasHead("Item") || expression.hasHead("MenuList");
    for (int i = 1; i <= expression.length(); ++i)
        count += countItems(*expression.part(i));
    return count;
}

int countItems(MenuSpecification const& menu)
{
    int count = menu.kind == Kind::Item || menu.kind == Kind::List;
    for (MenuSpecification const& item : menu.items)
        count += countItems(item);
    return count;
}

void collectKeys(MenuSpecification const& menu, std::multimap<std::string, std::string>& titles)
{
    if (!menu.key.isEmpty())
        titles.emplace(ToUTF8(menu.key.view()), ToUTF8(menu.title.view()));
    for (MenuSpecification const& item : menu.items)
        collectKeys(item, titles);
}

std::string outline(MenuSpecification const& menu)
{
    std::string text = ToUTF8(menu.title.view());
    if (menu.kind == Kind::Delimiter)
        return "-";
    if (menu.kind == Kind::List)
        return "...";
    if (menu.kind == Kind::Item)
        return text;
    text += "(";
    for (MenuSpecification const& item : menu.items)
        text += (text.ends_with('(') ? "" : " ") + outline(item);
    return text + ")";
}

}

TEST(MenuSpecification, UnderstandsEveryItemOfTheProgram)
{
    const ExprRef setup = GetResourceExpression(TextResource::MenuSetup);
    const std::optional<MenuSpecification> menu = ReadMenuSpecification(setup.get());
    ASSERT_TRUE(menu);
    EXPECT_GT(countItems(*menu), 100);
    EXPECT_EQ(countItems(*menu), countItems(*setup));

    std::multimap<std::string, std::string> titles;
    collectKeys(*menu, titles);
    for (auto const& [key, title] : titles)
        EXPECT_EQ(titles.count(key), 1U) << key << " is also the key of " << title;
}

TEST(MenuSpecification, LeavesOutWhatCannotBeRead)
{
    struct
    {
        char const* text;
        char const* read;
    } const cases[] = {
        {R"(Menu["M", {Item["New", "New"], Delimiter, MenuList["NotebooksMenu"]}])", "M(New - ...)"},
        {R"(Menu["M", {Menu["Inner", {Item["Save", "Save"]}], Menu["Empty", {}]}])",
         "M(Inner(Save) Empty())"},
        {R"(Menu["M", {Item["None", "NoSuchCommand"], Item["Bare"], 5, Item["Save", "Save"]}])", "M(Save)"},
        {R"(Menu["M", {Menu[7, {}], Menu["Bad", 7], Item["Save", "Save"]}])", "M(Save)"},
        {R"(Menu["M", 7])", ""},
        {R"(Item["New", "New"])", ""},
    };
    for (auto const& one : cases) {
        const std::optional<MenuSpecification> menu =
            ReadMenuSpecification(ParseStringToExpr(one.text).get());
        EXPECT_EQ(menu ? outline(*menu) : "", one.read) << one.text;
    }
    EXPECT_FALSE(ReadMenuSpecification(nullptr));
}
