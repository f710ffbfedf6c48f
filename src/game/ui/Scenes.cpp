#include "game/ui/Scenes.h"

#include "game/data/Data.h"

Scenes::Scenes(App& app) : app(app), sceneRoot(app.root.AddChild("scenes")) {
    app.frameEnded.Listen(*this, [this] { BuildPendingScene(); });
}

void Scenes::Register(std::string name, std::function<void(Object&)> build) {
    sceneBuilders[std::move(name)] = std::move(build);
}

void Scenes::GoScene(LoadType target) {
    if (isLoading) return;
    isLoading = true;
    app.Get<Data>().nextScene = target;
    sceneWillUnload.Emit(target);
    Load("LoadScene");
}

void Scenes::Load(std::string name) {
    if (!sceneBuilders.contains(name))
        throw std::logic_error("cannot load this scene, it was not registered: " + name);
    next = std::move(name);
    onRebuilt = {};
    if (current) current->Destroy();
}

void Scenes::Rebuild(std::function<void(Object&)> onBuilt) {
    if (isLoading || !next.empty()) return;
    Load(current->name);
    onRebuilt = std::move(onBuilt);
}

bool Scenes::IsCurrent(std::string_view name) const { return current && current->name == name; }

void Scenes::BuildPendingScene() {
    if (next.empty() || current) return;
    current = sceneRoot.AddChild(next);
    sceneBuilders[std::exchange(next, {})](*current);
    if (const auto onBuilt = std::exchange(onRebuilt, {})) onBuilt(*current);
}
