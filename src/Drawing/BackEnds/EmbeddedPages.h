// Pages of other PDF documents in one that the toolkit writes. As it knows of pixels only, an image stands
// for each while the document is drawn; behind the finished one the page itself takes its place, so that
// lines stay lines and text can be searched.
#pragma once

#include <QImage>
#include <string>
#include <string_view>
#include <vector>

class EmbeddedPages
{
public:
    // What to draw in the page's place; null for a document that can't be taken over. It has one page.
    QImage standInFor(std::string document);

    std::size_t count() const { return pages.size(); }

    // What has to stand behind the finished document; empty without pages.
    std::string update(std::string_view document) const;

private:
    std::vector<std::string> pages;
};
