#include "Images/ColorTable.h"

#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

constexpr std::size_t MostColors = 256;
constexpr int MostNodes = 266817;

ColorTable::Color colorOf(std::uint32_t pixel)
{
    return {std::uint8_t(pixel >> 16), std::uint8_t(pixel >> 8), std::uint8_t(pixel)};
}

int placeOf(ColorTable::Color const& color, ColorTable::Color const& middle)
{
    return (color[0] > middle[0]) | (color[1] > middle[1]) << 1 | (color[2] > middle[2]) << 2;
}

int distance(ColorTable::Color const& a, ColorTable::Color const& b)
{
    int sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        sum += (a[i] - b[i]) * (a[i] - b[i]);
    return sum;
}

}

ColorTable::ColorTable(Bitmap const& bitmap)
{
    constexpr Color grey = {128, 128, 128};
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    const int spare = std::countl_zero(std::uint32_t(width) * std::uint32_t(height));
    for (int level = 0; level <= depth; ++level)
        shifts[std::size_t(level)] = std::max(spare - level, 0);
    Node& root = nodes.emplace_back(Node{nullptr, 0, 0, grey});
    root.weight = UINT32_MAX;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            add(colorOf(GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y))));
    while (std::size_t(colorCount) > MostColors) {
        threshold = std::exchange(nextThreshold, root.weight - 1);
        colorCount = 0;
        mergeLightest(root);
    }
    assign(root);
}

void ColorTable::add(Color const& color)
{
    if (nodeCount > MostNodes) {
        mergeDeepest(nodes.front());
        --depth;
    }
    Node* node = &nodes.front();
    for (int level = 1; level <= depth; ++level) {
        const int place = placeOf(color, node->middle);
        Node*& child = node->children[std::size_t(place)];
        if (!child) {
            const int half = (1 << (8 - level)) >> 1;
            Color middle = node->middle;
            for (std::size_t i = 0; i < middle.size(); ++i)
                middle[i] = std::uint8_t(middle[i] + (place >> i & 1 ? half : -half));
            child = &nodes.emplace_back(Node{node, place, level, middle});
            ++nodeCount;
            colorCount += level == depth;
        }
        node = child;
        node->weight += 1u << shifts[std::size_t(level)];
    }
    ++node->count;
    for (std::size_t i = 0; i < color.size(); ++i)
        node->totals[i] += color[i];
}

void ColorTable::mergeIntoParent(Node& node)
{
    Node& parent = *node.parent;
    parent.children[std::size_t(node.place)] = nullptr;
    parent.count += node.count;
    for (std::size_t i = 0; i < node.totals.size(); ++i)
        parent.totals[i] += node.totals[i];
    --nodeCount;
}

void ColorTable::mergeDeepest(Node& node)
{
    for (Node* const child : node.children)
        if (child)
            mergeDeepest(*child);
    if (node.level == depth)
        mergeIntoParent(node);
}

void ColorTable::mergeLightest(Node& node)
{
    for (Node* const child : node.children)
        if (child)
            mergeLightest(*child);
    if (node.weight <= threshold)
        return mergeIntoParent(node);
    colorCount += node.count != 0;
    nextThreshold = std::min(nextThreshold, node.weight);
}

void ColorTable::assign(Node& node)
{
    for (Node* const child : node.children)
        if (child)
            assign(*child);
    if (node.count == 0)
        return;
    node.index = int(table.size());
    Color& color = table.emplace_back();
    for (std::size_t i = 0; i < color.size(); ++i)
        color[i] = std::uint8_t((node.totals[i] + node.count / 2) / node.count);
}

void ColorTable::search(Node const& node, Color const& color, Nearest& best) const
{
    for (Node const* const child : node.children)
        if (child)
            search(*child, color, best);
    if (node.count == 0)
        return;
    if (const int found = distance(table[std::size_t(node.index)], color); found < best.distance)
        best = {node.index, found};
}

int ColorTable::indexOf(std::uint32_t pixel)
{
    const auto [place, isNew] = known.try_emplace(pixel & 0xFFFFFF);
    if (!isNew)
        return place->second;
    const Color color = colorOf(pixel);
    Node const* node = &nodes.front();
    while (Node const* const child = node->children[std::size_t(placeOf(color, node->middle))])
        node = child;
    Nearest best;
    search(node->parent ? *node->parent : *node, color, best);
    return place->second = best.index;
}

int ColorTable::nearest(Color const& color) const
{
    const auto found =
        std::ranges::min_element(table, {}, [&](Color const& each) { return distance(each, color); });
    return int(found - table.begin());
}
