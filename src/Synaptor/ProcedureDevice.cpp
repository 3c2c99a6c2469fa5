#include "Synaptor/ProcedureDevice.h"

#include "Synaptor/Environment.h"

#include <algorithm>

namespace {

constexpr std::string_view Opening = "Synaptor 3\x01"; // the text, and the version of the tokens

}

ProcedureDevice::ProcedureDevice(SYLink& ownLink, void* deviceData, SYDeviceProcedure deviceProcedure)
    : link(ownLink), data(deviceData), procedure(deviceProcedure), arrival(arrived), outlet(link.store)
{
    link.reader = TokenReader(arrived.lastBlock());
}

bool ProcedureDevice::fail(int code)
{
    failure = failure ? failure : code > 0 ? code : int(SYErrorDamaged);
    return false;
}

bool ProcedureDevice::call(Message message, char*& bytes, unsigned& size)
{
    const int error = procedure(data, message, &bytes, &size);
    return error == 0 || fail(error);
}

bool ProcedureDevice::establish(std::string_view text)
{
    if (direction != Direction::None || !call(Begin, buffer, bufferSize))
        return false;
    direction = buffer ? Direction::Writing : Direction::Reading;
    if (text != Opening.substr(0, Opening.size() - 1))
        return fail(SYErrorVersion);
    if (direction == Direction::Writing)
        return write(Opening);

    link.store.clear(); // nothing can be put
    for (char expected : Opening) {
        if ((bufferSize == 0 && !readMore()) || *buffer != expected)
            return fail(SYErrorVersion);
        ++buffer;
        --bufferSize;
    }
    return true;
}

bool ProcedureDevice::readMore()
{
    return call(Read, buffer, bufferSize) && bufferSize > 0;
}

bool ProcedureDevice::fetch()
{
    while (!link.reader.hasMore()) {
        if (direction != Direction::Reading || failure || (bufferSize == 0 && !readMore()))
            return false;
        const std::string_view bytes(buffer, std::exchange(bufferSize, 0));
        // What stands before the damage can be read.
        if (const int error = arrival.add(bytes))
            return fail(error) || link.reader.hasMore();
    }
    return true;
}

bool ProcedureDevice::write(std::string_view bytes)
{
    while (!bytes.empty()) {
        const std::size_t taken = std::min<std::size_t>(bytes.size(), bufferSize - filled);
        std::copy_n(bytes.data(), taken, buffer + filled);
        filled += unsigned(taken);
        bytes.remove_prefix(taken);
        if (filled == bufferSize && !writeBuffer())
            return false;
    }
    return true;
}

bool ProcedureDevice::writeBuffer()
{
    bufferSize = std::exchange(filled, 0);
    return call(Write, buffer, bufferSize) && ((buffer && bufferSize > 0) || fail(SYErrorDamaged));
}

bool ProcedureDevice::writeComplete()
{
    while (!failure) {
        const std::string_view bytes = outlet.next();
        if (bytes.empty())
            return true;
        if (write(bytes))
            outlet.take(bytes.size());
    }
    return false;
}

bool ProcedureDevice::flush()
{
    return direction == Direction::Writing && writeComplete() && (filled == 0 || writeBuffer());
}

bool ProcedureDevice::mayGrow(std::uint64_t size)
{
    return direction == Direction::Writing && TokenArrival::mayGrow(link.store, size) && writeComplete();
}

int ProcedureDevice::error() const
{
    return link.reader.hasMore() ? 0 : failure;
}

void ProcedureDevice::close()
{
    flush();
    call(End, buffer, bufferSize);
}

SYLink* SYCreate0(SYEnvironment* environment, void* deviceData, SYDeviceProcedure procedure, int)
{
    SYLink* const link = environment->open();
    link->setDevice(std::make_unique<ProcedureDevice>(*link, deviceData, procedure));
    return link;
}

bool SYEstablishString(SYLink* link, const char* text)
{
    auto* const device = dynamic_cast<ProcedureDevice*>(link->device.get());
    return device && device->establish(text ? text : "");
}
