#include "Drawing/Space/PaintScene.h"

#include "Drawing/Space/Painter/DriverFailure.h"
#include "Drawing/Space/Painter/DriverThread.h"
#include "Drawing/Space/Painter/ScenePainter.h"
#include "Foundation/Everlasting.h"
#include "Images/Bitmap.h"

#include <cmath>

namespace {

// The painters by their drivers, on the drivers' thread. One whose driver has failed is not tried again.
class ScenePainters
{
public:
    // Null when there is none.
    ScenePainter* find(SceneDriver driver)
    {
        Entry& entry = entries[std::size_t(driver)];
        if (!std::exchange(entry.isTried, true))
            if (std::unique_ptr<DriverContext> context = DriverContext::create(driver))
                entry.painter = std::make_unique<ScenePainter>(std::move(context));
        return entry.painter.get();
    }
    void dismiss(SceneDriver driver) { entries[std::size_t(driver)].painter.reset(); }

    void forget(std::uint64_t scene)
    {
        for (Entry& entry : entries)
            if (entry.painter)
                entry.painter->forget(scene);
    }

private:
    struct Entry
    {
        bool isTried = false;
        std::unique_ptr<ScenePainter> painter;
    };
    std::array<Entry, 2> entries;
};

ScenePainters& painters()
{
    static Everlasting<ScenePainters> only;
    return *only;
}

// Cards first, unless software is asked for.
std::span<SceneDriver const> driversFor(SceneDriver wanted)
{
    static constexpr SceneDriver all[] = {SceneDriver::Automatic, SceneDriver::Software};
    return std::span(all).subspan(wanted == SceneDriver::Software ? 1 : 0);
}

}

class DeviceTicket
{
public:
    DeviceTicket() : number(++last) {}
    ~DeviceTicket()
    {
        PostToDriverThread([number = number] { painters().forget(number); });
    }
    DeviceTicket(DeviceTicket const&) = delete;
    DeviceTicket& operator=(DeviceTicket const&) = delete;

    const std::uint64_t number;

private:
    static inline std::uint64_t last = 0;
};

CountedRef<Bitmap> PaintScene(Scene const& scene, SceneView const& view, PictureWish const& wish)
{
    const double width = std::ceil(FixCoordToPoints(wish.area.width()) * wish.density - 1e-6),
                 height = std::ceil(FixCoordToPoints(wish.area.height()) * wish.density - 1e-6);
    if (!(width >= 1 && width <= PixelBuffer::LongestSide) ||
        !(height >= 1 && height <= PixelBuffer::LongestSide))
        return nullptr;
    CountedRef<Bitmap> bitmap = Bitmap::create(int(width), int(height), true);
    if (!bitmap)
        return nullptr;
    if (scene.isEmpty() || !view.isUsable()) {
        bitmap->pixels->clear({}, 0);
        return bitmap;
    }
    if (!scene.onDevice)
        scene.onDevice = std::make_shared<DeviceTicket>();

    const PictureRows rows = {reinterpret_cast<std::uint32_t*>(bitmap->pixels->row(0)), int(width),
                              int(height), bitmap->pixels->stride() / sizeof(std::uint32_t)};
    bool isPainted = false;
    RunOnDriverThread([&] {
        for (const SceneDriver driver : driversFor(wish.driver)) {
            try {
                ScenePainter* const painter = painters().find(driver);
                if (!painter)
                    continue;
                painter->paint(scene.onDevice->number, scene, view, wish, rows);
                isPainted = true;
                return;
            } catch (DriverFailure const&) {
                painters().dismiss(driver);
            } catch (std::bad_alloc const&) {
                // There is no memory for this scene; others may be smaller.
            }
        }
    });
    return isPainted ? bitmap : nullptr;
}
