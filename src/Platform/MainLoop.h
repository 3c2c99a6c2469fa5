// What the sources of this folder share about the main loop; nobody else includes it.
#pragma once

class QObject;

// The object that receives the program's own events lives from start to end of the application.
void StartMainLoop();
void EndMainLoop();
QObject* MainLoopObject();

// Stands around every event handler and callback of the toolkit.
class CallbackScope
{
public:
    CallbackScope();
    ~CallbackScope();
    CallbackScope(CallbackScope const&) = delete;
    CallbackScope& operator=(CallbackScope const&) = delete;

    bool isOutermost() const;
};

// Stands around a look at pending events while the mouse is tracked or a caller waits.
class PollScope
{
public:
    PollScope();
    ~PollScope();
    PollScope(PollScope const&) = delete;
    PollScope& operator=(PollScope const&) = delete;
};
