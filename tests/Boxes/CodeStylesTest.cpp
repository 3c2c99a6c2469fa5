// What tokens in code are styled as, by the reasons that they record.
#include "Boxes/FormatPass.h"
#include "Boxes/FunctionInfo.h"
#include "Boxes/NoKernels.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <gtest/gtest.h>
#include <map>

namespace {

// A kernel that knows a few functions.
class KnownFunctions final : public NoKernels
{
public:
    KnownFunctions()
    {
        for (char const* const name :
             {"Module", "Function", "Compile", "DynamicModule", "Block", "x", "y", "f"})
            add(name, 0, ArgumentTemplate::Unlimited);
        FunctionInfo& table = add("Table", 2, ArgumentTemplate::Unlimited);
        table.scoping = ScopingKind::Dynamic;
        table.variableKind = VariableKind::Iterator;
        table.variableFirst = 2;
        FunctionInfo& plot = add("Plot", 2, ArgumentTemplate::Unlimited);
        plot.optionNames = {InternText("PlotRange")};
        plot.drawsAsSideEffect = true;
        add("If", 2, 4).tests = {1, 1};
        add("Sin", 1, 1);
        SetEvaluationServices(this);
    }
    ~KnownFunctions() override { SetEvaluationServices(nullptr); }

    FunctionInfo const* functionInfo(EvaluationContext const&, std::string_view name, bool*) const override
    {
        const auto found = functions.find(name);
        return found == functions.end() ? nullptr : &found->second;
    }
    bool hasSymbols(EvaluationContext const&) const override { return true; }

private:
    FunctionInfo& add(char const* name, int minimum, int maximum)
    {
        FunctionInfo& info = functions[name];
        info.name = InternText(name);
        info.isKnown = true;
        info.arguments.minimum = minimum;
        info.arguments.maximum = maximum;
        const int patterns = maximum == ArgumentTemplate::Unlimited ? minimum : maximum;
        info.arguments.patterns.resize(std::size_t(patterns));
        return info;
    }

    std::map<std::string, FunctionInfo, std::less<>> functions;
};

void appendReasons(std::string& text, Box const& box)
{
    if (box.children().empty()) {
        const int reason = GetCellStyleInteger(box.resolvedStyle, StyleOption::AutoStyleReason);
        const std::string_view name = reason ? TextResourceName(reason) : "";
        if (!name.empty())
            text += ToUTF8(box.characters()) + ":" +
                    std::string(name.substr(std::string_view("autoStyleReason").size())) + " ";
        return;
    }
    for (BoxSlot const& child : box.children())
        appendReasons(text, *child);
}

std::string reasonsIn(std::u16string_view code)
{
    CellStyle* style = GetBaseCellStyle();
    for (const StyleOption option :
         {StyleOption::ShowSyntaxStyles, StyleOption::ShowAutoStyles, StyleOption::ShowStringCharacters})
        style = SetCellStyleBool(style, option, true);
    style = SetCellStyleString(style, StyleOption::LanguageCategory, InternText("Quorvelline"));
    const KnownFunctions functions;
    BoxSlot box = TokenizeAndCreate(code, style);
    FormatPass info;
    info.handed.code.recordsReasons = true;
    box->format(box, style, 0, &info);
    std::string text;
    appendReasons(text, *box);
    return text;
}

TEST(CodeStyles, TellNamesByTheirScopes)
{
    EXPECT_EQ(reasonsIn(u"x+z"), "z:UndefinedSymbol ");
    EXPECT_EQ(reasonsIn(u"f[x_]:=x+y"), "x_:PatternVariable x:PatternVariable ");
    EXPECT_EQ(reasonsIn(u"Module[{a,b=y},a+b+y]"),
              "a:LocalVariable b:LocalVariable a:LocalVariable b:LocalVariable ");
    EXPECT_EQ(reasonsIn(u"Table[i^2,{i,10}]"), "i:FunctionLocalVariable i:FunctionLocalVariable ");
    EXPECT_EQ(reasonsIn(u"#+1&"), "#:PatternVariable ");
    EXPECT_EQ(reasonsIn(u"#+1"), "#:SyntaxError ");
    EXPECT_EQ(reasonsIn(u"Function[{t},t+1]"), "t:PatternVariable t:PatternVariable ");
    EXPECT_EQ(reasonsIn(u"Module[{a},Module[{a},a]]"),
              "a:LocalVariable a:LocalScopeConflict a:LocalScopeConflict ");
    EXPECT_EQ(reasonsIn(u"x_/;x>0"), "x_:PatternVariable x:PatternVariable ");
    EXPECT_EQ(reasonsIn(u"{x_->y,x}"), "x_:PatternVariable ");
}

TEST(CodeStyles, TellMistakes)
{
    EXPECT_EQ(reasonsIn(u"x+"), "+:SyntaxError ");
    EXPECT_EQ(reasonsIn(u"(x"), "(:SyntaxError ");
    EXPECT_EQ(reasonsIn(u"If[x=1,y,y]"), "=:UnwantedAssignment ");
    EXPECT_EQ(reasonsIn(u"Sin[x,y]"), ",:ExcessArgument y:ExcessArgument ");
    EXPECT_EQ(reasonsIn(u"Plot[x,y,PlotRange->x]"), "");
    EXPECT_EQ(reasonsIn(u"Plot[x,y,Range->x]"), "Range:UnknownOption ");
    EXPECT_EQ(reasonsIn(u"x y)"), "):SyntaxError ");
    EXPECT_EQ(reasonsIn(u"x;y+"), "+:SyntaxError ");
}

}
