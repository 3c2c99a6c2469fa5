// Programs that convert pictures: those that do it, and those that don't.
#include "Expressions/ParseExpr.h"
#include "Files/FileOpeners.h"
#include "Files/PictureConverters.h"
#include "Images/PixelAccess.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/FileCells.h"
#include "Platform/UserInterrupt.h"
#include "Support/Evaluating.h"
#include "Support/Fixtures.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

void registerConverter(std::string const& use, std::string const& function, std::string const& options = "")
{
    const std::string program = test::programPath("PictureConverter");
    ServeOwnPacket({}, {},
                   ParseStringToExpr("RegisterConverter[" + use +
                                     ", {{\"Odd\"}, {\"Odd\"}}, {\"*.odd\"}, \"" + program + "\", " +
                                     function + ", RasterDataPacket" + options + "]"));
}

std::string pathOfPicture()
{
    const std::string path = testing::TempDir() + "picture.ODD";
    std::ofstream(path) << "odd";
    return path;
}

}

TEST(Converters, ReadFilesThatTheProgramDoesNotKnow)
{
    const std::string path = pathOfPicture();
    for (std::string const options : {"", ", Persist -> False"}) {
        registerConverter("Import", "Good", options);
        for (int time = 0; time < 2; ++time) {
            const CountedRef<Bitmap> bitmap = GetPictureConverters().importFile(path);
            ASSERT_TRUE(bitmap);
            ASSERT_EQ(bitmap->pixels->height(), 2);
            EXPECT_EQ(GetBitmapPixel(bitmap.get(), 0, 0), 0xFFFF0000);
            EXPECT_EQ(GetBitmapPixel(bitmap.get(), 0, 1), 0xFF0000FF);
        }
    }
    Clipboard cells;
    ASSERT_TRUE(IsImportedFile(path));
    ASSERT_TRUE(TakeCellsOfFiles({path}, cells));
    EXPECT_EQ(cells.cells().first()->type, CellType::Bitmap);
}

TEST(Converters, WriteFilesInTheirFormats)
{
    registerConverter("Export", "Good");
    const std::string path = testing::TempDir() + "exported.odd";
    std::filesystem::remove(path);
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Words", "Text"])");
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionSaveSpecial:{\"" + path + "\",\"Odd\"}");
    EXPECT_EQ(test::readFile(path), "exported");
}

TEST(Converters, ThatFailAreMissedByNobody)
{
    const std::string path = pathOfPicture();
    for (char const* const function : {"Failing", "Lying", "Dying", "Stalling", "Missing"}) {
        registerConverter("Import", function);
        const bool isEndless = function == std::string_view("Stalling");
        const TimeLimitScope limit(isEndless ? std::chrono::milliseconds(300) : test::Patience);
        EXPECT_FALSE(GetPictureConverters().importFile(path)) << function;
    }
    // The next one is not harmed.
    registerConverter("Import", "Good");
    EXPECT_TRUE(GetPictureConverters().importFile(path));
}
