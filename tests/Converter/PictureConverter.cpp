// A program that converts pictures, and can do it badly. What it does stands in the name of the function that
// it is called by.
#include "Synaptor/Synaptor.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>
#include <unistd.h>

namespace {

constexpr char const* Functions[] = {"Good", "Failing", "Lying", "Dying", "Stalling"};

void define(SYLink* link)
{
    SYPutString(link, "a greeting");
    int ordinal = 0;
    for (char const* const name : Functions) {
        SYPutFunction(link, "DefineExternal", 3);
        SYPutString(link, (std::string(name) + "[file_, data_, options_]").c_str());
        SYPutString(link, "{file, data, options}");
        SYPutInteger(link, ordinal++);
    }
    SYPutSymbol(link, "End");
    SYFlush(link);
}

// Two pixels, one above the other: blue below red.
void putPixels(SYLink* link, int largest)
{
    const int samples[] = {0, 0, largest, largest, 0, 0}, dimensions[] = {2, 1, 3};
    SYPutFunction(link, "System`ConvertersDump`RasterDataPacket", 3);
    SYPutSymbol(link, "Integer");
    SYPutInteger(link, largest);
    SYPutIntegerArray(link, samples, dimensions, 3);
}

// CallPacket[ordinal, {file, …}]
void answer(SYLink* link)
{
    char const* head = nullptr;
    char const* file = nullptr;
    int count = 0, ordinal = 0, length = 0;
    if (!SYGetFunction(link, &head, &count) || !SYGetInteger(link, &ordinal) ||
        !SYGetFunction(link, &head, &length) || !SYGetString(link, &file))
        _exit(1);
    const std::string path = file;
    SYNewPacket(link);
    const std::string function = Functions[ordinal];
    const bool isExport = length == 3;
    if (function == "Dying")
        _exit(1);
    if (function == "Stalling")
        for (;;)
            pause();
    if (function == "Failing")
        SYPutSymbol(link, "$Failed");
    else if (function == "Lying")
        putPixels(link, 0);
    else if (isExport) {
        std::ofstream(path) << "exported";
        SYPutString(link, path.c_str());
    } else
        putPixels(link, 65535);
    SYEndPacket(link);
    SYFlush(link);
}

}

int main(int argumentCount, char** arguments)
{
    int error = 0;
    SYLink* const link = SYOpenArgcArgv(SYInitialize(), argumentCount, arguments, &error);
    if (!link || !SYConnect(link))
        return 1;
    define(link);
    while (SYGetNext(link) != 0 && SYError(link) == 0)
        answer(link);
    return 0;
}
