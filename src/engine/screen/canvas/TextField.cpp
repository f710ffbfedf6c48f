#include "engine/screen/canvas/TextField.h"

#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/EditMenu.h"
#include "engine/screen/canvas/Markup.h"
#include "engine/screen/canvas/TextPainter.h"
#include "engine/screen/canvas/Touch.h"

static constexpr Color selectionColor{0.42f, 0.77f, 0.93f, 0.35f};
static constexpr Color caretColor{0.42f, 0.77f, 0.93f, 1};

TextField::TextField(Object& object, TextStyle style, bool isMultiline)
    : Graphic(object),
      style(std::move(style)),
      isMultiline(isMultiline),
      unfinishedTextInsertedOnTouch(app.Get<Canvas>().unfinishedTextInsertedOnTouch) {
    rect.clipsChildren = true;
    rect.dragAxis = DragAxis::Horizontal;
    rect.onClick = [this](const TouchEvent& touch) { HandleTap(touch); };
    rect.onDragStart = [this](const TouchEvent& touch) {
        Focus();
        editedText.MoveCaretTo(FindCharacterAt(touch.position - touch.movement), false);
    };
    rect.onDrag = [this](const TouchEvent& touch) {
        editedText.MoveCaretTo(FindCharacterAt(touch.position), true);
        ShowChangedTextAndCaret();
    };
    rect.onDragEnd = [this] { OpenEditMenu(); };

    auto& window = app.Get<Window>();
    window.fingerTouched.Listen(*this, [this](const FingerEvent& finger) {
        if (finger.phase != FingerEvent::Down || !hasFocus.Get()) return;
        CommitComposedText();
        if (IsNothingClickableAt(finger.position)) Blur();
    });
    window.keyPressed.Listen(*this, [this](const KeyEvent& press) {
        if (!hasFocus.Get() || !press.isDown || !textComposition.text.empty()) return;
        // The text that arrives next was typed with this key. It must be inserted even if it equals
        // `unfinishedTextInsertedOnTouch`, which the input method may send again.
        unfinishedTextInsertedOnTouch.clear();
        HandleKey(press);
    });
    window.textTyped.Listen(*this, [this](const std::string& typed) {
        if (!hasFocus.Get()) return;
        // Ignore text that was already inserted: some input methods send it a second time, long
        // texts in pieces.
        if (unfinishedTextInsertedOnTouch.starts_with(typed))
            return void(unfinishedTextInsertedOnTouch.erase(0, typed.size()));
        unfinishedTextInsertedOnTouch.clear();
        textComposition = {};
        Insert(typed);
        changed.Emit(Text());
    });
    window.textCompositionChanged.Listen(*this, [this](const TextComposition& newComposition) {
        if (hasFocus.Get()) SetComposition(newComposition);
    });
}

TextField::~TextField() { Blur(); }

std::string TextField::GetShownText() { return editedText.Text().empty() ? placeholder : Text(); }

std::u32string TextField::RemoveRefusedCharacters(std::string_view text) const {
    std::u32string characters = DecodeUtf8(text);
    std::erase_if(characters, [this](char32_t c) {
        return IsInvisibleCharacter(c) && !(isMultiline && c == '\n');
    });
    return characters;
}

void TextField::SetText(std::string_view text) {
    editedText.Set(RemoveRefusedCharacters(text));
    ShowChangedTextAndCaret();
}

void TextField::Insert(std::string_view text) {
    const EditedText oldText = editedText;
    editedText.characterLimit = characterLimit;
    std::u32string characters = RemoveRefusedCharacters(text);
    auto& canvas = app.Get<Canvas>();
    const auto cannotBeShown = [&](char32_t c) { return !canvas.fonts.CanDisplayCharacter(c); };
    if (!acceptsUndisplayableCharacters && std::erase_if(characters, cannotBeShown) > 0)
        canvas.unsupportedCharactersRejected.Emit();
    editedText.Insert(characters);
    ArrangeLettersInLines();
    if (lineLimit > 0 && layout.lines.size() > lineLimit) editedText = oldText;
    ShowChangedTextAndCaret();
}

