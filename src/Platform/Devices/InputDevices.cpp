#include "Platform/Devices/InputDevices.h"

#include "Foundation/System/MainLoop.h"

#include <fcntl.h>
#include <filesystem>
#include <libevdev/libevdev.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace {

constexpr char const* Folder = "/dev/input";

class Descriptor
{
public:
    explicit Descriptor(int number) : number(number) {}
    ~Descriptor()
    {
        if (number >= 0)
            close(number);
    }
    Descriptor(Descriptor const&) = delete;
    Descriptor& operator=(Descriptor const&) = delete;
    int const number;
};

class MachineInputDevice final : public InputDevice
{
public:
    MachineInputDevice(std::unique_ptr<Descriptor> file, bool isWritable, libevdev* device)
        : file(std::move(file)), isWritable(isWritable), device(device)
    {
        if (MainLoop* const loop = GetMainLoop())
            watcher = loop->watch(this->file->number, [this] { readChanges(); });
    }
    ~MachineInputDevice() override { libevdev_free(device); }

    libevdev& description() const override { return *device; }
    bool setLight(unsigned code, bool isOn) override
    {
        return isWritable &&
               libevdev_kernel_set_led_value(device, code, isOn ? LIBEVDEV_LED_ON : LIBEVDEV_LED_OFF) == 0;
    }
    bool isConnected() const override
    {
        int version = 0;
        return ioctl(file->number, EVIOCGVERSION, &version) == 0;
    }

private:
    void readChanges()
    {
        input_event event;
        bool isReported = false;
        int status = 0;
        unsigned flags = LIBEVDEV_READ_FLAG_NORMAL;
        while ((status = libevdev_next_event(device, flags, &event)) >= 0) {
            flags = status == LIBEVDEV_READ_STATUS_SYNC ? LIBEVDEV_READ_FLAG_SYNC : LIBEVDEV_READ_FLAG_NORMAL;
            isReported |= event.type == EV_SYN || status == LIBEVDEV_READ_STATUS_SYNC;
        }
        if (status != -EAGAIN)
            watcher->setEnabled(false); // it was unplugged
        if (isReported && changed)
            changed();
    }

    std::unique_ptr<Descriptor> const file;
    bool const isWritable;
    libevdev* const device;
    std::unique_ptr<MainLoop::Watcher> watcher;
};

class MachineInputDevices final : public InputDevices
{
public:
    MachineInputDevices() : changes(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        MainLoop* const loop = GetMainLoop();
        if (changes.number < 0 || !loop)
            return;
        inotify_add_watch(changes.number, Folder, IN_CREATE | IN_DELETE | IN_ATTRIB);
        watcher = loop->watch(changes.number, [this] { readChanges(); });
    }

    std::vector<std::string> names() const override
    {
        std::vector<std::string> names;
        std::error_code error;
        for (std::filesystem::directory_iterator entry(Folder, error), end; !error && entry != end;
             entry.increment(error))
            if (std::string name = entry->path().filename(); name.starts_with("event"))
                names.push_back(std::move(name));
        return names;
    }

    std::unique_ptr<InputDevice> open(std::string const& name) override
    {
        const std::string path = std::string(Folder) + "/" + name;
        auto file = std::make_unique<Descriptor>(::open(path.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
        const bool isWritable = file->number >= 0;
        if (!isWritable)
            file = std::make_unique<Descriptor>(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
        libevdev* device = nullptr;
        if (file->number < 0 || libevdev_new_from_fd(file->number, &device) != 0)
            return nullptr;
        return std::make_unique<MachineInputDevice>(std::move(file), isWritable, device);
    }

private:
    void readChanges()
    {
        alignas(inotify_event) char events[4096];
        while (read(changes.number, events, sizeof events) > 0) {
        }
        if (changed)
            changed();
    }

    const Descriptor changes;
    std::unique_ptr<MainLoop::Watcher> watcher;
};

}

std::unique_ptr<InputDevices> MakeMachineInputDevices()
{
    return std::make_unique<MachineInputDevices>();
}
