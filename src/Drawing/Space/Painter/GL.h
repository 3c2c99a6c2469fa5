// OpenGL's calls and names, and small owners for what a driver keeps. All of it belongs to the driver's
// thread.
#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>
#include <span>
#include <utility>

constexpr int SamplesPerPixel = 4;

class DriverBuffer
{
public:
    DriverBuffer() = default;
    ~DriverBuffer() { glDeleteBuffers(1, &name); }
    DriverBuffer(DriverBuffer&& other) noexcept
        : name(std::exchange(other.name, 0u)), size(std::exchange(other.size, 0))
    {}
    DriverBuffer& operator=(DriverBuffer&& other) noexcept
    {
        std::swap(name, other.name);
        std::swap(size, other.size);
        return *this;
    }

    template <class T>
    void set(std::span<T const> elements, GLenum usage = GL_STATIC_DRAW)
    {
        setBytes(elements.data(), GLsizeiptr(elements.size_bytes()), usage);
    }
    // Room without a content.
    void reserve(GLsizeiptr bytes)
    {
        if (bytes > size)
            setBytes(nullptr, bytes, GL_DYNAMIC_COPY);
    }

    void bind(GLenum target) const { glBindBuffer(target, name); }
    // To a block that shaders name by its number.
    void bindBlock(GLuint number, GLenum target = GL_SHADER_STORAGE_BUFFER) const
    {
        glBindBufferBase(target, number, name);
    }
    GLsizeiptr getSize() const { return size; }

private:
    void setBytes(void const* bytes, GLsizeiptr count, GLenum usage)
    {
        if (!name)
            glGenBuffers(1, &name);
        glBindBuffer(GL_COPY_WRITE_BUFFER, name);
        // A block of no bytes cannot be bound.
        static constexpr std::byte nothing[16] = {};
        size = count > 0 ? count : GLsizeiptr(sizeof nothing);
        glBufferData(GL_COPY_WRITE_BUFFER, size, count > 0 ? bytes : nothing, usage);
    }

    GLuint name = 0;
    GLsizeiptr size = 0;
};
