#include "Platform/Toolkit/RecoloredPalette.h"

#include <map>
#include <QPixmapCache>
#include <tuple>

QPalette RecoloredPalette(QPalette const& palette, QPalette::ColorRole role, QColor const& color)
{
    constexpr std::size_t most = 256;
    static std::map<std::tuple<qint64, QPalette::ColorRole, quint64>, QPalette> known;

    const std::tuple key{palette.cacheKey(), role, quint64(color.rgba64())};
    if (known.size() >= most && !known.contains(key)) {
        known.clear();
        QPixmapCache::clear();
    }
    const auto [place, isNew] = known.try_emplace(key, palette);
    if (isNew)
        place->second.setColor(role, color);
    QPalette recolored = place->second;
    recolored.setCurrentColorGroup(palette.currentColorGroup());
    return recolored;
}
