#include "engine/core/App.h"
#include "engine/core/Loop.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/ScriptInput.h"

// These functions are defined in ScriptInput.js.
extern "C" {
// `positions` contains x and y of each finger, as fractions of the canvas's size from the top left.
void SendTouchesToBrowser(int phase, const glm::vec2* positions, int count);
void SendKeyToBrowser(int key, bool isCommandHeld);
void SendTextToBrowser(const char* text, bool isCommitted);
bool HasInputArrived();
}

Task<> SendTouches(App& app, FingerEvent::Phase phase, std::vector<glm::vec2> positions) {
    for (glm::vec2& position : positions) {
        position /= app.Get<Window>().size.Get();
        position.y = 1 - position.y;
    }
    SendTouchesToBrowser(phase, positions.data(), int(positions.size()));
    co_await Until(app.loop, HasInputArrived);
}

Task<> SendKey(App& app, int key, bool isCommandHeld) {
    SendKeyToBrowser(key, isCommandHeld);
    co_await Until(app.loop, HasInputArrived);
}

Task<> SendText(App& app, std::string text) {
    SendTextToBrowser(text.c_str(), true);
    co_await Until(app.loop, HasInputArrived);
}

Task<> SendUncommittedText(App& app, std::string text) {
    SendTextToBrowser(text.c_str(), false);
    co_await Until(app.loop, HasInputArrived);
}