void TextField::Focus() {
    WeakRef<TextField>& focus = app.Get<Canvas>().focusedField;
    if (hasFocus.Get()) return;
    if (focus) focus->Blur();
    focus = *this;
    hasFocus.Set(true);
    ShowChangedTextAndCaret();
}

bool TextField::IsNothingClickableAt(glm::vec2 screenPoint) const {
    const Rect* hit = app.Get<Canvas>().HitTest(screenPoint);
    while (hit && !hit->onClick) hit = hit->parent;
    return !hit;
}

void TextField::Blur() {
    if (!hasFocus.Get()) return;
    CloseEditMenu();
    app.Get<Canvas>().focusedField = {};
    app.Get<Window>().StopTextInput();
    textComposition = {};
    editedText.MoveCaretTo(editedText.Caret(), false);
    hasFocus.Set(false);
}

void TextField::HandleTap(const TouchEvent& touch) {
    static constexpr double maxDoubleTapInterval = 0.35;
    const double now = app.loop.clock.realTime;
    const bool hadFocus = hasFocus.Get();
    const bool isDouble = now - std::exchange(lastTapTime, now) < maxDoubleTapInterval && hadFocus;
    Focus();
    const std::size_t oldCaret = editedText.Caret();
    isDouble ? editedText.SelectWordAt(FindCharacterAt(touch.position))
             : editedText.MoveCaretTo(FindCharacterAt(touch.position), false);
    const bool isSamePosition = hadFocus && !editMenu && editedText.Caret() == oldCaret;
    ShowChangedTextAndCaret();
    if (isDouble || isSamePosition) OpenEditMenu();
}

void TextField::OpenEditMenu() {
    CloseEditMenu();
    std::vector<EditMenuItem> items;
    const auto addItem = [&](const char* name, int key) {
        items.push_back({name, [this, key] { HandleCommandKey(key); }});
    };
    if (!editedText.GetSelectedText().empty()) {
        addItem("剪切", 'x');
        addItem("复制", 'c');
    }
    if (app.Get<Window>().HasClipboardText()) addItem("粘贴", 'v');
    if (editedText.GetSelectedText().size() < editedText.Text().size()) addItem("全选", 'a');
    if (!items.empty()) editMenu = ShowEditMenu(rect, std::move(items));
}

void TextField::CloseEditMenu() {
    if (editMenu) editMenu->object.Destroy();
    editMenu = {};
}

// Returns whether a loading overlay blocks touches. The overlay cannot cover the phone's keyboard,
// so the enter key must be blocked separately.
static bool IsLoadingOverlayBlockingTouches(const App& app) {
    const auto* touch = app.Find<Touch>();
    return touch && touch->AreGesturesBlocked();
}

void TextField::HandleKey(const KeyEvent& press) {
    const std::size_t caret = editedText.Caret();
    const bool hasSelection = editedText.GetSelectionStart() != editedText.GetSelectionEnd();
    bool isTextChanged = false;
    if (press.isCommandHeld) return HandleCommandKey(press.key);
    switch (press.key) {
        case KeyEvent::Enter:
            if (!IsLoadingOverlayBlockingTouches(app)) submitted.Emit();
            return;
        case KeyEvent::Left:
            editedText.MoveCaretTo(editedText.GetPreviousCaretPosition(caret), press.isShiftHeld);
            break;
        case KeyEvent::Right:
            editedText.MoveCaretTo(editedText.GetNextCaretPosition(caret), press.isShiftHeld);
            break;
        case KeyEvent::Up:
            MoveCaretByLines(-1, press.isShiftHeld);
            break;
        case KeyEvent::Down:
            MoveCaretByLines(1, press.isShiftHeld);
            break;
        case KeyEvent::Home:
            editedText.MoveCaretTo(0, press.isShiftHeld);
            break;
        case KeyEvent::End:
            editedText.MoveCaretTo(editedText.Text().size(), press.isShiftHeld);
            break;
        case KeyEvent::Backspace:
            isTextChanged =
                hasSelection ? editedText.EraseSelection()
                             : editedText.Erase(editedText.GetPreviousCaretPosition(caret), caret);
            break;
        case KeyEvent::Delete:
            isTextChanged = hasSelection
                                ? editedText.EraseSelection()
                                : editedText.Erase(caret, editedText.GetNextCaretPosition(caret));
            break;
        default:
            return;
    }
    ShowChangedTextAndCaret();
    if (isTextChanged) changed.Emit(Text());
}

