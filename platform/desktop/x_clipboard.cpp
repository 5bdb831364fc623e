// X has no store for a clipboard: who has copied owns the selection "CLIPBOARD" and answers whoever asks for it.
#include <poll.h>
#include <xcb/xcb.h>

#include <chrono>
#include <mutex>
#include <thread>

#include "platform/desktop/desktop_clipboard.h"
#include "platform/locale.h"

namespace host {

namespace {

using namespace std::chrono_literals;

template <typename Reply>
using Owned = std::unique_ptr<Reply, decltype([](Reply* reply) { std::free(reply); })>;
using Event = Owned<xcb_generic_event_t>;

int KindOf(const Event& event) {
    return event->response_type & 0x7F;
}

// A line to the display with an unseen window on it.
struct Connection {
    Connection() {
        if (IsBroken()) return;
        const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_create_window(line, 0, window, xcb_setup_roots_iterator(xcb_get_setup(line)).data->root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    }
    ~Connection() { xcb_disconnect(line); }
    Connection(const Connection&) = delete;

    bool IsBroken() const { return xcb_connection_has_error(line); }
    xcb_atom_t Atom(std::string_view name) const {
        const Owned<xcb_intern_atom_reply_t> reply(
            xcb_intern_atom_reply(line, xcb_intern_atom(line, false, uint16_t(name.size()), name.data()), nullptr));
        return reply ? reply->atom : xcb_atom_t(XCB_NONE);
    }
    xcb_window_t Owner() const {
        const Owned<xcb_get_selection_owner_reply_t> reply(
            xcb_get_selection_owner_reply(line, xcb_get_selection_owner(line, clipboard), nullptr));
        return reply ? reply->owner : xcb_window_t(XCB_NONE);
    }

    xcb_connection_t* const line = xcb_connect(nullptr, nullptr);
    const xcb_window_t window = IsBroken() ? 0 : xcb_generate_id(line);
    const xcb_atom_t clipboard = Atom("CLIPBOARD"), targets = Atom("TARGETS"), timestamp = Atom("TIMESTAMP"),
                     utf8 = Atom("UTF8_STRING"), plainText = Atom("text/plain;charset=utf-8"), png = Atom("image/png"),
                     inPieces = Atom("INCR");
};

// Answers on a thread of its own, so that others can paste while this program renders.
class Giver {
  public:
    ~Giver() {
        xcb_client_message_event_t end{.response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = x.window};
        Send(x.window, end);
    }

    void Offer(Clipping clipping) {
        const std::lock_guard guard(lock);
        offered = std::move(clipping);
        xcb_set_selection_owner(x.line, x.window, x.clipboard, XCB_CURRENT_TIME);
        x.Owner();  // the answer tells that the display knows it
    }
    xcb_window_t Window() const { return x.window; }

  private:
    void Serve() {
        while (const Event event{xcb_wait_for_event(x.line)}) {
            if (KindOf(event) == XCB_CLIENT_MESSAGE) return;
            if (KindOf(event) == XCB_SELECTION_REQUEST)
                Answer(*reinterpret_cast<const xcb_selection_request_event_t*>(event.get()));
        }
    }

    void Answer(xcb_selection_request_event_t request) {
        if (!request.property) request.property = request.target;
        Send(request.requestor,
             xcb_selection_notify_event_t{.response_type = XCB_SELECTION_NOTIFY,
                                          .time = request.time,
                                          .requestor = request.requestor,
                                          .selection = request.selection,
                                          .target = request.target,
                                          .property = Hand(request) ? request.property : xcb_atom_t(XCB_NONE)});
    }

    bool Hand(const xcb_selection_request_event_t& request) {
        const std::lock_guard guard(lock);
        std::vector<xcb_atom_t> kinds = {x.targets};
        if (!offered.text.empty()) kinds.insert(kinds.end(), {x.utf8, x.plainText, XCB_ATOM_STRING});
        if (!offered.png.empty()) kinds.push_back(x.png);
        if (!std::ranges::count(kinds, request.target)) return false;
        if (request.target == x.targets) {
            xcb_change_property(x.line, XCB_PROP_MODE_REPLACE, request.requestor, request.property, XCB_ATOM_ATOM, 32,
                                uint32_t(kinds.size()), kinds.data());
            return true;
        }
        const std::string data = request.target == x.png             ? offered.png
                                 : request.target == XCB_ATOM_STRING ? WindowsFromUtf8(offered.text)
                                                                     : offered.text;
        constexpr size_t kPiece = 200'000;  // what every display takes in one request
        for (size_t at = 0; at < data.size(); at += kPiece)
            xcb_change_property(x.line, at ? XCB_PROP_MODE_APPEND : XCB_PROP_MODE_REPLACE, request.requestor,
                                request.property, request.target, 8, uint32_t(std::min(kPiece, data.size() - at)),
                                &data[at]);
        return true;
    }

