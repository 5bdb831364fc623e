// The few controls of which the host's own dialogs are made. Text is Windows-1252, but for what the user types.
#pragma once

#include "platform/ui/overlay.h"
#include "platform/ui/theme.h"

namespace host {

class DialogBox;

class Widget {
  public:
    explicit Widget(const RECT& rect) : rect(rect) {}
    virtual ~Widget() = default;

    virtual void Draw(HDC dc) = 0;
    virtual bool TakesFocus() const { return false; }
    virtual void Press(POINT, int /*clicks*/) {}  // the button goes down inside
    virtual void Drag(POINT) {}                   // moves while it is down
    virtual void Release(bool /*inside*/) {}
    virtual bool Key(int /*key*/) { return false; }
    virtual bool Character(char32_t) { return false; }
    virtual void Scroll(int /*notches*/) {}
    virtual std::string PressText() const { return {}; }  // what a script calls it by

    RECT rect;  // in the dialog
    DialogBox* box = nullptr;
    look::ControlState state;
};

class Label : public Widget {
  public:
    Label(const RECT& rect, std::string text, COLORREF colour = look::kText, bool bold = false,
          look::Align align = look::Align::Left)
        : Widget(rect), text(std::move(text)), colour(colour), bold(bold), align(align) {}
    void Draw(HDC dc) override;
    std::string text;

  private:
    COLORREF colour;
    bool bold;
    look::Align align;
};

class Picture : public Widget {
  public:
    Picture(const RECT& rect, std::function<void(HDC, const RECT&)> draw) : Widget(rect), draw(std::move(draw)) {}
    void Draw(HDC dc) override { draw(dc, rect); }

  private:
    std::function<void(HDC, const RECT&)> draw;
};

class Button : public Widget {
  public:
    Button(const RECT& rect, std::string text, std::function<void()> action)
        : Widget(rect), text(std::move(text)), action(std::move(action)) {}
    void Draw(HDC dc) override;
    bool TakesFocus() const override { return !state.disabled; }
    void Release(bool inside) override;
    bool Key(int key) override;
    std::string PressText() const override { return state.disabled ? std::string() : text; }
    std::string text;
    bool isDefault = false;
    std::function<void()> action;
};

class CheckBox : public Widget {
  public:
    CheckBox(const RECT& rect, std::string text, bool on) : Widget(rect), text(std::move(text)) { state.on = on; }
    void Draw(HDC dc) override { look::DrawCheck(dc, rect, text, state); }
    bool TakesFocus() const override { return !state.disabled; }
    void Release(bool inside) override;
    bool Key(int key) override;
    std::string PressText() const override { return state.disabled ? std::string() : text; }
    std::string text;
    std::function<void()> changed;
};

class DropDown : public Widget {
  public:
    DropDown(const RECT& rect, std::vector<std::string> choices, int chosen)
        : Widget(rect), choices(std::move(choices)), chosen(chosen) {}
    void Draw(HDC dc) override;
    bool TakesFocus() const override { return !state.disabled; }
    void Press(POINT place, int clicks) override;
    bool Key(int key) override;
    std::string PressText() const override;
    std::vector<std::string> choices;
    int chosen;
    std::function<void()> changed;
};

class LineEdit : public Widget {
  public:
    LineEdit(const RECT& rect, std::string_view utf8) : Widget(rect) { SetText(utf8); }
    void Draw(HDC dc) override;
    bool TakesFocus() const override { return !state.disabled; }
    void Press(POINT place, int clicks) override;
    void Drag(POINT place) override;
    bool Key(int key) override;
    bool Character(char32_t character) override;
    void SelectAll() { caret = text.size(), anchor = 0; }
    std::string Text() const;  // UTF-8
    void SetText(std::string_view utf8);

    std::function<bool(char32_t character)> accepts;
    std::function<void()> changed;

  private:
    size_t PlaceAt(int x) const;
    int OffsetOf(size_t place) const;
    bool Takes(char32_t character) const;
    void Replace(std::u32string_view with);
    void MoveTo(size_t place, bool extend);

    std::u32string text;
    size_t caret = 0, anchor = 0;
    int scrolled = 0;
};

struct ListRow {
    std::string text, detail, more;  // detail and more stand at the right
    bool folder = false;
};

class ListBox : public Widget {
  public:
    explicit ListBox(const RECT& rect) : Widget(rect) {}
    void Draw(HDC dc) override;
    bool TakesFocus() const override { return true; }
    void Press(POINT place, int clicks) override;
    void Drag(POINT place) override;
    void Release(bool inside) override;
    bool Key(int key) override;
    bool Character(char32_t character) override;
    void Scroll(int notches) override;
    void SetRows(std::vector<ListRow> rows);
    void Choose(int row);

    std::vector<ListRow> rows;
    int chosen = -1;
    std::function<void()> changed, opened;  // opened: double click or Return

  private:
    int VisibleRows() const { return (rect.bottom - rect.top - 4) / look::kRowHeight; }
    int LastTop() const { return std::max(0, int(rows.size()) - VisibleRows()); }
    RECT Thumb() const;

    int top = 0, dragFrom = -1;
    std::u32string typed;
    DWORD typedAt = 0;
};

// A dialog above all windows. It is as tall as its widgets need; measures leave out the title bar.
class DialogBox {
  public:
    DialogBox(std::string title, int width, int height);

    template <typename Kind, typename... Arguments>
    Kind& Add(const RECT& rect, Arguments&&... arguments) {
        auto widget = std::make_unique<Kind>(rect, std::forward<Arguments>(arguments)...);
        Kind& added = *widget;
        added.box = this;
        widgets.push_back(std::move(widget));
        return added;
    }
    // A row of buttons at the lower right; the first one is the default and stands at the far right.
    void AddButtons(const std::vector<std::string>& texts);
    void SetFocus(Widget& widget) { focus = &widget; }
    void TypeInto(LineEdit& line) { typed = &line; }  // what is typed where the focus takes no text

    int Run();  // the number given to End; -1: Escape or the close box
    void End(int answer) { result = answer, ended = true; }
    void Redraw();
    void ForgetPress() {
        if (pressed) pressed->state.pressed = false;
        pressed = nullptr;
    }
    POINT ScreenPlace(const RECT& rect) const;  // of a widget's corner

    const std::string title;
    const int width, height;
    std::function<bool(int answer)> mayEnd;  // false: the dialog stays
    POINT corner;                            // on the screen; 0, 0: in the middle
    std::string message;                     // in one piece, for scripts: its lines break where the box ends

  private:
    bool Handle(const HostInput& input);
    Widget* At(POINT place) const;
    void MoveFocus(int direction, bool amongButtons = false);
    Button* DefaultButton() const;

    std::vector<std::unique_ptr<Widget>> widgets;
    std::unique_ptr<Overlay> overlay;
    Widget *focus = nullptr, *pressed = nullptr, *hovered = nullptr;
    LineEdit* typed = nullptr;
    POINT grip;  // where the title bar is held
    bool dragging = false, ended = false, caretShown = true;
    int result = -1, clicks = 0;
    DWORD lastClick = 0, lastBlink = 0;
    POINT lastPlace;

    friend class LineEdit;
};

}  // namespace host
