// bench on words
// Notebook text, against a fast reader of JSON that gets the same structure. That reader serves this
// benchmark only.
#include "Bench.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Synaptor/Handles.h"

#include <rapidjson/document.h>

#include <cstring>
#include <fstream>
#include <random>
#include <vector>

namespace {

// Typeset formulas, as notebook text and as JSON: f["a", {…}] and ["f", "a", […]].
class Formulas
{
public:
    Formulas(std::size_t size, unsigned seed) : random(seed)
    {
        open("List", '{');
        while (notebook.size() < size) {
            between();
            formula(6);
        }
        close('}');
    }

    std::string notebook, json;

private:
    std::size_t below(std::size_t limit) { return random() % limit; }

    void between() { add(", ", ","); }
    void add(std::string_view text, std::string_view jsonText)
    {
        if (isFirst && text == ", ") {
            isFirst = false;
            return;
        }
        notebook += text;
        json += jsonText;
    }
    void open(std::string_view head, char bracket)
    {
        if (bracket == '{') {
            notebook += '{';
            json += '[';
        } else {
            notebook.append(head) += '[';
            json.append("[\"").append(head) += "\",";
        }
        isFirst = true;
    }
    void close(char bracket)
    {
        notebook += bracket;
        json += ']';
        isFirst = false;
    }
    void text(std::string_view characters)
    {
        for (std::string* const each : {&notebook, &json})
            ((*each += '"') += characters) += '"';
    }

    template <class... Parts>
    void row(Parts... parts)
    {
        open("RowBox", '[');
        isFirst = false;
        open("List", '{');
        (..., (between(), part(parts)));
        close('}');
        close(']');
    }
    void part(char const* characters) { text(characters); }
    template <class Part>
    void part(Part write)
    {
        write();
    }

    void variable()
    {
        static char const* const names[] = {"x", "y", "z", "n", "k", "t", "a", "b", "i"};
        text(names[below(std::size(names))]);
    }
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
            open("SuperscriptBox", '[');
            isFirst = false;
            variable();
            between();
            number();
            return close(']');
        case 4:
            return row("sin", "(", inner, ")");
        case 5:
            open("FractionBox", '[');
            isFirst = false;
            formula(depth - 1);
            between();
            term(depth - 1);
            return close(']');
        case 6:
            open("SqrtBox", '[');
            isFirst = false;
            formula(depth - 1);
            return close(']');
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

    std::mt19937 random;
    bool isFirst = true;
};

class Text
{
public:
    explicit Text(std::string const& text) : data(text), stream(OpenNoteStreamOnData(&data, "r")) {}

    SYLinkHandle toLink()
    {
        RewindNoteStream(stream.get());
        SYLink* link = nullptr;
        ParseNoteStreamToLink(stream.get(), ParseMode::All, nullptr, nullptr, nullptr, &link);
        return SYLinkHandle(link);
    }
    ExprRef toExpr() { return ReadExprFromLink(toLink().get()); }

private:
    NData data;
    NoteStreamHandle stream;
};

void measureTexts()
{
    const Formulas formulas(15'000'000, 1);
    Text text(formulas.notebook);
    const double size = double(formulas.notebook.size()) / 1e6;

    // Documents and expressions go after the clock has stopped.
    std::vector<rapidjson::Document> documents;
    const auto readJson = [&] {
        documents.emplace_back();
        documents.back().Parse(formulas.json.data(), formulas.json.size());
    };
    double json = 1e300, link = 1e300, expressions = 1e300, writing = 1e300, search = 1e300, file = 1e300;
    const std::string path = "/tmp/bench-expressions-" + std::to_string(::getpid());
    std::ofstream(path, std::ios::binary) << formulas.notebook;
    for (int i = 0; i < 15; ++i) {
        json = std::min(json, bench::secondsFor(readJson, 1));
        documents.clear();
        SYLinkHandle tokens;
        const auto readToLink = [&] { tokens = text.toLink(); };
        link = std::min(link, bench::secondsFor(readToLink, 1));
        tokens.reset();
        ExprRef expression;
        const auto readToExpr = [&] { expression = text.toExpr(); };
        expressions = std::min(expressions, bench::secondsFor(readToExpr, 1));
        const auto write = [&] {
            sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
            FullFormToNoteStream(expression.get(), stream);
            bench::keep(CloseNoteStream(stream)->getSize());
        };
        writing = std::min(writing, bench::secondsFor(write, 1));
        const auto find = [&] {
            bench::keep(std::memchr(formulas.notebook.data(), 1, formulas.notebook.size()));
        };
        search = std::min(search, bench::secondsFor(find, 1));
        const auto load = [&] {
            std::string bytes(formulas.notebook.size(), 0);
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
    print("notebook text: to a link, against a JSON document", link, json, 0.5);
    print("notebook text: to expressions, against a JSON document", expressions, json, 1);
    print("notebook text: writing, against reading expressions", writing, expressions, 1);
    std::printf("notebook text: %.0f MB/s to a link, %.0f to expressions, %.0f written; file read %.0f, "
                "searched %.0f\n",
                size / link, size / expressions, size / writing, size / file, size / search);
}

double residentBytes()
{
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return double(resident) * 4096;
}

void measureMemory()
{
    constexpr int count = 1'000'000;
    std::vector<ExprRef> expressions(count);
    const double before = residentBytes();
    for (int i = 0; i < count; i += 2) {
        expressions[std::size_t(i)] = MakeIntegerExpr(i + 10'000'000);
        expressions[std::size_t(i) + 1] = MakeFunctionExpr("f", expressions[std::size_t(i)]);
    }
    bench::limit("a million shared numbers and calls f[n], each", (residentBytes() - before) / count, 48,
                 "bytes");
}

}

int main()
{
    measureMemory();
    measureTexts();
}