    template <typename Message>
    void Send(xcb_window_t to, const Message& message) {
        char bytes[32] = {};  // every event is sent at this length
        std::memcpy(bytes, &message, sizeof message);
        xcb_send_event(x.line, false, to, XCB_EVENT_MASK_NO_EVENT, bytes);
        xcb_flush(x.line);
    }

    Connection x;
    std::mutex lock;
    Clipping offered;
    std::jthread server{[this] { Serve(); }};
};

class Taker {
  public:
    bool IsBroken() const { return x.IsBroken(); }

    std::optional<Clipping> Fetch(xcb_window_t own) {
        const xcb_window_t owner = x.Owner();
        if (!owner || owner == own) return known = {}, std::nullopt;
        // A program that hangs must not hold up this one at every look.
        if (owner == known.owner && Clock::now() < known.leftAloneUntil) return {};
        const auto list = Ask(x.targets, kPatience);
        if (!list) return known = {owner, "", Clock::now() + kLeftAlone}, std::nullopt;

        std::vector<xcb_atom_t> kinds(list->size() / sizeof(xcb_atom_t));
        std::copy_n(list->data(), kinds.size() * sizeof(xcb_atom_t), reinterpret_cast<char*>(kinds.data()));
        const auto take = [&](xcb_atom_t kind, Clock::duration patience = kPatience) {
            return std::ranges::count(kinds, kind) ? Ask(kind, patience).value_or("") : "";
        };
        const std::string copiedAt = take(x.timestamp);
        const bool tellsTime = copiedAt.find_first_not_of('\0') != copiedAt.npos;
        if (tellsTime && owner == known.owner && copiedAt == known.copiedAt) return {};
        known = {owner, copiedAt};
        Clipping clipping{take(x.utf8), take(x.png, kPatienceForPictures)};
        if (clipping.text.empty()) clipping.text = Utf8FromWindows(take(XCB_ATOM_STRING));
        return clipping;
    }

  private:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::duration kPatience = 2s, kPatienceForPictures = 10s, kLeftAlone = 20s;
    static constexpr uint32_t kMostBytes = 256 << 20;

    template <typename Kind>
    std::optional<Kind> Await(int kind, Clock::duration patience, const std::function<bool(const Kind&)>& isWanted) {
        xcb_flush(x.line);
        for (const auto end = Clock::now() + patience; Clock::now() < end && !x.IsBroken();) {
            while (const Event event{xcb_poll_for_event(x.line)}) {
                const auto& found = *reinterpret_cast<const Kind*>(event.get());
                if (KindOf(event) == kind && isWanted(found)) return found;
            }
            pollfd ready{xcb_get_file_descriptor(x.line), POLLIN, 0};
            poll(&ready, 1, 50);
        }
        return {};
    }

    // Taking it away also asks for the next piece.
    std::pair<xcb_atom_t, std::string> TakeProperty(xcb_atom_t property) {
        const Owned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
            x.line, xcb_get_property(x.line, true, x.window, property, XCB_ATOM_ANY, 0, kMostBytes / 4), nullptr));
        if (!reply || reply->bytes_after) return {};
        return {reply->type, std::string(static_cast<const char*>(xcb_get_property_value(reply.get())),
                                         size_t(xcb_get_property_value_length(reply.get())))};
    }

    // Nothing when the owner does not answer in time.
    std::optional<std::string> Ask(xcb_atom_t kind, Clock::duration patience) {
        xcb_convert_selection(x.line, x.window, x.clipboard, kind, kind, XCB_CURRENT_TIME);
        const auto answer = Await<xcb_selection_notify_event_t>(
            XCB_SELECTION_NOTIFY, patience, [&](const auto& event) { return event.target == kind; });
        if (!answer) return {};
        if (!answer->property) return "";
        auto [type, data] = TakeProperty(kind);
        if (type != x.inPieces) return data;

        const auto isNextPiece = [&](const xcb_property_notify_event_t& event) {
            return event.atom == kind && event.state == XCB_PROPERTY_NEW_VALUE;
        };
        for (data.clear(); data.size() < kMostBytes;) {
            if (!Await<xcb_property_notify_event_t>(XCB_PROPERTY_NOTIFY, patience, isNextPiece)) break;
            const std::string piece = TakeProperty(kind).second;
            if (piece.empty()) return data;
            data += piece;
        }
        return {};
    }

    Connection x;
    struct {
        xcb_window_t owner = 0;
        std::string copiedAt;
        Clock::time_point leftAloneUntil;
    } known;
};

struct XClipboard : DesktopClipboard {
    void Offer(Clipping clipping) override { giver.Offer(std::move(clipping)); }
    std::optional<Clipping> Fetch() override { return taker.Fetch(giver.Window()); }

    Giver giver;
    Taker taker;
};

}  // namespace

std::unique_ptr<DesktopClipboard> MakeXClipboard() {
    auto clipboard = std::make_unique<XClipboard>();
    return clipboard->taker.IsBroken() ? nullptr : std::move(clipboard);
}

}  // namespace host
