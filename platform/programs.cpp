#include "platform/programs.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "platform/locale.h"

namespace host {

namespace {

constexpr int kStarted = 33, kNotFound = 2;

bool recording = false;
std::vector<StartedProgram> recorded;
std::vector<std::string> recentDocuments;

// The child starts the program and ends at once, so that nobody has to wait for the program itself. The result tells
// whether the program could be started.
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
};
Listener listener;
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

// A folder that only this user can use.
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
    return folder + "/" + windowClass;
}

bool FillAddress(const std::string& path, sockaddr_un* address) {
    *address = {.sun_family = AF_UNIX, .sun_path = {}};
    if (path.empty() || path.size() >= sizeof address->sun_path) return false;
    memcpy(address->sun_path, path.c_str(), path.size() + 1);
    return true;
}

int Connect(const std::string& path) {
    sockaddr_un address;
    if (!FillAddress(path, &address)) return -1;
    const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) return connection;
    close(connection);
    return -1;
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

bool HandToRunningCopy(const char* windowClass, const std::string& path) {
    const int connection = Connect(SocketPath(windowClass));
    if (connection < 0) return false;
    std::string_view name = path;
    if (name.size() >= 2 && name.front() == '"' && name.back() == '"') name = name.substr(1, name.size() - 2);
    const std::string full = name.empty() ? "" : FullPath(name);
    const bool sent =
        send(connection, full.c_str(), full.size() + 1, MSG_NOSIGNAL) == static_cast<ssize_t>(full.size() + 1);
    close(connection);
    return sent;
}

bool ListenForCopies(const char* windowClass) {
    StopListening();
    const std::string path = SocketPath(windowClass);
    sockaddr_un address;
    if (!FillAddress(path, &address)) return false;
    if (const int other = Connect(path); other >= 0) {
        close(other);
        return false;
    }
    unlink(path.c_str());  // left over from a copy that did not end by itself
    listener = {socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0), path};
    if (bind(listener.socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
        listen(listener.socket, 4) == 0) {
        watcher = std::jthread(WatchForCopies, listener.socket);
        return true;
    }
    StopListening();
    return false;
}

void WakeForCopies(void (*wake)()) {
    wakeProgram = wake;
}

bool TakeHandedPath(std::string* path) {
    if (listener.socket < 0) return false;
    const int connection = accept4(listener.socket, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) return false;
    path->clear();
    bool whole = false;
    char buffer[512];
    pollfd ready = {connection, POLLIN, 0};
    // The sender writes at once; one that does not must not hold up the window.
    while (!whole && path->size() < MAX_PATH && poll(&ready, 1, 200) > 0) {
        const ssize_t count = read(connection, buffer, sizeof buffer);
        if (count <= 0) break;
        path->append(buffer, count);
        const size_t end = path->find('\0');
        whole = end != path->npos;
        if (whole) path->resize(end);
    }
    close(connection);
    return whole;
}

void StopListening() {
    if (listener.socket < 0) return;
    shutdown(listener.socket, SHUT_RDWR);  // ends the watcher
    watcher = {};
    close(listener.socket);
    unlink(listener.path.c_str());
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
