// The texts that come with the program name only commands, options and values that there are.
#include "Resources/Console.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"

#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/Dates.h"
#include "Resources/ExpressionCache.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <gtest/gtest.h>

namespace {

class ResourceContents : public testing::Test
{
protected:
    void SetUp() override
    {
        GetStartupDirectories().caches = root.path();
        ASSERT_TRUE(LoadTextResourceIndex({{test::programPath("SystemFiles/FrontEnd/TextResources")}}, true));
    }
    void TearDown() override { DisposeTextResourceIndex(); }

    test::TemporaryDirectory root;
    test::Console console;
};

std::string_view commandName(ExprObject const* command)
{
    ExprObject const* const name = command->isAtom() ? command : command->head();
    return name->isString() ? name->text() : "(no name)";
}

ExprRef menuBar()
{
    return GetResourceExpression(TextResource::MenuSetup);
}

bool holdsMenu(ExprObject const* menu, std::string_view name)
{
    for (int i = 1; i <= menu->part(2)->length(); ++i)
        if (ExprObject const* const item = menu->part(2, i);
            item->isCallOf("Menu", 2) && (item->part(1)->text() == name || holdsMenu(item, name)))
            return true;
    return false;
}

void expectMenu(ExprObject const* menu)
{
    if (menu->isCallOf("Menu", 1)) { // stands for one of the menu bar
        EXPECT_TRUE(holdsMenu(menuBar().get(), menu->part(1)->text())) << menu->debugPrint();
        return;
    }
    ASSERT_TRUE(menu->isCallOf("Menu", 2)) << menu->debugPrint();
    ASSERT_TRUE(menu->part(1)->isString() && menu->part(2)->isList());
    for (int i = 1; i <= menu->part(2)->length(); ++i) {
        ExprObject const* const item = menu->part(2, i);
        if (item->hasHead("Menu")) {
            expectMenu(item);
        } else if (item->hasHead("Item")) {
            EXPECT_NE(CommandNumberFromName(commandName(item->part(2))), CommandOrOption::None)
                << item->debugPrint();
        } else {
            EXPECT_TRUE(item->hasHead("MenuList") || item->isSymbol()) << item->debugPrint();
        }
    }
}

void expectKeys(ExprObject const* rules, int first)
{
    for (int i = first; i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (!rule->isRule()) {
            expectKeys(rule, 2);
            continue;
        }
        ExprObject const* const commands = rule->part(2);
        for (int j = 1; j <= (commands->isList() ? commands->length() : 1); ++j) {
            ExprObject const* const command = commands->isList() ? commands->part(j) : commands;
            EXPECT_NE(CommandNumberFromName(commandName(command)), CommandOrOption::None)
                << rule->debugPrint();
        }
    }
}

// Options from some part on, as those of a cell or notebook.
void expectOptions(ExprObject const* owner, int first, test::Console const& console)
{
    for (int i = first; i <= owner->length(); ++i) {
        ExprObject const* const rule = owner->part(i);
        ReadCellStyleFromExprs(std::span(&rule, 1), GetBaseCellStyle());
        EXPECT_TRUE(console.texts.empty()) << rule->debugPrint() << ": " << console.texts.front();
        console.texts.clear();
    }
}

}

TEST_F(ResourceContents, ExpressionsCanBeRead)
{
    for (TextResource resource : {TextResource::HelpBrowserSetup, TextResource::TokenTranslationDictionary,
                                  TextResource::FEExpressions, TextResource::CommonFrontEndInit,
                                  TextResource::DefaultFrontEndInit, TextResource::MonthNames,
                                  TextResource::debuggerStackNotebook, TextResource::builtInStyleDefinitions})
        EXPECT_TRUE(GetResourceExpression(resource)) << TextResourceName(int(resource));
    EXPECT_EQ(*GetResourceMapString("StandardForm"), "Standard Form");
    EXPECT_EQ(*GetResourceMapString("\"StandardForm\""), "Standard Form");
    EXPECT_EQ(GetResourceMapString("\""), nullptr);
}

TEST_F(ResourceContents, MenusAndKeysNameCommands)
{
    for (TextResource menu :
         {TextResource::MenuSetup, TextResource::ContextMenuSetup, TextResource::SystemMenuSetup})
        expectMenu(GetResourceExpression(menu).get());
    expectKeys(GetResourceExpression(TextResource::KeyEventTranslations).get(), 1);
}

