// A string: the row of tokens from one quote to the other. As it is read it has no children, only its source
// text, which is tokenized when the box is first laid out. As long as nobody edits the string, that text is
// what is written.
//
// Where string characters are shown, the tokens are the source as it is typed, quotes and escapes included.
// Elsewhere they are the text that the source stands for, between quotes that are not seen, and the formulas
// in it are boxes.
#pragma once

#include "Boxes/RowBox.h"

#include <memory>
#include <string>

class TextBox final : public ConcreteBox<TextBox, RowBox>
{
public:
    TextBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    TextBox(TextBox const& other);

    // Of tokens that begin with a quote; without one they are an ordinary row.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    // Of a string as it was read, with its quotes.
    static BoxSlot createFromSource(std::u16string source);

    void setSource(std::u16string text);
    // For those who change the children.
    void forgetSource() { source.reset(); }
    bool isCollapsed() const { return childCount() == 0; }
    // The source text as it was read; empty when there is none.
    std::u16string_view characters() const override;
    // The same, or what is typed to make the children.
    std::u16string writtenText() const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void reparse(BoxSlot& slot) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    // Puts the same in many places at once. False where not all of the string is text, or it would be one no
    // more.
    bool replaceAll(BoxSlot& slot, std::span<CharacterRange const> ranges, Box const* replacement);
    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    void recomputeMarks() override;
    bool equal(Box const& other, BoxComparison how) const override;
    bool flatten(int position, FlatteningWalk& data) override;
    bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data) override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    // What the children are.
    enum class Form : std::uint8_t
    {
        Unknown,
        Source,   // the source as it is typed
        Meaning,  // what it stands for
        Malformed // it stands for nothing, so it is shown as it is typed
    };
    Form formOfChildren() const;
    // Whether the last child is the quote that ends the string.
    bool isClosed() const;
    bool staysString(int left, int right, Box const* replacement) const;
    bool replaceInBox(int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update);
    BoxSlot cutOut(int left, int right, SplitLine& line, SplitOptions const& info);
    void editText(BoxSlot& slot, int left, int right, BoxSlot replacement, CharacterRange& selected,
                  EditReport* update);
    // The tokens that show the string in another form; null when the source is malformed.
    BoxSlot converted(Form wanted, int position, FormatPass& info) const;

    std::unique_ptr<std::u16string const> source;
    Form triedForm = Form::Unknown;
};

// A string as it is typed. With line breaks it is written between marks that say that these belong to it.
std::u16string WithLineMarks(std::u16string typed);
std::u16string WithoutLineMarks(std::u16string source);

// Characters of a string itself. Everything else among its children is a box in it.
bool IsStringText(Box const& child);

// The style in which the contents of a string are laid out; `isText` for text that is no code at all.
CellStyle* TextBoxStyle(CellStyle* style, bool isText);
