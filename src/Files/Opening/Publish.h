// Copies of notebooks for people who only read them: a file for the viewer, which nobody changes by accident.
#pragma once

class Notebook;

// Readers get the copy alone: numbers that count in other notebooks stay what they are now.
void KeepNumbersOfOthers(Notebook& copy, Notebook& original);

void InitPublishing();
