#include "game/ui/view/InputField.h"

#include "game/data/Texts.h"

static Color GetBackgroundColor(InputColorType type) {
    if (type == InputColorType::TRANSPARENT) return Color(1, 1, 1, 0);
    return type == InputColorType::WHITE ? UiKit::white : UiKit::gray;
}

TextField& AddInputField(Rect& frame, const InputStyle& style) {
    const auto& ui = frame.app.Get<UiKit>();
    frame.Add<Image>("corner", GetBackgroundColor(style.background));
    Rect& text = frame.AddChild("inputField")
                     .setTransform(frame.size.x - ui.Dp(2), frame.size.y, ui.Dp(1), 0);
    auto& field = text.Add<TextField>(ui.Font(15, UiKit::title), style.isMultiline);
    field.characterLimit = style.characterLimit;
    field.lineLimit = style.isMultiline ? longTextRule.maxLines : 0;
    field.placeholder = style.placeholder;
    field.SetText(style.text);
    // A tap on the frame around the text also selects the field.
    frame.onClick = [&field] { field.Focus(); };
    if (style.onReturn) field.submitted.Listen(field, style.onReturn);
    if (style.autoFocus) frame.app.loop.Delay(field, 0, [&field] { field.Focus(); });
    return field;
}
