#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/UiServices.h"
#include "tests/canvas/CanvasClient.h"

struct GamePhone : CanvasClient {
    explicit GamePhone(glm::ivec2 size = {1080, 1920}, float keyboard = 0)
        : CanvasClient(size, keyboard) {
        AddUiServices(app);
        app.Get<UiKit>().SetCanvas(root);
    }

    void PressBack() {
        window.keyPressed.Emit(
            {.key = KeyEvent::Back, .isDown = true, .isCommandHeld = false, .isShiftHeld = false});
        Play(1);
    }
    Alert& ShowAlert(const std::string& content, bool showCloseButton = true) {
        auto& alert = Open<Alert>(app, "Alert");
        alert.stringContent = content;
        alert.stringButton = "好";
        alert.showCloseButton = showCloseButton;
        return alert;
    }
    Screen& ShowScreen() {
        auto& screen = Open<Screen>(app, "VC");
        screen.titleContent = "公会";
        screen.Show();
        return screen;
    }
    int GetTopTouchIndex() { return app.Get<Touch>().GetCurrIndex(); }
    void Drag(glm::vec2 start, glm::vec2 movement, int frames) {
        SendTouch(FingerEvent::Down, start);
        for (int i = 1; i <= frames; ++i) {
            Play(1);
            SendTouch(FingerEvent::Move, start + movement * (float(i) / float(frames)));
        }
        SendTouch(FingerEvent::Up, start + movement);
        Play(1);
    }
    std::size_t CountChildren() const { return root.object.Children().size(); }
};
