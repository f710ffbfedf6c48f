#include "engine/screen/canvas/ScriptInput.h"

#include "engine/core/App.h"
#include "engine/core/Unicode.h"
#include "engine/screen/Window.h"

Task<> SendTouches(App& app, FingerEvent::Phase phase, std::vector<glm::vec2> positions) {
    for (int finger = 0; const glm::vec2 position : positions)
        app.Get<Window>().fingerTouched.Emit(
            {.id = finger++, .phase = phase, .position = position});
    co_return;
}

Task<> SendKey(App& app, int key, bool isCommandHeld) {
    for (const bool isDown : {true, false})
        app.Get<Window>().keyPressed.Emit(
            {.key = key, .isDown = isDown, .isCommandHeld = isCommandHeld, .isShiftHeld = false});
    co_return;
}

Task<> SendText(App& app, std::string text) {
    app.Get<Window>().textTyped.Emit(text);
    co_return;
}

Task<> SendUncommittedText(App& app, std::string text) {
    app.Get<Window>().textCompositionChanged.Emit({text, int(DecodeUtf8(text).size())});
    co_return;
}
