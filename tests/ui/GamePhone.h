#pragma once
#include "game/ui/view/Alert.h"
#include "game/ui/view/Kit.h"
#include "game/ui/view/Screen.h"
#include "tests/canvas/HeadlessClient.h"

struct GamePhone : HeadlessClient {
    explicit GamePhone(glm::ivec2 size = {1080, 1920}, float keyboard = 0)
        : HeadlessClient(size, keyboard) {
        ProvideKit(app);
        app.Get<UiKit>().SetCanvas(root);
    }

    void Back() {
        window.keyPressed.Emit(
            {.key = KeyPress::Back, .down = true, .command = false, .shift = false});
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
    int Index() { return app.Get<Touch>().GetCurrIndex(); }
    void Drag(glm::vec2 from, glm::vec2 way, int frames) {
        Send(FingerEvent::Down, from);
        for (int i = 1; i <= frames; ++i) {
            Play(1);
            Send(FingerEvent::Move, from + way * (float(i) / float(frames)));
        }
        Send(FingerEvent::Up, from + way);
        Play(1);
    }
    std::size_t Count() const { return root.object.Children().size(); }
};
