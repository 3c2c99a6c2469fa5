#include "Drawing/PostScript/DrawingLinks.h"

#include <QUrl>
#include <QXmlStreamReader>

std::set<std::string> LinkedPicturesOf(std::string_view drawing)
{
    std::set<std::string> links;
    QXmlStreamReader reader(QByteArray::fromRawData(drawing.data(), qsizetype(drawing.size())));
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement ||
            (reader.name() != QLatin1String("image") && reader.name() != QLatin1String("feImage")))
            continue;
        for (QXmlStreamAttribute const& attribute : reader.attributes()) {
            const QStringView link = attribute.value().trimmed();
            const bool isHeld = link.isEmpty() || link.startsWith(QLatin1Char('#')) ||
                                link.startsWith(QLatin1String("data:"), Qt::CaseInsensitive);
            if (attribute.name() != QLatin1String("href") || isHeld)
                continue;
            const QUrl url(link.toString());
            const bool isFile = url.isRelative() && url.host().isEmpty();
            links.insert(isFile ? url.path(QUrl::FullyDecoded).toStdString() : std::string());
        }
    }
    return links;
}