TEST_F(ResourceContents, StyleSheetsSetOptionsThatThereAre)
{
    for (char const* name : {"Default.nb", "Package.nb", "Notepad.nb"}) {
        const std::string text =
            test::readFile(test::programPath("SystemFiles/FrontEnd/StyleSheets/") + name);
        const ExprRef sheet = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
        ASSERT_TRUE(sheet && sheet->isCallOf("Notebook")) << name;
        for (int i = 1; i <= sheet->part(1)->length(); ++i)
            expectOptions(sheet->part(1, i), 2, console);
        expectOptions(sheet.get(), 2, console);
    }
}

TEST_F(ResourceContents, DatesAreLaidOutByTheirFormats)
{
    const DateParts date = DatePartsOfDay(2008, 3, 13);
    EXPECT_EQ(date.weekday, 5);
    EXPECT_EQ(FormatDate(TextResource::versionDateFormat, date), "March 13, 2008");
    EXPECT_EQ(FormatDate(TextResource::documentDateFormat, date), "2008-3-13");
    EXPECT_EQ(FormatDate(TextResource::MonthNames, date).substr(0, 7), "January");
}

TEST_F(ResourceContents, ExpressionsComeFromTheirCacheAtTheNextStart)
{
    const ExprRef parsed = GetResourceExpression(TextResource::MenuSetup);
    ASSERT_TRUE(LoadTextResourceIndex({{test::programPath("SystemFiles/FrontEnd/TextResources")}}, true));
    EXPECT_EQ(GetResourceExpression(TextResource::MenuSetup), parsed);
    int caches = 0;
    for (auto const& entry : std::filesystem::recursive_directory_iterator(root.path()))
        caches += entry.path().extension() == ".ml";
    EXPECT_EQ(caches, 1);
}

TEST_F(ResourceContents, DamagedCachesAreMadeAnew)
{
    const std::vector<std::string> texts = {test::programPath("SystemFiles/FrontEnd/TextResources")};
    const ExprRef parsed = GetResourceExpression(TextResource::MenuSetup);
    std::string cache;
    for (auto const& entry : std::filesystem::recursive_directory_iterator(root.path()))
        if (entry.path().extension() == ".ml")
            cache = std::filesystem::relative(entry.path(), root.path()).string();
    const std::string intact = test::readFile(root / cache);
    std::vector<std::string> damaged = {"", intact.substr(0, intact.size() / 2), intact + "x"};
    for (std::size_t at = 0; at < intact.size(); at += intact.size() / 40) {
        damaged.push_back(intact);
        damaged.back()[at] ^= 4;
    }
    for (std::string const& content : damaged) {
        root.write(cache, content);
        ASSERT_TRUE(LoadTextResourceIndex({texts}, true));
        EXPECT_EQ(GetResourceExpression(TextResource::MenuSetup), parsed);
        EXPECT_EQ(test::readFile(root / cache), intact);
    }
}

TEST_F(ResourceContents, PostScriptOfOldPicturesRunsOnAPrinter)
{
    const auto text = [](TextResource resource) {
        return GetTextResourceString(resource, TextResourceForm::Raw);
    };
    const std::string document =
        "%!\n" + text(TextResource::FrontEndPostScriptDefinitions) +
        text(TextResource::MacintoshRomanEncoding) + text(TextResource::fontReencodingProcedures) +
        "20 dict begin\n" + text(TextResource::KernelPostScriptDefinitions) +
        "/Courier /Courier-Q QISOfy 10 /Courier-Q Qsf 0 0 300 200 rectclip\n"
        "QuorPictureStart 0 1 0 1 [[0 0 -9 0] [10 0 0 0] [0 0 0 0] [10 5 0 0]] QuorScale\n"
        "0.5 Qabswid 0 0 m 10 5 L Qistroke 5 0 L Qfstroke 5 2 Qdot [(a label)] 5 2 0 0 Qshowa\n"
        "1 1 4 4 QuorSubStart [[0 0 0 0] [1 1 0 0]] Qscale 0 0 1 0 1 1 0 1 Qetetra QuorSubEnd\n"
        "QuorPictureEnd count 0 ne { /leftovers cvx exec } if\n" +
        text(TextResource::KernelPostScriptDefinitionsTrailer) + "end showpage\n";
    const std::string command = "gs -q -dNOPAUSE -dBATCH -dSAFER -sDEVICE=bbox " +
                                root.write("page.ps", document) + " > " + (root / "output") + " 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0) << test::readFile(root / "output");
    EXPECT_EQ(test::readFile(root / "output").substr(0, 27), "%%BoundingBox: 8 0 301 201\n");
}
