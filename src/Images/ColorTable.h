// Few colours that stand for all colours of a picture, found by an octree: each node is a cube of colours,
// and cubes that few pixels fall into join the larger one around them.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <unordered_map>
#include <vector>

class Bitmap;

class ColorTable
{
public:
    using Color = std::array<std::uint8_t, 3>; // red, green, blue

    // At most 256.
    explicit ColorTable(Bitmap const& bitmap);

    std::vector<Color> const& colors() const { return table; }
    // Of the colour that stands for that pixel.
    int indexOf(std::uint32_t pixel);
    int nearest(Color const& color) const;

private:
    struct Node
    {
        Node* parent;
        int place, level; // among the children; below the root
        Color middle;
        std::array<Node*, 8> children = {};
        std::uint32_t weight = 0, count = 0;
        std::array<std::uint32_t, 3> totals = {};
        int index = 0;
    };
    struct Nearest
    {
        int index = 0, distance = 1 << 30;
    };

    void add(Color const& color);
    void mergeDeepest(Node& node);
    void mergeLightest(Node& node);
    void mergeIntoParent(Node& node);
    void assign(Node& node);
    void search(Node const& node, Color const& color, Nearest& best) const;

    std::deque<Node> nodes;
    std::array<int, 9> shifts = {};
    int depth = 8, nodeCount = 1, colorCount = 0;
    std::uint32_t threshold = 1, nextThreshold = 1;
    std::vector<Color> table;
    std::unordered_map<std::uint32_t, int> known;
};
