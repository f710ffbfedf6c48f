#pragma once
#include "engine/core/App.h"
#include "engine/core/Transform.h"
#include "engine/screen/stage/Renderer.h"
#include "engine/screen/stage/Surface.h"

class OnStage;

// Draws all that lives below its object, as often as the screen likes. An app may have several: the
// battle under the interface, and portraits within it.
class Stage final : public Component {
public:
    explicit Stage(Object& object);

    void Draw(glm::ivec2 window);  // into the window, before the interface
    void Draw(Surface& surface);

    Camera camera;
    Mood mood;
    bool isOn = true;  // else only its sky is seen
    Renderer& renderer;

private:
    friend OnStage;
    void DrawFrame(glm::ivec2 size);

    std::vector<Ref<OnStage>> things;
    StageFrame frame;
};

// What can be seen. It shows itself on the nearest stage above its object.
class OnStage : public Component {
public:
    explicit OnStage(Object& object);

    virtual void Show(StageFrame& frame) = 0;  // while its object is active

    Stage& stage;
};
