#include "Dialogs/HeadersAndFooters.h"

#include "Boxes/HarmlessContent.h"
#include "Dialogs/ExpressionField.h"
#include "Export/PageHeaders.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

namespace Item = HeadersAndFootersItem;
using enum StyleOption;

constexpr int SetCount = 4, PartCount = 3;
// Left and right headers, then left and right footers.
constexpr int SetButtons[SetCount] = {Item::LeftPageHeader, Item::RightPageHeader, Item::LeftPageFooter,
                                      Item::RightPageFooter};
constexpr int PartFields[PartCount] = {Item::Left, Item::Center, Item::Right};

ExprRef pageOfPages()
{
    const auto counter = [](char const* name) {
        return MakeFunctionExpr("CounterBox", MakeStringExpr(name));
    };
    return MakeFunctionExpr(
        "Cell", MakeFunctionExpr("TextData", MakeListExpr(MakeStringExpr("Page "), counter("Page"),
                                                          MakeStringExpr(" of "), counter("LastPage"))));
}

constexpr StyleOption Options[] = {PrintingStartingPageNumber,
                                   PrintingOptionsFirstPageHeader,
                                   PrintingOptionsFirstPageFooter,
                                   PrintingOptionsFacingPages,
                                   PrintingOptionsFirstPageFace,
                                   PageHeaderLines,
                                   PageFooterLines,
                                   PageHeaders,
                                   PageFooters};

class HeadersAndFootersDialog final : public NotebookDialog
{
public:
    explicit HeadersAndFootersDialog(Notebook& notebook)
        : NotebookDialog(DialogID::HeadersAndFooters, notebook)
    {}

private:
    struct Set
    {
        std::array<ExprRef, PartCount> parts;
        bool hasLine = false;
    };

    bool fillItems(bool isNew) override
    {
        if (isNew)
            load(DocumentStyle(*notebook));
        editItem(Item::StartingPage);
        return true;
    }

    void load(CellStyle const* style)
    {
        for (int set = 0; set < SetCount; ++set) {
            const int side = set % 2;
            const ExprRef parts = PageItemsOf(*notebook, style, set < 2 ? PageHeaders : PageFooters);
            for (int part = 0; part < PartCount; ++part)
                sets[set].parts[part] = parts->part(side + 1, part + 1);
            sets[set].hasLine = GetCellStyleBools(style, set < 2 ? PageHeaderLines : PageFooterLines)[side];
        }
        item(Item::StartingPage).setText(String(GetCellStyleInteger(style, PrintingStartingPageNumber), 10));
        item(Item::NoFirstHeader).setValue(!GetCellStyleBool(style, PrintingOptionsFirstPageHeader));
        item(Item::NoFirstFooter).setValue(!GetCellStyleBool(style, PrintingOptionsFirstPageFooter));
        item(Item::FacingPages).setValue(GetCellStyleBool(style, PrintingOptionsFacingPages));
        const auto firstPage = GetCellStyleKeyword<PageFace>(style, PrintingOptionsFirstPageFace);
        item(firstPage == PageFace::Right ? Item::FirstPageRight : Item::FirstPageLeft).setValue(1);
        showSet(1);
    }

    // Where all pages are alike, the right ones stand for them.
    void showSet(int set)
    {
        const bool facesOther = item(Item::FacingPages).value() != 0;
        current = facesOther ? set : set | 1;
        for (const int button :
             {Item::FirstPageLeft, Item::FirstPageRight, Item::LeftPageHeader, Item::LeftPageFooter})
            item(button).setEnabled(facesOther);
        item(SetButtons[current]).setValue(1);
        item(Item::Line).setValue(sets[current].hasLine);
        for (int part = 0; part < PartCount; ++part) {
            ExprObject const* const content = sets[current].parts[part].get();
            if (content->isString())
                item(PartFields[part]).setText(ExprToUnicode(content).view());
            else
                ShowExpression(*this, PartFields[part],
                               content == BuiltinSymbol(Symbol::None) ? nullptr : content);
            shown[part] = item(PartFields[part]).text();
        }
    }

    // People write words. Only who writes a cell, boxes or a string means an expression, and none that acts:
    // it may have been pasted, and would run when the notebook is printed.
    ExprRef readPart(int field)
    {
        const std::string text = item(field).text().toUTF8();
        if (text.empty())
            return Symbol::None;
        const std::size_t bracket = text.find('[');
        const std::string head = bracket == text.npos ? std::string() : text.substr(0, bracket);
        const bool isContent =
            head == "Cell" || head == "TextData" || head == "BoxData" || head.ends_with("Box");
        if (isContent || text.starts_with('"')) {
            ExprRef read = ReadExpression(*this, field, TextResource::syntaxErrorInOptionValue);
            if (!read || IsHarmless(*read))
                return read;
        }
        return MakeStringExprFromUnicode(item(field).text());
    }

    // Of what nobody has touched nothing is read. False when a text makes no sense.
    bool keepSet()
    {
        for (int part = 0; part < PartCount; ++part) {
            const String text = item(PartFields[part]).text();
            if (text == shown[part])
                continue;
            const ExprRef read = readPart(PartFields[part]);
            if (!read)
                return false;
            sets[current].parts[part] = read;
            shown[part] = text;
        }
        return true;
    }

