#include <doctest/doctest.h>

#include "engine/screen/Window.h"
#include "engine/screen/canvas/ScriptRunner.h"
#include "engine/screen/canvas/Touch.h"
#include "tests/TestFolder.h"
#include "tests/canvas/CanvasClient.h"

struct ScriptedClient : CanvasClient {
    bool RunScript(const std::string& script) {
        ScriptRunner runner(app, folder.Write("script", script), {});
        window.Run([this] { canvas->DrawToWindow(); });
        return !runner.HasScriptFailed();
    }
    std::string ReadFile(const std::string& name) const {
        std::ifstream file(folder.path / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    const TestFolder folder;
};

TEST_CASE_FIXTURE(ScriptedClient,
                  "a script taps on a button, waits for a text, and saves the screen's content") {
    Rect& list = root.AddChild("list").setTransform(200, 100, 10, 20);
    Rect& button = list.AddChild("button").setTransform(100, 50, 0, 0);
    auto& label = button.Add<Label>("<b>走</b>", TextStyle{.size = 20});
    button.onClick = [&] {
        label.text = "等等";
        app.loop.Delay(label, 0.2, [&] { label.text = "到了"; });
    };
    const std::string folderName = folder.path.string() + "/";
    CHECK(RunScript("# the way\ntap list/button\nwait \"到了\" 1\ndump " + folderName +
                    "dump\nshot " + folderName + "shot.png\n"));
    CHECK(
        ReadFile("dump").find(
            R"({"path":"page/list/button","rect":[10,20,100,50],"text":"到了","alpha":1,"press":[60,45]})") !=
        std::string::npos);
    CHECK(ReadFile("shot.png").starts_with("\x89PNG"));
}

TEST_CASE_FIXTURE(ScriptedClient, "a script taps the button beside a text in a list") {
    std::string tapped;
    float top = 0;
    for (const char* name : {"Ann", "Ben", "Cat", "Dan"}) {
        Rect& row = root.AddChild("row").setTransform(200, 30, 0, top);
        top += 40;
        row.AddChild("name").setTransform(100, 30, 0, 0).Add<Label>(name, TextStyle{.size = 20});
        if (name == std::string("Dan")) continue;  // this row has no button
        row.AddChild("button").setTransform(50, 30, 120, 0).onClick = [&tapped, name] {
            tapped += name;
        };
    }
    CHECK(RunScript("tap button beside \"Ben\"\n"));
    CHECK(tapped == "Ben");
    CHECK(!RunScript("wait button beside \"Dan\" 0.1\n"));
    CHECK(!RunScript("wait button beside \"Eve\" 0.1\n"));
}

TEST_CASE_FIXTURE(ScriptedClient, "a script fails if an element does not appear in time") {
    CHECK(!RunScript("wait nobody 0.1\n"));
}

TEST_CASE_FIXTURE(ScriptedClient, "a script with an unknown command fails") {
    CHECK(!RunScript("dance\n"));
}

TEST_CASE_FIXTURE(ScriptedClient,
                  "with followsChanges, a corrected script continues with the changed line") {
    int firstTaps = 0, secondTaps = 0;
    root.AddChild("second").setTransform(50, 50, 60, 0).onClick = [&] { ++secondTaps; };
    root.AddChild("first").setTransform(50, 50, 0, 0).onClick = [&] {
        ++firstTaps;
        folder.Write("script", "tap first\ntap second\nquit\n");
    };
    ScriptRunner runner(app, folder.Write("script", "tap first\ndance\n"),
                        {.followsChanges = true});
    window.Run([this] { canvas->DrawToWindow(); });
    CHECK(firstTaps == 1);
    CHECK(secondTaps == 1);
    CHECK(!runner.HasScriptFailed());
}

TEST_CASE_FIXTURE(ScriptedClient,
                  "a script fails if the window closes, unless the script itself closes it") {
    Rect& button = root.AddChild("button").setTransform(100, 50, 0, 0);
    button.onClick = [this] { window.Close(); };
    SUBCASE("a tap closes the window") { CHECK(!RunScript("tap button\nwait 1\n")); }
    SUBCASE("the command \"leave\" closes the window") { CHECK(RunScript("leave button\n")); }
    SUBCASE("the command \"leave\" does not close the window") {
        button.onClick = [] {};
        CHECK(!RunScript("leave button\n"));
    }
}

TEST_CASE_FIXTURE(CanvasClient,
                  "two fingers make a pinch gesture, and two quick taps make a double tap") {
    auto& touch = app.Provide<::Touch>(app);
    std::string gestures;
    PinchGesture pinch;
    pinch.moved.Listen(pinch, [&](float scale, glm::vec2 middle, glm::vec2) {
        gestures += std::to_string(int(scale * 100)) + "%@" + std::to_string(int(middle.x)) + " ";
    });
    TapGesture doubleTap(2, 30);
    doubleTap.tapped.Listen(doubleTap, [&](glm::vec2) { gestures += "twice "; });
    touch.Add(pinch);
    touch.Add(doubleTap);

    SendTouch(FingerEvent::Down, {100, 100});
    SendTouch(FingerEvent::Down, {200, 100}, 1);
    SendTouch(FingerEvent::Move, {250, 100}, 1);
    SendTouch(FingerEvent::Up, {250, 100}, 1);
    SendTouch(FingerEvent::Up, {100, 100});
    CHECK(gestures == "150%@175 ");

    gestures.clear();
    Play(60);
    Tap({100, 100});
    Tap({300, 100});  // too far away for a double tap
    Tap({305, 100});
    CHECK(gestures == "twice ");
}
