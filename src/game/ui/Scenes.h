#pragma once
#include <functional>
#include <map>
#include <string>

#include "engine/core/App.h"
#include "game/data/Data.h"

// The game shows one scene at a time: an object named after it, with all that lives
// and ends with it. A new scene is built in the frame in which the old one ends, so that no frame
// shows nothing.
class Scenes : public WeakRefTarget {
public:
    explicit Scenes(App& app);

    // How to build a scene. What it adds starts with the next frame, but is already drawn before.
    void Register(std::string name, std::function<void(Object& scene)> build);

    // Every change starts here. The transit scene "LoadScene" shows itself, gets ready what the
    // target needs, and then loads it. Ignored while a change is under way.
    void GoScene(LoadType target);
    Event<LoadType> sceneWillUnload;
    bool isLoading = false;  // until the transit scene lets go

    // Takes the place of the scene that is there. For the transit scene and the program's start.
    void Load(std::string name);

    bool IsCurrent(
        std::string_view name) const;  // the scene that is there, not one that is to come
    bool IsHome() const { return IsCurrent("MainScene"); }
    Object* Current() const { return current.Get(); }

private:
    void Build();

    App& app;
    Object&
        sceneRoot;  // what lies beside it on the root, such as the transit's picture, is above it
    std::map<std::string, std::function<void(Object&)>> builders;
    WeakRef<Object> current;
    std::string next;
};
