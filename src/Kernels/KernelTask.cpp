#include "Kernels/KernelTask.h"

#include "Foundation/Everlasting.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <utility>

namespace {

struct LivingTasks
{
    std::unordered_map<int, KernelTask*> bySerial;
    std::unordered_multimap<int, KernelTask*> byCell; // that are in a queue
};

LivingTasks& livingTasks()
{
    static Everlasting<LivingTasks> only;
    return *only;
}

void takeFromCell(KernelTask& task)
{
    auto [first, last] = livingTasks().byCell.equal_range(std::exchange(task.listedCell, 0));
    while (first != last && first->second != &task)
        ++first;
    if (first != last)
        livingTasks().byCell.erase(first);
}

// Also a task that comes from another queue.
void listUnderCell(KernelTask& task)
{
    takeFromCell(task);
    if (!task.place.cell)
        return;
    task.listedCell = task.place.cell->number;
    livingTasks().byCell.emplace(task.listedCell, &task);
}

int lastSerial = 0;

}

KernelTask::KernelTask() : serial(++lastSerial)
{
    livingTasks().bySerial.emplace(serial, this);
}

KernelTask::~KernelTask()
{
    end.request_stop();
    takeFromCell(*this);
    livingTasks().bySerial.erase(serial);
}

KernelTask::SelectedPart* KernelTask::selectedPart()
{
    auto* const conversion = std::get_if<Conversion>(&kind);
    return conversion ? &conversion->part : std::get_if<SelectedPart>(&kind);
}

LivePlace KernelTask::button() const
{
    auto const* const action = std::get_if<Action>(&kind);
    return action ? action->button : LivePlace();
}

KernelTask* TaskRef::get() const
{
    auto const& tasks = livingTasks().bySerial;
    auto const found = tasks.find(serial);
    return found == tasks.end() ? nullptr : found->second;
}

KernelTask& AddTask(KernelTask& level, std::unique_ptr<KernelTask> task, bool isFirst)
{
    task->parent = &level;
    listUnderCell(*task);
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
    siblings.splice(place, taken->queue);
    takeFromCell(*taken);
    taken->parent = nullptr;
    return taken;
}

std::vector<KernelTask*> TasksOfCell(Cell const& cell)
{
    std::vector<KernelTask*> tasks;
    auto const [first, last] = livingTasks().byCell.equal_range(cell.number);
    for (auto entry = first; entry != last; ++entry)
        tasks.push_back(entry->second);
    return tasks;
}

void ForEachTask(KernelTask& task, std::function<void(KernelTask&)> const& visit)
{
    visit(task);
    for (auto const& child : task.queue)
        ForEachTask(*child, visit);
}
