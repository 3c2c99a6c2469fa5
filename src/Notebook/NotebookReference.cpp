#include "Notebook/NotebookReference.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/Notebook.h"

ExprRef NotebookReference(Notebook const* notebook)
{
    static const ExprRef head = MakeSymbolExpr("NotebookObject"), program = MakeSymbolExpr("$FrontEnd");
    return notebook ? MakeFunctionExpr(head, program, MakeIntegerExpr(notebook->number))
                    : ExprRef(Symbol::Failed);
}
