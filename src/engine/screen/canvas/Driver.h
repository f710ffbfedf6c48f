#pragma once
#include <filesystem>
#include <string>

#include "engine/screen/canvas/Canvas.h"

// Plays what a script says, as a player would. One step a line:
//
//     tap NAME                 waits for it first; so do the others
//     type TEXT
//     enter                    the key that ends a line, or sends it
//     erase                    all of the text that has the focus
//     compose TEXT             what an input method shows before it is settled by `type`
//     drag X Y X Y             pixels from the top left
//     hold X Y X Y             the same, but the finger stays down until `release`
//     pinch X Y FROM TO        two fingers around a point, so many pixels apart
//     wait NAME [SECONDS]      until it is there; 10 seconds at most, unless told otherwise
//     wait SECONDS
//     shot FILE.png
//     dump FILE                a line of JSON for each element on the screen, in drawing order
//     say TEXT
//     do COMMAND               what the game obeys beside a player's fingers
//     back
//     quit
//     leave NAME               a tap by which the game ends
//
// NAME is an element's name, with some of the names above it when it needs them (alert/button), its
// visible text in quotes, @ and the picture that it shows, or # and how the id of a link in its
// text begins. Of several, the topmost counts. Seconds are 60 frames each.
class ScriptRunner : public WeakRefTarget {
public:
    // Starts with the app's next frame. What goes wrong is said on standard error, a picture named
    // after the script, NAME-failed.png, shows what is there instead, and the window closes.
    // Offscreen, it also closes after the last line.
    ScriptRunner(App& app, const std::filesystem::path& script);

    std::function<Task<>(std::string command)> runCommand;  // for `do`; it throws why it cannot

    // Also when anything else has closed the window.
    bool HasFailed() const { return !hasEnded; }

private:
    struct Word;
    static const Word words[];

    Task<> Play(std::filesystem::path script);
    Task<> Do(std::string line);
    Task<> Tap(std::string name);
    Task<> Leave(std::string name);
    Task<> Type(std::string text);
    Task<> Erase(std::string);
    Task<> Compose(std::string text);
    Task<> Drag(std::string points);
    Task<> Hold(std::string points);
    Task<> Release(std::string);
    Task<> Pinch(std::string numbers);
    Task<> Wait(std::string arguments);
    Task<> TakeScreenshot(std::string file);
    Task<> Dump(std::string file);
    Task<> Say(std::string text);
    Task<> Command(std::string command);
    void Press(int key);
    Task<> GoBack(std::string);
    Task<> Enter(std::string);
    Task<> Quit(std::string);

    Task<Canvas::Element> Find(std::string name, double seconds);
    const Canvas::Element* Topmost(const std::string& name);
    Task<> Frames(int count);

    App& app;
    Window& window;
    Canvas& canvas;
    std::vector<Canvas::Element> elements;  // as of the last look
    std::string pendingScreenshot;          // the file that waits for the next picture
    glm::vec2 held{0};                      // where the finger rests
    bool hasEnded = false;                  // after its last line, or with `quit`
};
