// What the next text or expression of a kernel is. The packet before it says so; without one it was printed.
#pragma once

enum class OutputKind
{
    Result,
    Picture,
    Message,
    SyntaxMessage,
    Print,
    ConsoleMessage, // concerns no evaluation
    PrintTemporary  // goes when the evaluation is done
};

constexpr bool IsMessage(OutputKind kind)
{
    return kind == OutputKind::Message || kind == OutputKind::SyntaxMessage ||
           kind == OutputKind::ConsoleMessage;
}
