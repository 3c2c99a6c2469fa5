// Shows the boxes of an expression's present value. Whatever the expression reads marks the box when it
// changes, and the next layout evaluates it again; what only a kernel knows arrives later, and until then the
// old value stays. Before there is any, the last one that was saved shows, or a grey area of its size.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Controls/CodePerKernel.h"
#include "Controls/ControlWithContent.h"
#include "Controls/ExtentHistory.h"

#include <memory>
#include <utility>

class BoxArguments;

class DynamicBox : public ConcreteBox<DynamicBox, ControlWithContent>
{
public:
    DynamicBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    DynamicBox(DynamicBox const& other); // begins anew, with what the other one shows
    ~DynamicBox() override;

    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    bool isOperable() const override { return false; }
    bool showsValue() const { return !isPlaceholderShown; }
    bool wasEvaluated() const { return isEvaluated; }
    // Whether the layout waits for its value because nothing shows yet that could stay meanwhile.
    bool isAwaitedFirst() const;
    bool isAwaited() const;
    // Else the program has always known the value by itself.
    bool hasAskedKernel() const { return isAskedOfKernel; }
    // Whether a value shows that the file does not have: true once for each.
    bool takeNews() { return std::exchange(hasNews, false); }
    void markStale(ObjectValueNumber valueNumber) override;
    void takeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled) override;
    // The kernel that the box names for itself, interned; null for that of its cell.
    char const* evaluator() const;
    // What a kernel is to evaluate for the value: the options may name the symbols that it follows, and a
    // time after which it changes by itself.
    ExprRef refreshed(ExprRef expression) const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    Point pointOffsetToChild(int) const override { return {}; }
    void shiftBaseline(FixCoord amount) override { Box::shiftBaseline(amount); }
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void drawUnderlay(int x, int y, int position, DrawingWalk& data) const override;
    LexicalClass const* getLexicalClass() const override { return SingleChildBox::getLexicalClass(); }
    std::u16string_view characters() const override { return Box::characters(); }

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    void measureContent(ControlFrame&) override {}
    void refreshValues(EvaluationContext& context) override;

    void refresh(FormatPass const& info);
    // Brings the expression up to date, and the content with it.
    virtual void update(FormatPass& info);
    // What is shown goes with the box into the file.
    virtual void keepShownValue();

    using Option = DynamicBoxOption;
    OptionValue const& option(Option::Place which) const { return *optionValues()->indexedOption(which); }
    bool isGiven(Option::Place which) const;
    void setOption(Option::Place which, ExprObject const* value);

    bool isPlaceholderShown = true;

private:
    ExprRef displayed(FormatPass const& info);
    bool isTypedInto() const;
    void show(ExprRef const& boxes, FormatPass& info);
    bool isNestedTooDeep() const;
    void takeExtent();
    void keepExtent(FormatPass const& info);
    void planLastAction(EvaluationContext& context);
    bool isEvaluatedOnce() const;

    ExprRef shown;
    ExprRef atEnd; // what it is to do when the box goes
    CodePerKernel initialization;
    std::unique_ptr<ExtentHistory> history;
    bool isEvaluated = false; // there was an answer once
    bool isOverdue = false;   // what shows is not the present value, which takes long
    bool isAskedInBackground = false;
    bool isAskedOfKernel = false;
    bool showsAnswer = false;
    bool hasNews = false;
};

// Whether a document was drawn with a grey area where a value should be.
bool AreValuesMissingInDocuments();
