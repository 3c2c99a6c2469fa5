#include "Options/Styles/OptionRules.h"
#include "Options/CommandNumbers.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"

#include <gtest/gtest.h>

namespace {

std::string rulesOf(sCellStyle const* style, std::vector<NMenuCommand> const& options,
                    OptionRulesRequest const& request = {})
{
    NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w"));
    const int count = WriteOptionRules(style, options, request, {stream.get(), nullptr});
    EXPECT_EQ(count, WriteOptionRules(style, options, request, {}));
    return std::string(CloseNoteStream(stream.release())->text());
}

}

TEST(OptionRules, TellWhatIsAskedFor)
{
    const ExprRef options = ParseStringToExpr("{Editable -> False, HyphenationOptions -> "
                                              "{\"HyphenationCharacter\" -> \"~\"}}");
    ExprObject const* const list = options.get();
    sCellStyle const* const style =
        ReadCellStyleFromExprs(std::span(&list, 1), CellStyleWithoutValues(GetBaseCellStyle()));
    const std::vector<NMenuCommand> asked = {NMenuCommand::Editable, NMenuCommand::Selectable,
                                             NMenuCommand::HyphenationOptions, NMenuCommand::CellTags};
    EXPECT_EQ(rulesOf(style, asked),
              "Editable->False,\nHyphenationOptions->{\"HyphenationCharacter\"->\"~\"},\nCellTags->{}");
    OptionRulesRequest request;
    request.onlySet = false;
    EXPECT_EQ(rulesOf(style, {NMenuCommand::Selectable}, request), "Selectable->True");
    request.withNames = false;
    EXPECT_EQ(rulesOf(style, {NMenuCommand::Editable}, request), "False");
}
