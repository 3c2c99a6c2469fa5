#include "Kernels/KernelTask.h"

#include "Foundation/Everlasting.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <utility>

namespace {

using LivingTasks = std::unordered_map<int, KernelTask*>;

LivingTasks& livingTasks()
{
    static Everlasting<LivingTasks> only;
    return *only;
}

int lastSerial = 0;

}

KernelTask::KernelTask() : serial(++lastSerial)
{
    livingTasks().emplace(serial, this);
}

KernelTask::~KernelTask()
{
    livingTasks().erase(serial);
}

KernelTask* TaskRef::get() const
{
    LivingTasks const& tasks = livingTasks();
    auto const found = tasks.find(serial);
    return found == tasks.end() ? nullptr : found->second;
}

KernelTask& AddTask(KernelTask& level, std::unique_ptr<KernelTask> task, bool isFirst)
{
    task->parent = &level;
    return *(isFirst ? level.queue.emplace_front(std::move(task))
                     : level.queue.emplace_back(std::move(task)));
}

std::unique_ptr<KernelTask> TakeTask(KernelTask& task)
{
    auto& siblings = task.parent->queue;
    auto const found =
        std::ranges::find_if(siblings, [&](auto const& other) { return other.get() == &task; });
    std::unique_ptr<KernelTask> taken = std::move(*found);
    auto const place = siblings.erase(found);
    for (auto const& child : taken->queue)
        child->parent = taken->parent;
    siblings.insert(place, std::make_move_iterator(taken->queue.begin()),
                    std::make_move_iterator(taken->queue.end()));
    taken->queue.clear();
    taken->parent = nullptr;
    return taken;
}

void ForEachTask(KernelTask& task, std::function<void(KernelTask&)> const& visit)
{
    visit(task);
    for (auto const& child : task.queue)
        ForEachTask(*child, visit);
}
