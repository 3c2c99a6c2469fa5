// Draws a page of a PDF document in another process: some pages take minutes, and meanwhile nobody else in
// the same process gets to any document.
#pragma once

#include <memory>
#include <QImage>
#include <string_view>

class PageServer;

class PageDrawing
{
public:
    PageDrawing(std::string_view document, int page, QSize const& size);
    ~PageDrawing();
    PageDrawing(PageDrawing const&) = delete;
    PageDrawing& operator=(PageDrawing const&) = delete;

    // So many that others had better wait.
    static bool areMany();

    // Waits for so many seconds.
    bool isOver(double patience);
    // Null when the page could not be drawn.
    QImage image() const;

private:
    void start();

    const int page;
    const QSize size;
    const std::size_t pixelBytes, byteCount;
    const int file; // the pixels, and behind them the document
    uchar* bytes = nullptr;
    std::unique_ptr<PageServer> server; // as long as it draws
    bool isDrawn = false;
};
