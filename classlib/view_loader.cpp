#include "classlib/view_loader.h"

#include <charconv>
#include <vector>

#include "classlib/desktop.h"
#include "classlib/dialog.h"
#include "classlib/failure.h"
#include "classlib/panorama.h"
#include "classlib/popup.h"
#include "classlib/table.h"
#include "classlib/text.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"

namespace {

constexpr size_t kPaneFields = 10, kWindowFields = 7;

std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    while (true) {
        const size_t end = text.find(separator);
        parts.push_back(text.substr(0, end));
        if (end == std::string_view::npos) return parts;
        text.remove_prefix(end + 1);
    }
}

int32_t Number(std::string_view text) {
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) Failure(resNotFound, 0);
    return number;
}

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        ++i;
        plain += text[i] == 't' ? '\t' : text[i] == 'n' ? '\r' : text[i];
    }
    return plain;
}

void ReadProperties(ViewItem& item, std::span<const std::string_view> fields) {
    for (std::string_view field : fields) {
        const size_t equals = field.find('=');
        if (equals == std::string_view::npos) Failure(resNotFound, 0);
        item.properties.emplace(field.substr(0, equals), Unescaped(field.substr(equals + 1)));
    }
}

std::unique_ptr<CWindow> BuildWindow(const std::vector<std::string_view>& fields, CBureaucrat* supervisor) {
    if (fields.size() < kWindowFields || fields[0] != "1") Failure(resNotFound, 0);
    ViewItem item;
    ReadProperties(item, std::span(fields).subspan(kWindowFields));

    std::unique_ptr<CObject> object(CreateByName(fields[3]));
    auto* made = dynamic_cast<CWindow*>(object.get());
    if (!made) Failure(resNotFound, 0);
    object.release();
    std::unique_ptr<CWindow> window(made);

    const int16_t width = ToShort(Number(fields[4])), height = ToShort(Number(fields[5]));
    Point corner{100, 100};
    const bool automatic = fields[6] == "auto";
    if (!automatic) {
        const auto place = Split(fields[6], ',');
        if (place.size() != 2) Failure(resNotFound, 0);
        corner = {ToShort(Number(place[1])), ToShort(Number(place[0]))};
    }
    const bool dialog = fields[2] == "dialog", floating = fields[2] == "float";
    const bool grow = item.GetNumber("grow", 0), zoom = item.GetNumber("zoom", 0);
    const bool titled = item.Has("title");
    const int16_t definition = dialog     ? (titled ? movableDBoxProc : dBoxProc)
                               : floating ? (titled ? kPaletteProc : plainDBox)
                               : !titled  ? plainDBox
                               : zoom     ? zoomDocProc
                               : grow     ? documentProc
                                          : noGrowDocProc;
    Str255 title = {};
    item.GetText("title", title);
    const Rect bounds{corner.v, corner.h, int16_t(corner.v + height), int16_t(corner.h + width)};
    window->SetModal(dialog);
    window->InitNew(bounds, title, definition, floating, item.GetNumber("close", floating && titled), supervisor);
    window->ReadView(item);
    if (automatic && gDecorator) gDecorator->CenterWindow(window.get());
    return window;
}

