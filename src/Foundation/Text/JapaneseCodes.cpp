#include "Foundation/Text/JapaneseCodes.h"

namespace {

// Row and cell of the common character table, both from 0x21 on.
struct JISCode
{
    int row, cell;
};

// Shift-JIS puts two rows behind one lead byte: the odd one in cells up to 0x9E, the even one behind it.
JISCode shiftJISToJIS(int lead, int trail)
{
    const bool isOdd = trail < 0x9F;
    const int row = (lead - (lead < 0xA0 ? 0x70 : 0xB0)) * 2 - int(isOdd);
    // Cells leave out 0x7F.
    const int cell = isOdd ? trail - (trail < 0x80 ? 0x1F : 0x20) : trail - 0x7E;
    return {row, cell};
}

JISCode jisToShiftJIS(int row, int cell)
{
    const int lead = (row + 1) / 2 + (row < 0x5F ? 0x70 : 0xB0);
    const int trail = row % 2 != 0 ? cell + (cell < 0x60 ? 0x1F : 0x20) : cell + 0x7E;
    return {lead, trail};
}

bool isLeadByte(int byte)
{
    return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
}

}

void ShiftJISToEUCInPlace(char* text, int n)
{
    for (int i = 0; i + 1 < n; ++i) {
        const int lead = (unsigned char)text[i];
        if (!isLeadByte(lead))
            continue;
        const JISCode code = shiftJISToJIS(lead, (unsigned char)text[i + 1]);
        text[i] = char(code.row | 0x80);
        text[++i] = char(code.cell | 0x80);
    }
}

void EUCToShiftJISInPlace(char* text, int n)
{
    for (int i = 0; i + 1 < n; ++i) {
        const int lead = (unsigned char)text[i];
        if (lead <= 0x80)
            continue;
        const JISCode code = jisToShiftJIS(lead & 0x7F, text[i + 1] & 0x7F);
        text[i] = char(code.row);
        text[++i] = char(code.cell);
    }
}
