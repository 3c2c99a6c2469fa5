// Notebooks, with everything below them as after start-up.
#pragma once

#include "Files/Opening/Documents.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Notebook/Notebook.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/PendingTasks.h"
#include "Support/AfterEachTest.h"
#include "Support/Boxes.h"

namespace test {

inline void loadDocuments()
{
    loadBoxes();
    static const bool isConnected = [] {
        InitDocuments();
        NoDialogMode = true; // nobody answers
        afterEachTest.push_back([] {
            AbandonAllNotebooks();
            while (RunOnePendingTask()) {
            }
            PutSystemClipboard({});
            ResetMessageCounts();
            NoDialogMode = true;
        });
        return true;
    }();
    (void)isConnected;
}

}
