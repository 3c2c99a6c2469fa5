#include "Resources/FileNameExpressions.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"

#include <gtest/gtest.h>

namespace {

std::string pathOf(std::string const& text, FileNameKind kind = FileNameKind::File)
{
    return FileNameExprToPath(ParseStringToExpr(text).get(), kind);
}

}

TEST(FileNameExpressions, GivePaths)
{
    const std::pair<char const*, char const*> cases[] = {
        {"\"a/b.nb\"", "a/b.nb"},
        {"$TopDirectory", "~~top"},
        {"Global`$PreferencesDirectory", "~~prefs"},
        {"FrontEnd`FileName[{$BaseDirectory, \"Links\"}, \"a.nb\", CharacterEncoding -> \"MacintoshRoman\"]",
         "~~base/Links/a.nb"},
        {"ToFileName[{ParentDirectory[ParentDirectory[$TopDirectory]], \"x\"}]", "~~top/../../x"},
        {"FileName[{ParentDirectory[], \"x\"}, \"y\"]", "../x/y"},
        {"FileName[FileName[{\"/\", \"x\"}], \"y\"]", "/x/y"},
        {"FileName[{$RootDirectory, \"x\", 5}, \"\\:03b1\\:00e9\"]", "/x/\u03b1\u00e9"},
        {"FileName[\"x\"]", ""},
        {"OtherName[{\"x\"}]", ""},
        {"17", ""},
    };
    for (auto const& [text, path] : cases)
        EXPECT_EQ(pathOf(text), path) << text;
    EXPECT_EQ(pathOf("FileName[{$BaseDirectory, \"Links\"}]", FileNameKind::Directory), "~~base/Links/");
    EXPECT_EQ(pathOf("FileName[{\"Links\"}, \"a\"]", FileNameKind::Directory), "Links/a");
}

TEST(FileNameExpressions, AreWrittenWithSymbolsForDirectories)
{
    EXPECT_EQ(ExprToString(FileNameToExpression("/x/a.nb").get()),
              "FrontEnd`FileName[{$RootDirectory, \"x\"}, \"a.nb\", CharacterEncoding->\"UTF-8\"]");
    for (std::string const path : {"x/y/z.nb", "/z.nb", "~~userbase/Palettes/z.nb", "~~top/../../z",
                                   "../../z", "~/z", "x/\u03b1 \"q\"\\.nb"}) {
        EXPECT_EQ(FileNameExprToPath(FileNameToExpression(path).get()), path);
        EXPECT_EQ(FileNameExprToPath(FileNameToExpression(path, FileNameKind::Directory).get()), path);
    }
}
