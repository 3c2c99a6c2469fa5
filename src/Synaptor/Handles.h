// Owning handles for what the link library hands out.
#pragma once

#include "Synaptor/Synaptor.h"

#include <memory>
#include <string_view>
#include <utility>

struct SYLinkCloser
{
    void operator()(SYLink* link) const { SYClose(link); }
};
using SYLinkHandle = std::unique_ptr<SYLink, SYLinkCloser>;

// A text that SYGetString, SYGetSymbol or SYGetFunction lent:
//   SYLentText head;
//   if (SYGetFunction(link, head.receive(link), &count) && head == "List") …
class SYLentText
{
public:
    SYLentText() = default;
    SYLentText(SYLentText&& other) noexcept : link(other.link), text(std::exchange(other.text, nullptr)) {}
    SYLentText& operator=(SYLentText&& other) noexcept
    {
        std::swap(link, other.link);
        std::swap(text, other.text);
        return *this;
    }
    ~SYLentText() { reset(); }

    const char** receive(SYLink* lender)
    {
        reset();
        link = lender;
        return &text;
    }
    void reset()
    {
        if (text)
            SYDisownString(link, std::exchange(text, nullptr));
    }

    const char* get() const { return text ? text : ""; }
    explicit operator bool() const { return text != nullptr; }
    operator std::string_view() const { return get(); }
    friend bool operator==(SYLentText const& lent, std::string_view other) { return lent.get() == other; }

private:
    SYLink* link = nullptr;
    const char* text = nullptr;
};

// Marks the reading position of a link for as long as it lives.
class SYScopedMark
{
public:
    explicit SYScopedMark(SYLink* markedLink) : link(markedLink), mark(SYCreateMark(markedLink)) {}
    ~SYScopedMark() { SYDestroyMark(link, mark); }
    SYScopedMark(SYScopedMark const&) = delete;
    SYScopedMark& operator=(SYScopedMark const&) = delete;

    bool seek(int count = 0) const { return SYSeekToMark(link, mark, count); }

private:
    SYLink* link;
    SYMark* mark;
};
