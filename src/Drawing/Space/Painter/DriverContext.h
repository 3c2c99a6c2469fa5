// A driver's context for pictures in space, without a window or a display.
#pragma once

#include <memory>

enum class SceneDriver : unsigned char;

// Lives on the driver's thread, where it is current from its making on.
class DriverContext
{
public:
    // Null when there is no such driver, or it lacks what pictures in space need.
    static std::unique_ptr<DriverContext> create(SceneDriver driver);
    ~DriverContext();
    DriverContext(DriverContext const&) = delete;
    DriverContext& operator=(DriverContext const&) = delete;

    void makeCurrent() const;

private:
    DriverContext(void* display, void* context) : display(display), context(context) {}

    void* display;
    void* context;
};
