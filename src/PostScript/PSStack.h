// The operands of PostScript programs. What is missing or of another kind ends the program.
#pragma once

#include "Foundation/Transform2D.h"
#include "PostScript/PSObjects.h"

class PSStack
{
public:
    explicit PSStack(PSMemory& memory) : memory(memory) {}

    std::size_t size() const { return objects.size(); }
    void push(PSObject const& object) { memory.add(objects, object); }
    void push(double number) { push(PSObject(number)); }
    void push(bool) = delete;
    void pushBoolean(bool value) { push(PSObject::ofBoolean(value)); }
    void pushMatrix(Transform2D const& matrix);

    PSObject pop()
    {
        if (objects.empty())
            pserror("pop", PSError::TooFewOperands);
        const PSObject top = objects.back();
        objects.pop_back();
        return top;
    }
    double popNumber() { return popKind(PSKind::Number, "popnum").number; }
    bool popBoolean() { return popKind(PSKind::Boolean, "popbool").boolean; }
    std::span<PSObject> popArray() { return popKind(PSKind::Array, "poparray").values(); }
    std::span<PSObject> popProcedure() { return popKind(PSKind::Procedure, "popproc").values(); }
    std::string_view popString() { return popKind(PSKind::String, "popstr").text(); }
    PSDictionary* popDictionary() { return popKind(PSKind::Dictionary, "popdict").dictionary; }
    PSName const* popName();
    // y stands above x.
    FloatPoint popPoint()
    {
        const double y = popNumber();
        return {popNumber(), y};
    }
    Transform2D popMatrix(std::span<PSObject>* array = nullptr);
    // Rounded, and within what counts may be.
    std::size_t popCount(std::string_view operation);

    // 0 is the top.
    PSObject const& index(std::size_t depth) const;
    void roll(std::size_t count, long places);
    void copy(std::size_t count);
    void drop(std::size_t count) { objects.resize(objects.size() - count); }
    // What stands above the topmost mark of that kind.
    std::size_t countToMark(PSKind mark = PSKind::Mark) const;
    // The same taken away, with the mark, and put into an array.
    std::span<PSObject> popToMark(PSKind mark);

private:
    PSObject popKind(PSKind kind, char const* name)
    {
        const PSObject top = pop();
        if (top.kind != kind)
            pserror(name, PSError::WrongKind);
        return top;
    }

    PSMemory& memory;
    std::vector<PSObject> objects;
};

// The values as PostScript orders them.
std::span<PSObject> MatrixToArray(Transform2D const& matrix, std::span<PSObject> array);
