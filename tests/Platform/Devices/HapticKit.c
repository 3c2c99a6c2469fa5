/* A haptic arm without an arm: the tests say where its stylus is, and see which force it gets. */
#include <stddef.h>
#include <string.h>

typedef int (*Callback)(void*);
struct Error
{
    unsigned code;
    int detail;
    unsigned device;
};

double testPosition[3], testForce[3];
int testButtons;
static Callback servo;
static void* servoData;

void testTick(void)
{
    if (servo)
        servo(servoData);
}

/* It begins at rest. */
unsigned hdInitDevice(char const* name)
{
    testButtons = 0;
    memset(testPosition, 0, sizeof testPosition);
    memset(testForce, 0, sizeof testForce);
    return name ? 2 : 1;
}
void hdDisableDevice(unsigned device) { (void)device; }
struct Error hdGetError(void)
{
    struct Error none = {0, 0, 0};
    return none;
}
void hdEnable(unsigned feature) { (void)feature; }
void hdBeginFrame(unsigned device) { (void)device; }
void hdEndFrame(unsigned device) { (void)device; }
void hdGetBooleanv(unsigned parameter, unsigned char* values) { *values = parameter == 0; }
void hdGetIntegerv(unsigned parameter, int* values) { *values = parameter == 0x2000 ? testButtons : 7; }
void hdGetDoublev(unsigned parameter, double* values)
{
    static const double workspace[6] = {-100, -100, -100, 100, 100, 100};
    int i;
    if (parameter == 0x2603)
        *values = 3;
    else if (parameter == 0x2550)
        for (i = 0; i < 6; ++i)
            values[i] = workspace[i];
    else
        for (i = 0; i < 3; ++i)
            values[i] = parameter == 0x2050 ? testPosition[i] : 0;
}
void hdSetDoublev(unsigned parameter, double const* values)
{
    int i;
    for (i = 0; parameter == 0x2700 && i < 3; ++i)
        testForce[i] = values[i];
}
char const* hdGetString(unsigned parameter)
{
    return parameter == 0x2501 ? "PHANTOM Omni" : parameter == 0x2503 ? "Test" : NULL;
}
unsigned hdScheduleAsynchronous(Callback callback, void* data, unsigned short priority)
{
    (void)priority;
    servo = callback;
    servoData = data;
    return 1;
}
void hdScheduleSynchronous(Callback callback, void* data, unsigned short priority)
{
    (void)priority;
    callback(data);
}
void hdUnschedule(unsigned callback)
{
    (void)callback;
    servo = NULL;
}
void hdStartScheduler(void) {}
void hdStopScheduler(void) {}
