// Copies of notebooks for people who only read them: a file for the viewer, which nobody changes by accident.
#pragma once

class Notebook;

enum class HiddenCells
{
    Stay,
    Go
};
// Readers get the copy alone: numbers stay what they are now, also those that count in other notebooks or in
// cells that go.
void PreparePublishedCopy(Notebook& copy, Notebook& original, HiddenCells hidden);

void InitPublishing();
