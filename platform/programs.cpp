#include "platform/programs.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "platform/locale.h"

namespace host {

namespace {

using namespace std::chrono_literals;

constexpr int kStarted = 33, kNotFound = 2;
constexpr auto kPatience = 5s, kLongestStart = 30s;
constexpr size_t kLongestMessage = 1 << 20;

bool recording = false;
std::vector<StartedProgram> recorded;
std::vector<std::string> recentDocuments;

// For what only hands over to other programs: whether it has found that there is none. Runs in a forked process.
bool GivesUp(pid_t program) {
    constexpr int kTries = 75;  // 1.5 seconds
    for (int i = 0; i < kTries; ++i) {
        int status = 0;
        if (waitpid(program, &status, WNOHANG) == program) return !WIFEXITED(status) || WEXITSTATUS(status) != 0;
        usleep(20'000);
    }
    return false;
}

// The child starts the program and ends at once, so that nobody has to wait for the program itself. The result tells
// whether the program could be started.
bool Start(const std::vector<std::string>& arguments, const std::string& hostFolder, bool handsOver = false) {
    if (recording) {
        recorded.push_back({arguments, hostFolder});
        return true;
    }
    std::vector<char*> words;
    for (const auto& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    int failure[2];
    if (pipe2(failure, O_CLOEXEC) != 0) return false;
    const pid_t child = fork();
    if (child == 0) {
        const pid_t program = fork();
        if (program == 0) {
            setsid();
            if (hostFolder.empty() || chdir(hostFolder.c_str()) == 0) execvp(words[0], words.data());
            const int error = errno;
            [[maybe_unused]] auto told = write(failure[1], &error, sizeof error);
            _exit(1);
        }
        _exit(handsOver && GivesUp(program));
    }
    close(failure[1]);
    int error = 0, status = 0;
    if (child > 0) waitpid(child, &status, 0);
    const bool started = child > 0 && status == 0 && read(failure[0], &error, sizeof error) == 0;
    close(failure[0]);
    return started;
}

bool IsAddress(std::string_view text) {
    return text.starts_with("http://") || text.starts_with("https://") || text.starts_with("mailto:");
}

// Words as the callers quote them: "a b" c. Windows paths with a drive become the host's.
std::vector<std::string> Words(std::string_view line) {
    std::vector<std::string> words;
    std::string word;
    bool quoted = false, open = false;
    for (char c : line) {
        if (c == '"') {
            quoted = !quoted;
            open = true;
        } else if ((c == ' ' || c == '\t') && !quoted) {
            if (open) words.push_back(std::exchange(word, ""));
            open = false;
        } else {
            word += c;
            open = true;
        }
    }
    if (open) words.push_back(word);
    for (auto& text : words) {
        const bool hasDrive = text.size() > 2 && text[1] == ':' && text[2] == '\\';
        const std::string host = hasDrive ? HostPath(text) : "";
        text = host.empty() ? Utf8FromWindows(text) : host;
    }
    return words;
}

struct Listener {
    int socket = -1;
    std::string path;
    ino_t file = 0;
};
Listener listener;
int startLock = -1;    // while this copy starts, a later one waits
std::jthread watcher;  // while there is a listener
std::atomic<void (*)()> wakeProgram = nullptr;

// A watcher that still waits would hold up the end of the program.
struct ListenerEnd {
    ~ListenerEnd() { StopListening(); }
} listenerEnd;

void WatchForCopies(int socket) {
    const int events = epoll_create1(EPOLL_CLOEXEC);
    epoll_event wanted{EPOLLIN | EPOLLET, {}}, seen{};
    epoll_ctl(events, EPOLL_CTL_ADD, socket, &wanted);
    for (;;) {
        const int count = epoll_wait(events, &seen, 1, -1);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0 || seen.events & EPOLLHUP) break;
        if (const auto wake = wakeProgram.load()) wake();
    }
    close(events);
}

// In a folder that only this user can use. Each display has its copy.
std::string SocketPath(const char* windowClass) {
    const char* runtime = getenv("XDG_RUNTIME_DIR");
    std::string folder = runtime && *runtime ? runtime : "/tmp/tavex-" + std::to_string(getuid());
    if (!runtime || !*runtime) {
        mkdir(folder.c_str(), 0700);
        struct stat info;
        if (lstat(folder.c_str(), &info) != 0 || !S_ISDIR(info.st_mode) || info.st_uid != getuid() ||
            (info.st_mode & 077))
            return "";
    }
    std::string display;
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY"})
        if (const char* value = getenv(name); value && display.empty()) display = value;
    const size_t screen = display.find('.', display.find(':'));  // ":0.0" is a screen of ":0"
    display.resize(std::min(screen, display.size()));
    std::replace(display.begin(), display.end(), '/', '_');
    return folder + "/" + windowClass + display;
}

bool FillAddress(const std::string& path, sockaddr_un* address) {
    *address = {.sun_family = AF_UNIX, .sun_path = {}};
    if (path.empty() || path.size() >= sizeof address->sun_path) return false;
    memcpy(address->sun_path, path.c_str(), path.size() + 1);
    return true;
}

bool IsReady(int connection, std::chrono::milliseconds patience) {
    pollfd ready = {connection, POLLIN, 0};
    return poll(&ready, 1, int(patience.count())) > 0;
}

// True: the running copy has answered. One that hangs takes no more connections at some time, so nobody waits for that.
bool Hand(const std::string& path, const std::string& message) {
    sockaddr_un address;
    if (!FillAddress(path, &address)) return false;
    const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    char answer = 0;
    const bool isTaken = connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                         send(connection, message.data(), message.size(), MSG_NOSIGNAL) == ssize_t(message.size()) &&
                         shutdown(connection, SHUT_WR) == 0 && IsReady(connection, kPatience) &&
                         read(connection, &answer, 1) == 1;
    close(connection);
    return isTaken;
}

// The sender writes at once; one that does not must not hold up the window.
std::optional<std::string> Receive(int connection) {
    std::string message;
    char buffer[512];
    while (message.size() < kLongestMessage && IsReady(connection, 200ms)) {
        const ssize_t count = read(connection, buffer, sizeof buffer);
        if (count < 0) break;
        if (count == 0) return message;
        message.append(buffer, size_t(count));
    }
    return std::nullopt;
}

// Two copies that start at the same moment: the second finds the first one ready.
void WaitForStartOfOthers(const std::string& path) {
    startLock = open((path + ".lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
    const auto end = std::chrono::steady_clock::now() + kLongestStart;
    while (flock(startLock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

void EndStart() {
    if (startLock >= 0) close(std::exchange(startLock, -1));
}

void Listen(const std::string& path) {
    sockaddr_un address;
    if (!FillAddress(path, &address)) return;
    unlink(path.c_str());  // left over from a copy that did not end by itself, or hangs
    listener = {socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0), path};
    struct stat info;
    if (bind(listener.socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
        listen(listener.socket, 4) == 0 && stat(path.c_str(), &info) == 0) {
        listener.file = info.st_ino;
        watcher = std::jthread(WatchForCopies, listener.socket);
    } else {
        StopListening();
    }
}

}  // namespace

std::string CommandLineOf(int count, char* const* arguments) {
    std::string line;
    for (int i = 1; i < count; ++i) {
        std::string argument = arguments[i];
        std::error_code error;
        const bool isSwitch = argument.rfind('/') == 0 && !std::filesystem::exists(argument, error);
        argument = isSwitch ? WindowsFromUtf8(argument) : WindowsPath(argument);
        if (argument.empty() || argument.find(' ') != argument.npos) argument = '"' + argument + '"';
        line += (line.empty() ? "" : " ") + argument;
    }
    return line;
}

intptr_t ShellExecuteA(HWND, const char*, const char* file, const char*, const char* folder, int) {
    const std::string hostFolder = HostPath(folder && *folder ? folder : ".");
    if (!file || !*file) return kNotFound;
    if (IsAddress(file)) return Start({"xdg-open", Utf8FromWindows(file)}, hostFolder, true) ? kStarted : kNotFound;

    const FoundPath found = FindPath(file);
    if (found.error) return kNotFound;
    return Start({"xdg-open", found.host}, hostFolder, true) ? kStarted : kNotFound;
}

UINT WinExec(const char* path, UINT) {
    return StartCommand(path) ? kStarted : kNotFound;
}

bool StartCommand(const std::string& commandLine, const std::string& folder) {
    const auto words = Words(commandLine);
    return !words.empty() && !words[0].empty() && Start(words, HostPath(folder));
}

void SHAddToRecentDocs(UINT, const char* path) {
    std::erase(recentDocuments, path);
    recentDocuments.emplace_back(path);
}
std::vector<std::string> RecentDocuments() {
    return recentDocuments;
}

bool HandToRunningCopy(const char* windowClass, const std::vector<std::string>& paths) {
    const std::string place = SocketPath(windowClass);
    if (place.empty()) return false;
    std::string message;
    for (const std::string& path : paths) message += FullPath(path) + '\0';
    WaitForStartOfOthers(place);
    const bool isTaken = Hand(place, message);
    isTaken ? EndStart() : Listen(place);
    return isTaken;
}

void WakeForCopies(void (*wake)()) {
    wakeProgram = wake;
}

std::optional<std::vector<std::string>> TakeHandedPaths() {
    EndStart();
    const int connection = listener.socket < 0 ? -1 : accept4(listener.socket, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) return std::nullopt;
    const std::optional<std::string> message = Receive(connection);
    const bool isAwaited = message && send(connection, "", 1, MSG_NOSIGNAL) == 1;
    close(connection);
    if (!isAwaited) return std::nullopt;  // the sender has lost patience and opens them itself

    std::vector<std::string> paths;
    for (size_t at = 0, end; (end = message->find('\0', at)) != message->npos; at = end + 1)
        paths.push_back(message->substr(at, end - at));
    return paths;
}

void StopListening() {
    EndStart();
    if (listener.socket < 0) return;
    shutdown(listener.socket, SHUT_RDWR);  // ends the watcher
    watcher = {};
    close(listener.socket);
    struct stat info;
    if (stat(listener.path.c_str(), &info) == 0 && info.st_ino == listener.file) unlink(listener.path.c_str());
    listener = {};
}

void RecordPrograms(bool record) {
    recording = record;
    recorded.clear();
}
std::vector<StartedProgram> TakeStartedPrograms() {
    return std::exchange(recorded, {});
}

}  // namespace host
