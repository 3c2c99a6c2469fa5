// What random graphics are written of, in the plane and in space.
#pragma once

#include <random>
#include <string>

namespace test {

class RandomGraphicText
{
public:
    explicit RandomGraphicText(unsigned seed) : random(seed) {}
    virtual ~RandomGraphicText() = default;

protected:
    virtual std::string item(int depth) = 0;
    virtual std::string directive() = 0;
    virtual std::string option() = 0;

    int below(int limit) { return int(random() % unsigned(limit)); }
    template <std::size_t Count>
    std::string oneOf(char const* const (&texts)[Count])
    {
        return texts[below(int(Count))];
    }
    template <class Part>
    std::string list(int most, Part part)
    {
        std::string text = "{";
        for (int i = below(most + 1); i > 0; --i)
            text += part() + (i > 1 ? ", " : "");
        return text + "}";
    }
    std::string items(int depth)
    {
        return list(4, [=, this] { return below(3) == 0 ? directive() : item(depth - 1); });
    }
    // Behind the arguments of a box, with its end.
    std::string options()
    {
        std::string text;
        for (int i = below(5); i > 0; --i)
            text += ", " + option();
        return text + "]";
    }

private:
    std::mt19937 random;
};

}
