#include "platform/standins/ports.h"

#include <sys/socket.h>
#include <unistd.h>

namespace host {

namespace {
std::vector<DWORD> sent;
}

StandInSerialPort::StandInSerialPort(int number) : number(number) {
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0, ends) != 0) abort();
    PlugSerialPort(number, ends[0]);
}

StandInSerialPort::~StandInSerialPort() {
    PlugSerialPort(number, -1);
    for (int end : ends) close(end);
}

void StandInSerialPort::Send(const std::string& bytes) {
    if (write(ends[1], bytes.data(), bytes.size()) != static_cast<ssize_t>(bytes.size())) abort();
}

std::string StandInSerialPort::Received() {
    std::string bytes(4096, 0);
    bytes.resize(std::max<ssize_t>(read(ends[1], bytes.data(), bytes.size()), 0));
    return bytes;
}

std::vector<DWORD>& PlugStandInMidi() {
    sent.clear();
    PlugMidi([](DWORD message) { sent.push_back(message); }, true);
    return sent;
}

void UnplugStandInMidi() {
    PlugMidi(nullptr, false);
}

}  // namespace host
