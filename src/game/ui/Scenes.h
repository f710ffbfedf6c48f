#pragma once
#include <functional>
#include <map>
#include <string>

#include "engine/core/App.h"

enum class LoadType;

// Switches between the scenes of the game. One scene is active at a time: an object with the
// scene's name that owns everything in it. A new scene is built in the frame in which the old one
// is destroyed, so that no frame is empty.
class Scenes : public WeakRefTarget {
public:
    explicit Scenes(App& app);

    // Registers the function that builds a scene. The scene can be drawn before its components
    // start.
    void Register(std::string name, std::function<void(Object& scene)> build);

    // Starts a scene change. The scene "LoadScene" is shown first. Calls are ignored while a scene
    // change is in progress.
    void GoScene(LoadType target);
    Event<LoadType> sceneWillUnload;
    bool isLoading = false;  // true from GoScene until "LoadScene" opens the next scene

    // Replaces the current scene without showing the loading screen (the scene "LoadScene") first.
    // Only for the loading screen itself and the start of the program.
    void Load(std::string name);
    // Builds the current scene again, for example for a new size of the window. `onBuilt` is called
    // before the new one is drawn. Ignored while a scene change is in progress.
    void Rebuild(std::function<void(Object& scene)> onBuilt);

    bool IsCurrent(std::string_view name) const;
    bool IsHome() const { return IsCurrent("MainScene"); }
    Object* GetCurrentScene() const { return current.Get(); }

private:
    void BuildPendingScene();

    App& app;
    // Parent of the current scene. It is drawn below everything that is added to the app's root
    // later.
    Object& sceneRoot;
    std::map<std::string, std::function<void(Object&)>> sceneBuilders;
    WeakRef<Object> current;
    std::string next;
    std::function<void(Object&)> onRebuilt;
};
