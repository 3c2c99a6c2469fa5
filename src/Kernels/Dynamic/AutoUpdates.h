// Whoever shows something that can change is shown anew when it does. An object registers on the trigger word
// of each thing that it reads, and whoever changes the thing fires the word: what waits there becomes due.
// The idle pass takes each due object once, however many words were fired, and marks it; the next redraw lays
// out what is marked.
//
// Firing costs what waits on the word, and an object that goes takes its requests with it.
#pragma once

#include "Options/EvaluationContext.h"

class NumberedObject;

// What is out of date then: one of an object's values.
struct OutdatedValue
{
    int object = 0; // Kernels/Dynamic/NumberedObjects.h
    ObjectValueNumber valueNumber = AllObjectValues;
    // Called in the place of the usual update.
    void (*callback)(NumberedObject const&) = nullptr;

    friend bool operator==(OutdatedValue const&, OutdatedValue const&) = default;
};

void AddAutoUpdateRequest(OutdatedValue const& value, int* trigger);
// For a time, in seconds since 1900; one that has passed means now. A coalescing request takes the place of a
// later one, and goes when a word is fired for the value.
void AddTimedAutoUpdate(OutdatedValue const& value, double time, bool coalesces = true);

// The object goes.
void RemoveAutoUpdateRequestsFor(int object);

// What a kernel says has changed: numbers of objects, each with one of their values in its low bits. False
// for anything else.
bool AddUpdatesFromKernel(ExprObject const& numbers);
// The next layout shows its present value.
void ShowValueAnew(OutdatedValue const& value);

// The same for everything dynamic in the cell or the notebook, or for what another kernel has answered than
// the one that is asked there now.
enum class ValuesToRefresh
{
    All,
    OfOtherKernels
};
void RefreshDynamicValues(Cell& cell, ValuesToRefresh which = ValuesToRefresh::All);
void RefreshDynamicValues(Notebook& notebook, ValuesToRefresh which = ValuesToRefresh::All);

// The idle task. Each value is taken once in a pass: one that changes what it reads waits for the next. All
// do while the user has suspended updating.
void ProcessAutoUpdates();

// Has options, styles and values registered and fired here.
void InitAutoUpdates();
