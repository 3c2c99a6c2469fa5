#include "Platform/Exchange/RaisedDigits.h"

#include <algorithm>
#include <QTextBlock>
#include <QTextDocument>
#include <QUrl>
#include <QVariant>
#include <string_view>
#include <vector>

namespace {

// Others wrote the page: nothing is fetched for it.
class PageWithoutResources final : public QTextDocument
{
protected:
    QVariant loadResource(int, QUrl const&) override { return {}; }
};

// Without the blanks, of which both texts have their own.
struct Letters
{
    QString letters;
    std::vector<qsizetype> places;

    explicit Letters(QString const& text)
    {
        for (qsizetype i = 0; i < text.size(); ++i)
            if (!text[i].isSpace() && text[i] != QChar::ObjectReplacementCharacter) {
                letters += text[i];
                places.push_back(i);
            }
    }
};

bool isExponent(QString const& text)
{
    const bool isNegative = text.startsWith(u'-') || text.startsWith(u'\u2212');
    return text.size() > isNegative &&
           std::all_of(text.begin() + isNegative, text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

QChar raised(QChar c)
{
    constexpr std::u16string_view digits = u"\u2070\u00B9\u00B2\u00B3\u2074\u2075\u2076\u2077\u2078\u2079";
    return c >= u'0' && c <= u'9' ? digits[c.unicode() - u'0'] : QChar(u'\u207B');
}

// The paragraph, in which exponents are raised.
QString withExponents(QTextBlock const& block)
{
    QString text = block.text();
    for (auto each = block.begin(); !each.atEnd(); ++each) {
        const QTextFragment fragment = each.fragment();
        const QString written = fragment.text();
        const bool isRaised = fragment.charFormat().verticalAlignment() == QTextCharFormat::AlignSuperScript;
        if (isRaised && isExponent(written))
            std::transform(written.begin(), written.end(),
                           text.begin() + (fragment.position() - block.position()), raised);
    }
    return text;
}

}

QString WithRaisedDigits(QString text, QString const& html)
{
    constexpr qsizetype longest = 1 << 20; // that is read at once
    if (html.size() > longest || !html.contains(QLatin1String("sup"), Qt::CaseInsensitive))
        return text;
    PageWithoutResources page;
    page.setUndoRedoEnabled(false);
    page.setHtml(html);
    const Letters plain(text);
    qsizetype start = 0;
    for (QTextBlock block = page.begin(); block.isValid(); block = block.next()) {
        const Letters written(block.text()), wanted(withExponents(block));
        const qsizetype found = plain.letters.indexOf(written.letters, start);
        if (found < 0 || written.letters.isEmpty())
            continue;
        for (qsizetype i = 0; i < wanted.letters.size(); ++i)
            text[plain.places[std::size_t(found + i)]] = wanted.letters[i];
        start = found + written.letters.size();
    }
    return text;
}
