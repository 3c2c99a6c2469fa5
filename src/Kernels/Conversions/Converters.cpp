#include "Kernels/Conversions/Converters.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/FindFile.h"
#include "Files/PictureConverters.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Images/RasterData.h"
#include "Kernels/Conversions/ConverterProgram.h"
#include "Kernels/KernelLinks.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/Paths.h"
#include "Resources/SystemQueries.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <filesystem>
#include <memory>

namespace {

struct Converter
{
    bool imports = false;
    std::string format;
    std::vector<std::string> patterns; // of file names, each with an ending
    std::string program, function;
    bool takesPixels = false; // others get notebooks
    bool staysOpen = true;
    int kernel = 0; // that has registered it
    std::shared_ptr<ConverterProgram> running;
};

std::vector<Converter>& converters()
{
    static Everlasting<std::vector<Converter>> only;
    return *only;
}

// Registrations.

[[noreturn]] void refuse(TextResource reason)
{
    throw PacketError{String(GetTextResourceString(reason)).toUTF8()};
}

std::vector<std::string> textsOf(ExprObject const& list, TextResource reason)
{
    std::vector<std::string> texts;
    if (!list.isList())
        refuse(TextResource::converterListError);
    for (int i = 1; i <= list.length(); ++i) {
        if (!list.part(i)->isString())
            refuse(reason);
        texts.push_back(ToUTF8(DecodeLinkText(list.text(i))));
    }
    return texts;
}

std::string_view symbolOf(ExprObject const& symbol, TextResource reason)
{
    if (!symbol.isSymbol())
        refuse(reason);
    return WithoutFrontEndContext(symbol.text());
}

// RegisterConverter[Import, {{"PNG"}, {"PNG"}}, {"*.png"}, "Convert", ImportFile, RasterDataPacket, options…]
void registerConverter(PacketCall& call)
{
    using enum TextResource;
    Converter converter;
    const ExprRef direction = call.argument(), names = call.argument(), patterns = call.argument();
    const std::string_view use = symbolOf(*direction, converterDirectionError);
    if (use != "Import" && use != "Export")
        refuse(converterDirectionError);
    converter.imports = use == "Import";
    if (!names->isListOf(2) || !names->part(1)->isListOf(1))
        refuse(converterListError);
    converter.format = textsOf(*names->part(1), converterNameError).front();
    textsOf(*names->part(2), converterFormatError);
    converter.patterns = textsOf(*patterns, converterPatternError);
    converter.program = PathOf(*call.argument());
    if (converter.program.empty())
        refuse(converterProgramError);
    const ExprRef function = call.argument(), data = call.argument();
    converter.function = symbolOf(*function, converterFunctionError);
    const std::string_view kind = symbolOf(*data, converterDataTypeError);
    if (kind != "RasterDataPacket" && kind != "Notebook")
        refuse(converterDataTypeError);
    converter.takesPixels = kind == "RasterDataPacket";
    converter.staysOpen = call.option("Persist", true);
    converter.kernel = call.kernel ? call.kernel->number : 0;

    const auto before = std::ranges::find_if(converters(), [&](Converter const& other) {
        return other.imports == converter.imports && other.format == converter.format;
    });
    if (before == converters().end())
        converters().push_back(std::move(converter));
    else
        *before = std::move(converter);
}

// Calls.

std::string findProgram(std::string const& name)
{
    const std::string found = FindFileInPaths(name, StyleOption::ConvertersPath);
    return found.empty()
               ? FindFileInPaths(JoinPathComponents({"Binaries", std::string(SystemNameWord), name}),
                                 StyleOption::ConvertersPath)
               : found;
}

// The user's settings for the format.
ExprRef optionsFor(Converter const& converter)
{
    const CommandOrOption settings = converter.imports ? CommandOrOption::ConversionOptionsImportOptions
                                                       : CommandOrOption::ConversionOptionsExportOptions;
    const ExprRef options = CellStyleSubValue(GetGlobalCellStyle(), settings, converter.format.c_str());
    return options->isList() ? options : MakeListExpr(std::span<ExprRef const>());
}

// Null without an answer. Others may register meanwhile.
ExprRef convert(Converter converter, std::vector<ExprRef> arguments)
{
    std::shared_ptr<ConverterProgram> program = std::move(converter.running);
    if (!program || !*program)
        program = std::make_shared<ConverterProgram>(findProgram(converter.program), converter.function);
    if (!*program)
        return nullptr;
    arguments.push_back(optionsFor(converter));
    ExprRef answer = program->call(MakeListExpr(std::span<ExprRef const>(arguments)), converter.kernel);
    if (converter.staysOpen)
        for (Converter& present : converters())
            if (present.imports == converter.imports && present.format == converter.format &&
                present.program == converter.program)
                present.running = program;
    return answer;
}

bool isSameEnding(std::string_view pattern, std::string const& path)
{
    const auto ending = [](std::string_view name) {
        std::string text = name.find('.') == name.npos ? "" : std::string(name.substr(name.rfind('.')));
        std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
        return text;
    };
    return !ending(path).empty() && ending(pattern) == ending(path);
}

class RegisteredConverters final : public PictureConverters
{
    bool canImport(std::string_view path) const override { return importerOf(path); }
    CountedRef<Bitmap> importFile(std::string const& path) const override
    {
        Converter const* const converter = importerOf(path);
        const ExprRef answer = converter ? convert(*converter, {BytesExpr(path)}) : ExprRef();
        if (!answer)
            return nullptr;
        const bool isWrapped = answer->isCallOf("System`ConvertersDump`FromRasterDataPacket", 1);
        return BitmapOfRasterData(isWrapped ? *answer->part(1) : *answer);
    }
    bool canExport(std::string_view format) const override { return exporterOf(format); }
    bool exportFile(std::string const& path, std::string_view format, Bitmap const& bitmap) const override
    {
        Converter const* const converter = exporterOf(format);
        const ExprRef answer =
            converter ? convert(*converter, {BytesExpr(path), RasterDataPacket(bitmap)}) : ExprRef();
        return answer && !(answer == Symbol::Failed) && std::filesystem::exists(path);
    }

