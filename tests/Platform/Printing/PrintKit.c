/* The print system's library without a printer: the tests hear what is asked of it. */
#include <stddef.h>

void (*testCalled)(char const* name);

int cupsCreateJob(void* connection, char const* queue, char const* title, int count, void const* options)
{
    (void)connection, (void)queue, (void)title, (void)count, (void)options;
    testCalled("create ");
    return 7;
}

int cupsStartDocument(void* connection, char const* queue, int job, char const* name, char const* format,
                      int isLast)
{
    (void)connection, (void)queue, (void)job, (void)name, (void)format, (void)isLast;
    testCalled("start ");
    return 100;
}

int cupsWriteRequestData(void* connection, char const* data, size_t size)
{
    (void)connection, (void)data, (void)size;
    testCalled("write ");
    return 100;
}

int cupsFinishDocument(void* connection, char const* queue)
{
    (void)connection, (void)queue;
    testCalled("finish ");
    return 0;
}

int cupsCancelJob(char const* queue, int job)
{
    (void)queue, (void)job;
    testCalled("cancel ");
    return 1;
}

char const* cupsLastErrorString(void)
{
    return "";
}
