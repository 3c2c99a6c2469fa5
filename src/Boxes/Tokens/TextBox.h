// A string: the row of tokens from one quote to the other. As it is read it has no children, only its source
// text, which is tokenized when the box is first laid out. As long as nobody edits the string, that text is
// what is written.
#pragma once

#include "Boxes/RowBox.h"

#include <memory>
#include <string>

class TextBox : public ConcreteBox<TextBox, RowBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // Of tokens that begin with a quote; without one they are an ordinary row.
    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);
    // Of a string as it was read, with its quotes.
    static BoxSlot createFromSource(std::u16string source);

    TextBox(TextBox const& other);

    bool hasSource() const { return source != nullptr; }
    void setSource(std::u16string text);
    // For those who change the children.
    void forgetSource() { source.reset(); }
    bool isCollapsed() const { return childCount() == 0; }
    // The source text.
    std::u16string_view characters() const override;

    // Replaces the box in the slot by its tokens, or by those of its source as it is typed. False when the
    // source is malformed: the box stays.
    static bool convert(BoxSlot& slot, int position, FormatInfo& info, bool showsSource);

    void reparse(BoxSlot& slot) override;
    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    void recomputeFlags() override;
    bool flattenTreeFunc(int position, FlattenTreeData& data) override;
    bool fastFlattenTreeFunc(int position, FastFlattenTreeData& data) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    std::unique_ptr<std::u16string const> source;
};

// The style in which the contents of a string are laid out; `isText` for text that is no code at all.
sCellStyle* TextBoxStyle(sCellStyle* style, bool isText);
