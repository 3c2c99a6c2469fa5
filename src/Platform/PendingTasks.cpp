#include "Platform/PendingTasks.h"

#include "Foundation/Everlasting.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace {

struct NumberedTask
{
    int number;
    PendingTask task;
    bool isStarted = false;
};

// Steps may add and remove tasks, also their own.
struct TaskList
{
    std::vector<std::shared_ptr<NumberedTask>> tasks;
    std::size_t turn = 0; // whose it is
    int lastNumber = 0;

    std::shared_ptr<NumberedTask> take(int number)
    {
        const auto found = std::ranges::find(tasks, number, [](auto const& task) { return task->number; });
        if (found == tasks.end())
            return nullptr;
        if (std::size_t(found - tasks.begin()) < turn)
            --turn;
        std::shared_ptr<NumberedTask> task = std::move(*found);
        tasks.erase(found);
        return task;
    }
};

TaskList& taskList()
{
    static Everlasting<TaskList> only;
    return *only;
}

bool runStep(NumberedTask& task)
{
    const bool isFirst = !std::exchange(task.isStarted, true);
    return isFirst && task.task.firstStep ? task.task.firstStep() : task.task.nextStep();
}

}

int AddPendingTask(PendingTask task)
{
    TaskList& list = taskList();
    list.tasks.insert(list.tasks.begin(),
                      std::make_shared<NumberedTask>(NumberedTask{++list.lastNumber, std::move(task)}));
    if (list.turn > 0)
        ++list.turn;
    return list.lastNumber;
}

void RemovePendingTask(int number, bool completes)
{
    const std::shared_ptr<NumberedTask> task = taskList().take(number);
    if (task && completes && task->task.completion)
        task->task.completion();
}

bool RunOnePendingTask()
{
    TaskList& list = taskList();
    if (list.tasks.empty())
        return false;
    if (list.turn >= list.tasks.size())
        list.turn = 0;
    const std::shared_ptr<NumberedTask> task = list.tasks[list.turn++];
    if (runStep(*task))
        RemovePendingTask(task->number, true);
    return true;
}