void TextField::HandleCommandKey(int key) {
    auto& window = app.Get<Window>();
    const std::string selectedText = EncodeUtf8(editedText.GetSelectedText());
    if (key == 'a') {
        editedText.MoveCaretTo(0, false);
        editedText.MoveCaretTo(editedText.Text().size(), true);
    }
    if ((key == 'c' || key == 'x') && !selectedText.empty()) window.SetClipboard(selectedText);
    if (key == 'x') editedText.EraseSelection();
    if (key == 'v') {
        unfinishedTextInsertedOnTouch.clear();
        window.TypeClipboardText();
    }
    ShowChangedTextAndCaret();
    if (key == 'x') changed.Emit(Text());
    if (key == 'a') OpenEditMenu();
}

void TextField::SetComposition(const TextComposition& newComposition) {
    // The system also reports an empty text when the window gains or loses the focus. The selection
    // must stay then.
    if (newComposition.text.empty() && textComposition.text.empty()) return;
    unfinishedTextInsertedOnTouch.clear();
    editedText.EraseSelection();
    textComposition = newComposition;
    ShowChangedTextAndCaret();
}

// A player who taps "send" means the whole visible text, including the part that the input method
// has not committed yet.
void TextField::CommitComposedText() {
    if (textComposition.text.empty()) return;
    // Stop text input, so that the input method forgets the text. The call of Insert below starts
    // text input again.
    app.Get<Window>().StopTextInput();
    unfinishedTextInsertedOnTouch = std::exchange(textComposition, {}).text;
    Insert(unfinishedTextInsertedOnTouch);
    changed.Emit(Text());
}

void TextField::ShowChangedTextAndCaret() {
    CloseEditMenu();
    lastChangeTime = app.loop.clock.realTime;
    ArrangeLettersInLines();
    ScrollToCaret();
    if (!hasFocus.Get()) return;
    const Box caret = layout.GetCaretBox(std::uint32_t(editedText.Caret()));
    const AffineTransform transform = rect.GetTransformToScreen();
    app.Get<Window>().StartTextInput(
        transform * (GetTextTopLeft(layout) + glm::vec2(caret.min.x, -caret.max.y)),
        caret.Size().y);
}

void TextField::ArrangeLettersInLines() {
    shownText = editedText.Text();
    shownText.insert(editedText.Caret(), DecodeUtf8(textComposition.text));
    const StyledText text = ToStyledText(EncodeUtf8(shownText), style);
    layout = LayOutText(text, isMultiline ? rect.size.x : INFINITY, {}, app.Get<Canvas>().fonts);
}

float TextField::GetMarginAboveAndBelowText() const {
    return isMultiline ? std::round(style.size * 0.45f) : 0;
}

glm::vec2 TextField::GetTextTopLeft(const TextLayout& textLayout) const {
    const Box area = rect.GetLocalBox();
    const float topMargin = isMultiline ? GetMarginAboveAndBelowText()
                                        : std::round((rect.size.y - textLayout.size.y) / 2);
    // The corner of the rectangle is at a whole pixel. To be sharp, the text must be a whole number
    // of pixels away from it.
    return area.min +
           glm::round(glm::vec2(-scrollOffset.x, area.Size().y - topMargin + scrollOffset.y));
}

