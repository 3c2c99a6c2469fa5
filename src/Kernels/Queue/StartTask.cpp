// A task becomes the packet that the kernel evaluates.
#include "Cells/EvaluationInput.h"
#include "Kernels/Queue/EvaluationQueue.h"

namespace {

void putContent(Kernel& kernel, KernelTask& task, SYLink* link)
{
    if (auto const* const expression = std::get_if<ExprRef>(&task.content))
        (*expression)->putToLink(link);
    else if (auto const* const write = std::get_if<std::function<void(Kernel&, SYLink*)>>(&task.content))
        (*write)(kernel, link);
    else if (auto const* const text = std::get_if<std::string>(&task.content))
        SYPutString(link, text->c_str());
}

}

void StartTask(Kernel& kernel, KernelTask& task)
{
    if (task.needsSettings && QueueChangedSetting(kernel, task))
        return;
    task.isStarted = true;
    kernel.interrupt.clear();
    // Nothing is sent to a new kernel: its first prompt comes by itself.
    if (!task.place.cell && task.content.index() == 0)
        return;
    SYLink* const link = kernel.links.main.get();
    if (task.kind == TaskKind::Cell) {
        SYPutFunction(link, "EnterExpressionPacket", 1);
        SYPutFunction(link, "MakeExpression", 2);
        CellSendToKernel(*task.place.cell, link);
    } else {
        SYPutFunction(link, "EvaluatePacket", 1);
        putContent(kernel, task, link);
    }
    SYEndPacket(link);
    SYFlush(link);
}