    static Converter const* importerOf(std::string_view path)
    {
        return find([&](Converter const& converter) {
            return converter.imports &&
                   std::ranges::any_of(converter.patterns, [&](std::string const& pattern) {
                       return isSameEnding(pattern, std::string(path));
                   });
        });
    }
    static Converter const* exporterOf(std::string_view format)
    {
        return find(
            [&](Converter const& converter) { return !converter.imports && converter.format == format; });
    }
    template <class Test>
    static Converter const* find(Test const& test)
    {
        const auto found = std::ranges::find_if(converters(), [&](Converter const& converter) {
            return converter.takesPixels && test(converter);
        });
        return found == converters().end() ? nullptr : &*found;
    }
};

constexpr PacketHandler Handlers[] = {{PacketCommand::RegisterConverter, registerConverter, 6}};

// Programs that work on a picture that they were sent, until they have answered.
std::vector<std::unique_ptr<KernelLink>>& busyLinks()
{
    static Everlasting<std::vector<std::unique_ptr<KernelLink>>> only;
    return *only;
}

}

bool SendToRunningConverter(std::vector<std::string> const& linkWords, int function, ExprRef arguments)
{
    std::erase_if(busyLinks(), [](std::unique_ptr<KernelLink> const& link) {
        return SYError(link->get()) != 0 || SYReady(link->get());
    });
    int error = 0;
    SYLinkHandle link = OpenKernelLink(linkWords, error);
    if (!link)
        return false;
    MakeFunctionExpr("CallPacket", MakeIntegerExpr(function), std::move(arguments))->putToLink(link.get());
    SYEndPacket(link.get());
    SYFlush(link.get());
    busyLinks().push_back(std::make_unique<KernelLink>());
    busyLinks().back()->link = std::move(link);
    return true;
}

void InitConverters()
{
    static Everlasting<RegisteredConverters> registered;
    SetPictureConverters(&*registered);
    AddPacketHandlers(Handlers);
}