    // In books the even pages are left ones. Who wants it otherwise says so afterwards.
    void chooseSide()
    {
        if (const std::optional<double> page = numberIn(Item::StartingPage))
            item(std::fmod(*page, 2) == 0 ? Item::FirstPageLeft : Item::FirstPageRight).setValue(1);
    }

    bool use(int used, bool) override
    {
        if (used == Item::Line)
            sets[current].hasLine = item(Item::Line).value() != 0;
        if (used == Item::StartingPage)
            chooseSide();
        if (used == Item::PageOfPages)
            ShowExpression(*this, Item::Center, pageOfPages().get());
        auto const chosen = std::ranges::find(SetButtons, used);
        const bool changesSet = chosen != std::end(SetButtons);
        if (!changesSet && used != Item::FacingPages)
            return false;
        if (keepSet())
            showSet(changesSet ? int(chosen - std::begin(SetButtons)) : current);
        else
            item(SetButtons[current]).setValue(1);
        return false;
    }

    bool keep(Notebook& changed) override
    {
        const std::optional<double> page = numberIn(Item::StartingPage);
        if (!page || std::abs(*page) > 1e6)
            return refuse(Item::StartingPage, TextResource::wantsWholeNumber);
        if (!keepSet())
            return false;
        const auto isOn = [this](int number) { return item(number).value() != 0; };
        CellStyle* style = OwnDocumentStyle(changed);
        style = SetCellStyleInt(style, PrintingStartingPageNumber, int(*page) * FixCoordsPerPoint);
        style = SetCellStyleBool(style, PrintingOptionsFirstPageHeader, !isOn(Item::NoFirstHeader));
        style = SetCellStyleBool(style, PrintingOptionsFirstPageFooter, !isOn(Item::NoFirstFooter));
        style = SetCellStyleBool(style, PrintingOptionsFacingPages, isOn(Item::FacingPages));
        style = SetCellStyleKeyword(style, PrintingOptionsFirstPageFace,
                                    isOn(Item::FirstPageRight) ? PageFace::Right : PageFace::Left);
        style = SetCellStyleValue(style, PageHeaderLines, linesFrom(0).get());
        style = SetCellStyleValue(style, PageFooterLines, linesFrom(2).get());
        style = SetCellStylePageHeaderValue(style, PageHeaders, partsFrom(0));
        style = SetCellStylePageHeaderValue(style, PageFooters, partsFrom(2));
        if (!hasSameOptions(style, DocumentStyle(changed), changed))
            SetOwnDocumentStyle(changed, withoutInherited(style, changed));
        return true;
    }
    ExprRef linesFrom(int set) const
    {
        const auto truth = [](bool is) { return is ? Symbol::True : Symbol::False; };
        return MakeListExpr(truth(sets[set].hasLine), truth(sets[set + 1].hasLine));
    }
    std::array<ExprObject const*, 2 * PartCount> partsFrom(int set) const
    {
        std::array<ExprObject const*, 2 * PartCount> parts;
        for (int i = 0; i < 2 * PartCount; ++i)
            parts[i] = sets[set + i / PartCount].parts[i % PartCount].get();
        return parts;
    }
    static bool hasSameOptions(CellStyle const* a, CellStyle const* b, Notebook& notebook)
    {
        return std::ranges::all_of(Options, [&](StyleOption option) {
            return option == PageHeaders || option == PageFooters
                       ? PageItemsOf(notebook, a, option) == PageItemsOf(notebook, b, option)
                       : CellStyleOptionValue(a, option)->value() == CellStyleOptionValue(b, option)->value();
        });
    }
    // The notebook says itself only what it has different from its style sheet.
    static CellStyle* withoutInherited(CellStyle* style, Notebook& notebook)
    {
        CellStyle* const below = GetNamedCellStyle({.place = notebook, .name = "Notebook"});
        for (const StyleOption option : Options)
            if (CellStyleOptionValue(style, option)->value() == CellStyleOptionValue(below, option)->value())
                style = MarkCellStyleOption(style, option, false);
        // What a style sheet says is whole, for those that have it.
        if (OwnDocumentStyle(notebook) == notebook.ownStyle())
            for (const StyleOption option : {PageHeaders, PageFooters})
                if (CellStyleSetsOption(style, option))
                    style = withInheritedItems(style, option, GetCellStyleExpr(below, option));
        return style;
    }
    static CellStyle* withInheritedItems(CellStyle* style, StyleOption option, ExprObject const* below)
    {
        ExprObject const* const own = GetCellStyleExpr(style, option);
        std::array<ExprObject const*, 2 * PartCount> items;
        for (int i = 0; i < 2 * PartCount; ++i) {
            const int page = i / PartCount + 1, part = i % PartCount + 1;
            items[i] = own->part(page, part) == below->part(page, part) ? BuiltinSymbol(Symbol::Inherited)
                                                                        : own->part(page, part);
        }
        return SetCellStylePageHeaderValue(style, option, items);
    }

    Set sets[SetCount];
    int current = 1;
    String shown[PartCount];
};

}

bool OpenHeadersAndFooters(Notebook& notebook)
{
    return OpenNotebookDialog<HeadersAndFootersDialog>(notebook);
}
