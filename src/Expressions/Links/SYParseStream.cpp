#include "Expressions/Links/SYParseStream.h"

#include "Expressions/Links/LinkProbes.h"
#include "Foundation/Assertions.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <string>
#include <utility>

SYParseStream::~SYParseStream()
{
    releaseToken();
    while (!markStack_.empty()) {
        if (markStack_.back())
            SYDestroyMark(link_, markStack_.back());
        markStack_.pop_back();
    }
}

void SYParseStream::releaseToken()
{
    if (tokenText_)
        SYDisownString(link_, std::exchange(tokenText_, nullptr));
}

void SYParseStream::resetToken()
{
    releaseToken();
    tokenNumber_ = 0;
    argCount_ = -1;
    tokenType_ = SYTypeError;
}

void SYParseStream::pushMark()
{
    markStack_.push_back(SYCreateMark(link_));
}

void SYParseStream::popMark()
{
    if (!FEAssert(!markStack_.empty() && markStack_.back()))
        return;
    SYDestroyMark(link_, markStack_.back());
    markStack_.pop_back();
}

void SYParseStream::rewindToMark()
{
    if (!FEAssert(!markStack_.empty() && markStack_.back()))
        return;
    SYSeekToMark(link_, markStack_.back(), 0);
    popMark();
}

void SYParseStream::pushFrame()
{
    markStack_.push_back(nullptr);
}

void SYParseStream::popFrame()
{
    popAllMarks();
    if (FEAssert(!markStack_.empty()))
        markStack_.pop_back();
}

void SYParseStream::popAllMarks()
{
    releaseToken();
    while (!markStack_.empty() && markStack_.back())
        popMark();
}

bool SYParseStream::isFunctionNamed(char const* head)
{
    int argumentCount = 0;
    return SYPeekHead(link_, head, &argumentCount);
}

bool SYParseStream::readNumbers(std::initializer_list<double*> numbers)
{
    int count = 0;
    if (!SYTestHead(link_, "List", &count) || count != int(numbers.size()))
        return false;
    return std::ranges::all_of(numbers, [this](double* number) { return SYGetDouble(link_, number); });
}

bool SYParseStream::readPair(double* x, double* y)
{
    if (isQuiet())
        return readNumbers({x, y});
    pushMark();
    const bool isRead = readNumbers({x, y});
    if (isRead)
        popMark();
    else
        reportError(TextResource::GEBadNumberPair, describeAtMark());
    return isRead;
}

namespace {

// Writes the beginning of an expression, like "f[x, {1, 2, 3…", reading no more than it shows.
class Description
{
public:
    static constexpr std::size_t Longest = 31;

    explicit Description(SYLink* link) : link(link) {}

    // False when the link could not give a part.
    bool add(int level = 0)
    {
        if (SYGetType(link) != SYTypeFunction)
            return addAtom();
        int count = 0;
        if (!SYGetArgCount(link, &count))
            return false;
        const std::size_t start = text.size();
        if (level == Longest || !add(level + 1))
            return false;
        const bool isList = text.compare(start, std::string::npos, "List") == 0;
        if (isList)
            text.resize(start);
        text += isList ? '{' : '[';
        for (int i = 0; i < count && text.size() <= Longest; ++i) {
            text += i > 0 ? ", " : "";
            if (!add(level + 1))
                return false;
        }
        text += isList ? '}' : ']';
        return true;
    }

    std::string text;

private:
    bool addAtom()
    {
        SYLentText atom;
        if (!SYGetString(link, atom.receive(link)))
            return false;
        text += std::string_view(atom).substr(0, Longest + 1);
        return true;
    }

    SYLink* link;
};

}

char const* SYParseStream::describeExpression()
{
    const SYScopedMark mark(link_);
    Description description(link_);
    if (!description.add())
        description.text = "<Synaptor error!>";
    else if (description.text.size() > Description::Longest)
        description.text.replace(Description::Longest - 3, std::string::npos, "...");
    SYClearError(link_);
    mark.seek(1);
    description_ = NString(description.text).toUTF8();
    return description_.c_str();
}

char const* SYParseStream::describeAtMark()
{
    if (isQuiet())
        return nullptr;
    SYClearError(link_);
    rewindToMark();
    return describeExpression();
}

bool CheckArgCountExact(int count, char const* name, int expected, bool report)
{
    if (count == expected)
        return true;
    if (!report)
        return false;
    if (count == 1)
        ReportErrorToKernel(TextResource::GeneralArgr, name, expected);
    else if (expected == 1)
        ReportErrorToKernel(TextResource::GeneralArgx, name, count);
    else
        ReportErrorToKernel(TextResource::GeneralArgrx, name, count, expected);
    return false;
}

bool CheckArgCountRange(int count, char const* name, int least, int most, bool report)
{
    if (least == most)
        return CheckArgCountExact(count, name, most, report);
    if (count >= least && count <= most)
        return true;
    if (!report)
        return false;
    const bool areTwo = most == least + 1;
    if (count == 1)
        ReportErrorToKernel(areTwo ? TextResource::GeneralArgtu : TextResource::GeneralArgbu, name, least,
                            most);
    else
        ReportErrorToKernel(areTwo ? TextResource::GeneralArgt : TextResource::GeneralArgb, name, count,
                            least, most);
    return false;
}

bool CheckArgCountAtLeast(int count, char const* name, int least, bool report)
{
    if (count >= least)
        return true;
    if (report && count == 1)
        ReportErrorToKernel(TextResource::GeneralArgmu, name, least);
    else if (report)
        ReportErrorToKernel(TextResource::GeneralArgm, name, count, least);
    return false;
}
