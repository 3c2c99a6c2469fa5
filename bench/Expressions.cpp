// bench on words
// Notebook text, against a fast reader of JSON that gets the same structure. That reader serves this
// benchmark only.
#include "Bench.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Synaptor/Handles.h"

#include <rapidjson/document.h>

#include <cstring>
#include <fstream>
#include <random>
#include <vector>

namespace {

// Boxes as notebook text and as JSON of the same structure: f["a", {…}] and ["f", "a", […]].
class BoxesAndJson
{
public:
    std::string notebook, json;

protected:
    explicit BoxesAndJson(unsigned seed) : random(seed) {}

    std::size_t below(std::size_t limit) { return random() % limit; }
    template <std::size_t Count>
    char const* oneOf(char const* const (&choices)[Count])
    {
        return choices[below(Count)];
    }

    void text(std::string_view characters)
    {
        next();
        for (std::string* const each : {&notebook, &json})
            ((*each += '"') += characters) += '"';
    }
    void symbol(std::string_view name)
    {
        next();
        notebook += name;
        ((json += '"') += name) += '"';
    }
    template <class... Parts>
    void list(Parts... parts)
    {
        next();
        notebook += '{';
        json += '[';
        isFirst = true;
        (..., part(parts));
        notebook += '}';
        json += ']';
        isFirst = false;
    }
    template <class... Parts>
    void call(std::string_view head, Parts... parts)
    {
        next();
        notebook.append(head) += '[';
        json.append("[\"").append(head) += '"';
        isFirst = true;
        needsComma = true;
        (..., part(parts));
        notebook += ']';
        json += ']';
        isFirst = false;
    }
    void rule(std::string_view name, std::string_view value)
    {
        next();
        ((((notebook += name) += " -> \"") += value) += '"');
        ((((json += "[\"Rule\",\"") += name) += "\",\"") += value) += "\"]";
    }
    template <class... Parts>
    void row(Parts... parts)
    {
        call("RowBox", [=, this] { list(parts...); });
    }

    std::mt19937 random;

private:
    void next()
    {
        if (!isFirst)
            notebook += ", ";
        if (!isFirst || needsComma)
            json += ',';
        isFirst = needsComma = false;
    }
    void part(char const* characters) { text(characters); }
    template <class Part>
    void part(Part write)
    {
        write();
    }

    bool isFirst = true;
    bool needsComma = false; // the head stands in front of the first argument in JSON only
};

// Formulas made by chance: two of three functions in them occur only once.
class RandomFormulas : public BoxesAndJson
{
public:
    explicit RandomFormulas(std::size_t size) : BoxesAndJson(1)
    {
        list([=, this] {
            while (notebook.size() < size)
                formula(6);
        });
    }

private:
    void variable() { text(oneOf({"x", "y", "z", "n", "k", "t", "a", "b", "i"})); }
    void number() { text(std::to_string(1 + below(below(4) ? 10 : 1000))); }

    // An operand of a sum.
    void term(int depth)
    {
        const auto inner = [=, this] { formula(depth - 1); };
        const auto base = [this] { variable(); };
        const auto factor = [this] { number(); };
        switch (depth == 0 ? below(2) : below(8)) {
        case 0:
            return variable();
        case 1:
            return number();
        case 2:
            return row(factor, " ", base);
        case 3:
            return call("SuperscriptBox", base, factor);
        case 4:
            return row("sin", "(", inner, ")");
        case 5:
            return call("FractionBox", inner, [=, this] { term(depth - 1); });
        case 6:
            return call("SqrtBox", inner);
        default:
            return row("(", inner, ")");
        }
    }

    void formula(int depth)
    {
        const auto operand = [=, this] { term(depth > 0 ? depth - 1 : 0); };
        switch (below(4)) {
        case 0:
            return row(operand, "+", operand);
        case 1:
            return row(operand, "-", operand, "+", operand);
        case 2:
            return row(operand, "=", operand);
        default:
            return term(depth);
        }
    }
};

// What people keep: inputs and results with their options, in which polynomials of a few variables stand
// under roots, in fractions and as arguments.
class Notebook : public BoxesAndJson
{
public:
    explicit Notebook(std::size_t size) : BoxesAndJson(2)
    {
        call("Notebook", [=, this] {
            list([=, this] {
                for (int number = 1; notebook.size() < size; ++number)
                    calculation(std::to_string(number));
            });
        });
    }

private:
    void calculation(std::string const& number)
    {
        const auto cell = [=, this](char const* style, std::string const& label, auto content) {
            call(
                "Cell", [=, this] { call("BoxData", content); }, style,
                [=, this] { rule("CellLabel", label); });
        };
        const auto group = [=, this] {
            cell("Input", "In[" + number + "]:=", [this] {
                row(
                    oneOf({"Expand", "Factor", "Simplify", "Solve"}), "[", [this] { polynomial(); }, "]");
            });
            cell("Output", "Out[" + number + "]=", [this] { sum(2); });
        };
        call("Cell", [=, this] {
            call(
                "CellGroupData", [=, this] { list(group); }, [this] { symbol("Open"); });
        });
    }