void TextField::ScrollToCaret() {
    const auto caretIndex = std::uint32_t(editedText.Caret() + std::size_t(textComposition.caret));
    const Box caret = layout.GetCaretBox(caretIndex);
    const glm::vec2 visibleSize = rect.size - glm::vec2(2, 2 * GetMarginAboveAndBelowText());
    const glm::vec2 maxScroll = glm::max(layout.size - visibleSize, 0.0f);
    scrollOffset = glm::clamp(scrollOffset, caret.max - visibleSize, caret.min);
    scrollOffset = glm::clamp(scrollOffset, glm::vec2(0), maxScroll);
    if (!isMultiline) scrollOffset.y = 0;
}

std::size_t TextField::FindCharacterAt(glm::vec2 screenPoint) {
    const glm::vec2 point =
        rect.GetTransformToScreen().ApplyInverse(screenPoint) - GetTextTopLeft(layout);
    return layout.FindNearestCharacter({point.x, -point.y});
}

void TextField::MoveCaretByLines(int lines, bool extendsSelection) {
    const Box caret = layout.GetCaretBox(std::uint32_t(editedText.Caret()));
    const float y = caret.Middle().y + float(lines) * caret.Size().y;
    if (y < 0) return editedText.MoveCaretTo(0, extendsSelection);
    if (y > layout.size.y)
        return editedText.MoveCaretTo(editedText.Text().size(), extendsSelection);
    editedText.MoveCaretTo(layout.FindNearestCharacter({caret.min.x, y}), extendsSelection);
}

void TextField::Draw(Painter& painter, float alpha) {
    auto& canvas = app.Get<Canvas>();
    if (shownText.empty() && !placeholder.empty()) {
        TextStyle placeholderStyle = style;
        placeholderStyle.color = placeholderColor;
        const TextLayout placeholderLayout =
            LayOutText(ToStyledText(placeholder, placeholderStyle), rect.size.x, {}, canvas.fonts);
        TextPainter(canvas, painter, placeholderLayout, GetTextTopLeft(placeholderLayout))
            .Draw(alpha, 0);
    }
    DrawSelection(painter, alpha);
    TextPainter(canvas, painter, layout, GetTextTopLeft(layout)).Draw(alpha, 0);
    DrawCaret(painter, alpha);
}

// Draws the background of the selected text, or a line below the text that is being composed.
void TextField::DrawSelection(Painter& painter, float alpha) const {
    const bool isComposing = !textComposition.text.empty();
    const std::size_t compositionLength = DecodeUtf8(textComposition.text).size();
    const std::size_t selectionStart = editedText.GetSelectionStart(),
                      selectionEnd = isComposing ? selectionStart + compositionLength
                                                 : editedText.GetSelectionEnd();
    const glm::vec2 corner = GetTextTopLeft(layout);
    for (const TextLayout::TextLine& line : layout.lines) {
        const std::size_t first = std::max<std::size_t>(selectionStart, line.firstCharacter);
        const std::size_t last = std::min<std::size_t>(selectionEnd, line.endCharacter);
        if (first >= last) continue;
        const float right = last < line.endCharacter ? layout.characterPositions[last] : line.right;
        const float top = isComposing ? line.top + line.height - 2 : line.top;
        const Box selectedBox{{layout.characterPositions[first], -line.top - line.height},
                              {right, -top}};
        painter.FillBox({corner + selectedBox.min, corner + selectedBox.max},
                        (isComposing ? caretColor : selectionColor) * Color(1, 1, 1, alpha));
    }
}

void TextField::DrawCaret(Painter& painter, float alpha) const {
    const double secondsSinceChange = app.loop.clock.realTime - lastChangeTime;
    if (!hasFocus.Get() || std::fmod(secondsSinceChange, 1.0) > 0.5) return;
    const auto caretIndex = std::uint32_t(editedText.Caret() + std::size_t(textComposition.caret));
    const Box caret = layout.GetCaretBox(caretIndex);
    const glm::vec2 corner = GetTextTopLeft(layout);
    const glm::vec2 bottomLeft = corner + glm::vec2(caret.min.x, -caret.max.y);
    const float width = std::max(2.0f, std::round(style.size * 0.08f));
    painter.FillBox({bottomLeft, bottomLeft + glm::vec2(width, caret.Size().y)},
                    caretColor * Color(1, 1, 1, alpha));
}
