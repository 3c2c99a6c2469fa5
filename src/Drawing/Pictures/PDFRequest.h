// Asks something of a PDF document. Another process reads it: damaged ones take minutes and gigabytes or end
// whoever reads them, and a sound page may take long to draw.
#pragma once

#include <memory>
#include <QImage>
#include <string>
#include <string_view>

class PDFServer;

struct PDFQuestion
{
    enum Subject
    {
        Size, // of the page, and how many there are
        Text,
        Picture
    };

    Subject subject = Size;
    int page = 0;
    int width = 0, height = 0; // of the picture, in pixels
    int mostWork = 3;          // seconds of a processor
};

struct PDFAnswer
{
    int pageCount = 0;              // 0 for what can't be read
    double width = 0, height = 0;   // of the page, in points
    std::size_t characterCount = 0; // of the text
};

class PDFRequest
{
public:
    PDFRequest(std::string_view document, PDFQuestion const& question);
    ~PDFRequest();
    PDFRequest(PDFRequest const&) = delete;
    PDFRequest& operator=(PDFRequest const&) = delete;

    // So many that others had better wait.
    static bool areMany();

    // Waits for so many seconds, or however long it takes.
    bool isOver(double patience);
    PDFAnswer const& await();

    std::u16string text() const;
    // Null when the page could not be drawn.
    QImage image() const;

private:
    void start(bool isSecondTry);

    const PDFQuestion question;
    const std::size_t byteCount;
    const int file; // room for text or pixels, and behind it the document
    unsigned char* bytes = nullptr;
    std::unique_ptr<PDFServer> server; // as long as it works
    PDFAnswer answer;
};
