#include "Kernels/Output/OtherKernelsResults.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Kernels/Kernel.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Output/OutputCells.h"
#include "Options/StyleOptionNumbers.h"

#include <string>
#include <string_view>

namespace {

// % and %5 where a value is expected. Others have %pi, remainders and comments there.
bool usesResults(std::u16string_view input)
{
    bool isInText = false, isBehindValue = false;
    for (std::size_t i = 0; i < input.size(); ++i) {
        const char16_t character = input[i];
        isInText ^= character == '"';
        if (character == '%' && !isInText && !isBehindValue) {
            const std::size_t next = input.find_first_not_of(u' ', i + 1);
            if (next == input.npos || !IsASCIILetter(input[next]))
                return true;
        }
        if (character != ' ')
            isBehindValue = character == '"' || IsClosingBracket(character) ||
                            !(character == '\n' || IsASCIIPunctuation(character));
    }
    return false;
}

Cell* inputAbove(Cell& input)
{
    Cell* above = input.node().previous;
    while (above && !above->isOn(StyleOption::Evaluatable))
        above = above->node().previous;
    return above;
}

}

void RemarkOnOtherKernelsResult(Kernel const& kernel, KernelTask& task)
{
    Cell* const input = task.place.listedCell();
    Cell* const above = input ? inputAbove(*input) : nullptr;
    char const* const answerer = above ? EvaluatorAt({input->notebook(), *above}) : kernel.name;
    if (answerer == kernel.name || std::string_view(answerer) == "None")
        return;
    if (!usesResults(task.text ? *task.text : CellScope(*input).shown().asText(TextUse::Input)))
        return;
    const std::string name = kernel.name, other = answerer;
    const String remark("% is the last result of " + name + ". The input above is for " + other +
                        ": copy its result, or choose Evaluation | Cell's Kernel | " + other + ".");
    const OutputPlace place = PlaceOfTask(&task);
    InsertOutputCell(place,
                     MakeOutputTextCell(place, remark.view(), GeneratedCellStyle(place, OutputKind::Message)),
                     &task);
}