    void variable() { text(oneOf({"x", "y", "z"})); }
    void coefficient() { text(std::to_string(2 + below(below(4) ? 10 : 100))); }
    void power()
    {
        if (below(2))
            return variable();
        call(
            "SuperscriptBox", [this] { variable(); },
            [this] {
                text(oneOf({"2", "3", "4"}));
            });
    }
    void monomial()
    {
        const auto factor = [this] { power(); };
        switch (below(4)) {
        case 0:
            return power();
        case 1:
            return row(factor, " ", factor);
        default:
            return row([this] { coefficient(); }, " ", factor);
        }
    }
    void polynomial()
    {
        const auto term = [this] { monomial(); };
        if (below(2))
            row(term, "+", term);
        else
            row(term, "-", term, "+", term);
    }

    void term(int depth)
    {
        const auto inner = [=, this] {
            if (depth > 0)
                sum(depth - 1);
            else
                polynomial();
        };
        switch (below(6)) {
        case 0:
            return call("SqrtBox", inner);
        case 1:
            return call("FractionBox", inner, [this] { polynomial(); });
        case 2:
            return row(oneOf({"Sin", "Cos", "Log"}), "[", inner, "]");
        default:
            return monomial();
        }
    }
    void sum(int depth)
    {
        const auto each = [=, this] { term(depth); };
        if (below(2))
            row(each, "+", each, "+", each);
        else
            row(each, "-", each, "+", each, "+", each);
    }
};

class Text
{
public:
    explicit Text(std::string const& text) : data(text), stream(OpenTextStreamOnData(&data, "r")) {}

    SYLinkHandle toLink()
    {
        RewindTextStream(stream.get());
        SYLink* link = nullptr;
        ParseTextStreamToLink(stream.get(), ParseMode::All, nullptr, nullptr, nullptr, &link);
        return SYLinkHandle(link);
    }
    ExprRef toExpr() { return ParseStringToExpr(data.text()); }

private:
    ByteArray data;
    TextStreamHandle stream;
};

// Each expression is looked up, so that equal ones are one object. JSON does not, which costs it memory, but
// saves time where little occurs twice.
void measureTexts(std::string const& name, BoxesAndJson const& boxes, double expressionsBound)
{
    Text text(boxes.notebook);
    const double size = double(boxes.notebook.size()) / 1e6;

    // Documents and expressions go after the clock has stopped.
    std::vector<rapidjson::Document> documents;
    const auto readJson = [&] {
        documents.emplace_back();
        documents.back().Parse(boxes.json.data(), boxes.json.size());
    };
    double json = 1e300, link = 1e300, expressions = 1e300, writing = 1e300, search = 1e300, file = 1e300;
    double fromLink = 1e300;
    const std::string path = "/tmp/bench-expressions-" + std::to_string(::getpid());
    std::ofstream(path, std::ios::binary) << boxes.notebook;
    for (int i = 0; i < 15; ++i) {
        json = std::min(json, bench::secondsFor(readJson, 1));
        documents.clear();
        SYLinkHandle tokens;
        const auto readToLink = [&] { tokens = text.toLink(); };
        link = std::min(link, bench::secondsFor(readToLink, 1));
        ExprRef expression;
        const auto readFromLink = [&] { expression = ReadExprFromLink(tokens.get()); };
        fromLink = std::min(fromLink, bench::secondsFor(readFromLink, 1));
        tokens.reset();
        expression = nullptr;
        const auto readToExpr = [&] { expression = text.toExpr(); };
        expressions = std::min(expressions, bench::secondsFor(readToExpr, 1));
        const auto write = [&] {
            TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
            WriteExprToTextStream(expression.get(), stream);
            bench::keep(CloseTextStream(stream)->getSize());
        };
        writing = std::min(writing, bench::secondsFor(write, 1));
        const auto find = [&] { bench::keep(std::memchr(boxes.notebook.data(), 1, boxes.notebook.size())); };
        search = std::min(search, bench::secondsFor(find, 1));
        const auto load = [&] {
            std::string bytes(boxes.notebook.size(), 0);
            std::ifstream(path, std::ios::binary).read(bytes.data(), long(bytes.size()));
            bench::keep(bytes);
        };
        file = std::min(file, bench::secondsFor(load, 1));
    }
    std::remove(path.c_str());

    const auto print = [](std::string const& what, double ours, double reference, double bound) {
        bench::printLine(what, bench::durationText(ours), bench::durationText(reference), ours / reference,
                         bound);
    };
    print(name + ": to a link, against a JSON document", link, json, 0.5);
    print(name + ": to expressions, against a JSON document", expressions, json, expressionsBound);
    // Half a gigabyte a second for both: neither falls behind the other.
    print(name + ": writing, against reading expressions", writing, expressions, 1.2);
    std::printf("%s: %.0f MB/s to a link, %.0f from there to expressions, %.0f directly, %.0f written; "
                "JSON %.0f, file read %.0f, searched %.0f\n",
                name.c_str(), size / link, size / fromLink, size / expressions, size / writing, size / json,
                size / file, size / search);
}

void measureMemory()
{
    constexpr int count = 4'000'000; // a large page more or less is nothing beside them
    std::vector<ExprRef> expressions(count);
    const double before = bench::residentBytes();
    for (int i = 0; i < count; i += 2) {
        expressions[std::size_t(i)] = MakeIntegerExpr(i + 10'000'000);
        expressions[std::size_t(i) + 1] = MakeFunctionExpr("f", expressions[std::size_t(i)]);
    }
    bench::limit("four million shared numbers and calls f[n], each",
                 (bench::residentBytes() - before) / count, 48, "bytes");
}

}

int main()
{
    measureMemory();
    measureTexts("notebook", Notebook(15'000'000), 1);
    measureTexts("random formulas", RandomFormulas(15'000'000), 1.3);
}
