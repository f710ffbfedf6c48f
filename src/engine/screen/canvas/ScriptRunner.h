#pragma once
#include <filesystem>
#include <string>

#include "engine/screen/canvas/Canvas.h"

class Window;

// Runs a script that operates the game like a player. Each line is one step:
//
//    tap NAME                 waits until the element is visible, then taps it
//    type TEXT
//    enter                    presses the enter key, which sends the text
//    erase                    deletes the whole text of the field that has the focus
//    compose TEXT             shows TEXT as an input method does before `type` commits it
//    drag X Y X Y             from one point to another, in pixels from the top left
//    hold X Y X Y             the same, but the finger stays on the screen until `release`
//    pinch X Y FROM TO        two fingers around X Y; their distance changes from FROM to TO pixels
//    wait NAME [SECONDS]      waits until the element is visible; fails after SECONDS (default: 10)
//    wait SECONDS
//    speed N                  runs the game N times as fast, if the machine can. Only offscreen,
//                             and not for battles on a server, which have the speed GameSpeed
//    shot FILE.png            saves a screenshot
//    dump FILE                writes a line of JSON for each visible element, in drawing order
//    say TEXT                 prints TEXT
//    do COMMAND               runs a console command of the game
//    back                     presses the phone's back key
//    quit                     closes the game
//    leave NAME               taps an element that must close the game
//
// NAME is one of these: an element's name, with those of its nearest parents before it if necessary
// (holder/button); its visible text in quotes; @ and the name of its image; # and the beginning of
// the id of a link in its text. If several elements match, the topmost one is used. In lists, add
// the name of another element in the same row: tap "聊天" beside "小满".
//
// A second is 60 frames, at any speed. Timeouts also last at least as long in real time. The script
// prints a note after 10, 20, 40, ... seconds of real time that it waits for an element.
class ScriptRunner : public WeakRefTarget {
public:
    struct Options {
        // Keeps the window open after the last line, and after a step that fails. Whenever the file
        // is saved, the script continues with the first line that has changed or failed.
        bool followsChanges = false;
        // Multiplies the timeouts of searches for elements. Tests need more than 1, because a busy
        // machine is slower.
        int patience = 1;
    };
    // Starts the script in the app's next frame. If a step fails, the error is printed to standard
    // error, the screen is saved as SCRIPT-failed.png and SCRIPT-failed.json (see `dump`), and the
    // window closes. Offscreen, the window also closes after the last line.
    ScriptRunner(App& app, const std::filesystem::path& script, const Options& options);

    // Runs the console command that follows the word `do` in a script. Throws an exception if the
    // command fails.
    std::function<Task<>(std::string command)> runConsoleCommand;

    // Call this after the window was closed. Returns true if a step of the script has failed, or if
    // the script had not ended yet.
    bool HasScriptFailed() const { return !hasScriptEnded; }

private:
    struct ScriptCommand;
    static const ScriptCommand scriptCommands[];

    Task<> RunScript(std::filesystem::path script);
    Task<> RunChangedLines(std::filesystem::path script);
    Task<> RunScriptLine(std::string line);
    Task<> TapElement(std::string name);
    Task<> TapToCloseGame(std::string name);
    Task<> TypeText(std::string text);
    Task<> EraseText(std::string);
    Task<> TypeUncommittedText(std::string text);
    Task<> DragFinger(std::string points);
    Task<> DragAndHold(std::string points);
    Task<> ReleaseFinger(std::string);
    Task<> PinchFingers(std::string numbers);
    Task<> Wait(std::string arguments);
    Task<> SetSpeed(std::string factor);
    Task<> TakeScreenshot(std::string file);
    Task<> DumpElements(std::string file);
    Task<> PrintText(std::string text);
    Task<> RunConsoleCommand(std::string command);
    Task<> PressBackKey(std::string);
    Task<> PressEnterKey(std::string);
    Task<> QuitGame(std::string);

    Task<Canvas::VisibleElement> WaitForElement(std::string name, double timeoutSeconds);
    const Canvas::VisibleElement* FindElement(const std::string& text);
    Task<> WaitFrames(int count);

    App& app;
    Window& window;
    Canvas& canvas;
    const Options options;
    std::vector<std::string> executedLines;  // without the line that has failed
    // All visible elements; updated before each search for an element.
    std::vector<Canvas::VisibleElement> visibleElements;
    std::function<void(const std::string&)> printNote;  // prints a message about the current line
    std::string pendingScreenshot;    // file name for a screenshot of the next frame; empty: none
    glm::vec2 heldFingerPosition{0};  // where the script command `hold` keeps the finger
    bool hasScriptEnded = false;      // true after the last line, or after `quit` or `leave`
};
