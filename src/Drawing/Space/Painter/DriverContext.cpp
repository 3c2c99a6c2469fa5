#include "Drawing/Space/Painter/DriverContext.h"

#include "Drawing/Space/Painter/GL.h"
#include "Drawing/Space/SceneView.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <string_view>
#include <vector>

namespace {

template <class Function>
Function extension(char const* name)
{
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

std::vector<EGLDeviceEXT> listDevices()
{
    const auto query = extension<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    EGLint count = 0;
    if (!query || !query(0, nullptr, &count))
        return {};
    std::vector<EGLDeviceEXT> devices(std::size_t(std::max(count, 0)));
    if (!query(count, devices.data(), &count))
        return {};
    devices.resize(std::size_t(std::max(count, 0)));
    return devices;
}

bool isSoftware(EGLDeviceEXT device)
{
    const auto query = extension<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    char const* const extensions = query ? query(device, EGL_EXTENSIONS) : nullptr;
    return extensions &&
           std::string_view(extensions).find("EGL_MESA_device_software") != std::string_view::npos;
}

bool hasAllThatIsNeeded()
{
    const auto limit = [](GLenum name) {
        GLint value = 0;
        glGetIntegerv(name, &value);
        return value;
    };
    return limit(GL_MAX_VERTEX_SHADER_STORAGE_BLOCKS) >= 4 &&
           limit(GL_MAX_FRAGMENT_SHADER_STORAGE_BLOCKS) >= 4 && limit(GL_MAX_SAMPLES) >= SamplesPerPixel &&
           limit(GL_MAX_DEPTH_TEXTURE_SAMPLES) >= SamplesPerPixel;
}

}

std::unique_ptr<DriverContext> DriverContext::create(SceneDriver driver)
{
    const auto displayOf = extension<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    for (EGLDeviceEXT device : displayOf ? listDevices() : std::vector<EGLDeviceEXT>()) {
        if (isSoftware(device) != (driver == SceneDriver::Software))
            continue;
        const EGLDisplay display = displayOf(EGL_PLATFORM_DEVICE_EXT, device, nullptr);
        if (!display || !eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
            continue;
        constexpr EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION,
                                         4,
                                         EGL_CONTEXT_MINOR_VERSION,
                                         3,
                                         EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                         EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                         EGL_NONE};
        const EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
        if (!context)
            continue;
        std::unique_ptr<DriverContext> made(new DriverContext(display, context));
        if (eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context) && hasAllThatIsNeeded())
            return made;
    }
    return nullptr;
}

DriverContext::~DriverContext()
{
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, context);
}

void DriverContext::makeCurrent() const
{
    if (eglGetCurrentContext() != context)
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
}