void BuildPane(const std::vector<std::string_view>& fields, CWindow& window, CBureaucrat* supervisor) {
    if (fields.size() < kPaneFields) Failure(resNotFound, 0);
    ViewItem item;
    item.id = Number(fields[0]);
    item.className = fields[1];
    item.enclosure = Number(fields[2]);
    int32_t* const numbers[] = {&item.left, &item.top, &item.width, &item.height};
    for (size_t i = 0; i < 4; ++i) *numbers[i] = Number(fields[3 + i]);
    item.hSizing = ToShort(Number(fields[7]));
    item.vSizing = ToShort(Number(fields[8]));
    item.flags = Number(fields[9]);
    ReadProperties(item, std::span(fields).subspan(kPaneFields));

    CView* enclosure = item.enclosure ? window.FindItem(item.enclosure) : &window;
    if (!enclosure) Failure(resNotFound, 0);
    std::unique_ptr<CObject> object(CreateByName(item.className));
    auto* pane = dynamic_cast<CPane*>(object.get());
    if (!pane) Failure(resNotFound, 0);
    object.release();
    enclosure->AddSubview(std::unique_ptr<CView>(pane));
    pane->id = item.id;
    pane->Init(enclosure, supervisor, item.width, item.height, item.left, item.top, item.hSizing, item.vSizing);
    pane->ReadView(item);
    if (auto* scroll = dynamic_cast<CScrollPane*>(enclosure))
        if (auto* panorama = dynamic_cast<CPanorama*>(pane)) scroll->InstallPanorama(panorama);
    if (!(item.flags & 1)) pane->Hide();
    if (!(item.flags & 2)) pane->Deactivate();
}

}  // namespace

std::string_view ViewItem::GetText(std::string_view key) const {
    const auto found = properties.find(key);
    return found == properties.end() ? std::string_view() : found->second;
}

void ViewItem::GetText(std::string_view key, Str255 out) const {
    const std::string_view text = GetText(key);
    out[0] = static_cast<uint8_t>(std::min<size_t>(text.size(), 255));
    std::copy_n(text.begin(), out[0], out + 1);
}

int32_t ViewItem::GetNumber(std::string_view key, int32_t otherwise) const {
    return Has(key) ? Number(GetText(key)) : otherwise;
}

void ViewItem::GetShorts(std::string_view key, std::initializer_list<int16_t*> values) const {
    if (!Has(key)) return;
    const auto parts = Split(GetText(key), ',');
    if (parts.size() != values.size()) Failure(resNotFound, 0);
    size_t i = 0;
    for (int16_t* value : values) *value = ToShort(Number(parts[i++]));
}

std::unique_ptr<CWindow> BuildView(std::string_view source, CBureaucrat* supervisor) {
    std::unique_ptr<CWindow> window;
    for (std::string_view line : Split(source, '\n')) {
        if (line.empty()) continue;
        const auto fields = Split(line, '\t');
        if (!window)
            window = BuildWindow(fields, supervisor);
        else
            BuildPane(fields, *window, supervisor);
    }
    if (!window) Failure(resNotFound, 0);
    return window;
}

std::unique_ptr<CWindow> LoadView(std::string_view name, CBureaucrat* supervisor) {
    Str255 wanted = {};
    wanted[0] = static_cast<uint8_t>(std::min<size_t>(name.size(), 255));
    memcpy(wanted + 1, name.data(), wanted[0]);
    Handle resource = GetNamedResource('CVue', wanted);
    FailResError(resource);
    const std::string source(*resource, GetHandleSize(resource));
    return BuildView(source, supervisor);
}

void RegisterViewClasses() {
    AttachFactory<CWindow>("CWindow");
    AttachFactory<CDialog>("CDialog");
    AttachFactory<CPane>("CPane");
    AttachFactory<CPanorama>("CPanorama");
    AttachFactory<CScrollPane>("CScrollPane");
    AttachFactory<CButton>("CButton");
    AttachFactory<CCheckBox>("CCheckBox");
    AttachFactory<CRadioControl>("CRadioControl");
    AttachFactory<CRadioGroup>("CRadioGroup");
    AttachFactory<CPicture>("CPicture");
    AttachFactory<CPictureButton>("CPictureButton");
    AttachFactory<CStaticText>("CStaticText");
    AttachFactory<CEditText>("CEditText");
    AttachFactory<CDialogText>("CDialogText");
    AttachFactory<CIntegerText>("CIntegerText");
    AttachFactory<CStdPopupPane>("CStdPopupPane");
    AttachFactory<CArrowPopupPane>("CArrowPopupPane");
    AttachFactory<CArrayPane>("CArrayPane");
}
