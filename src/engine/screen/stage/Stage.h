#pragma once
#include "engine/core/App.h"
#include "engine/core/Transform.h"
#include "engine/screen/Surface.h"
#include "engine/screen/stage/Renderer.h"

class OnStage;

// Draws all that lives below its object, as often as the screen likes. An app may have several: the
// one that a scene provides as its service fills the window, under the interface; others draw into
// surfaces within it.
class Stage final : public Component {
public:
    explicit Stage(Object& object);

    void Draw(glm::ivec2 window);  // into the window, before the interface
    void Draw(Surface& surface);
    Event<glm::ivec2> drawing;  // a picture of this size: for cameras that fit themselves to it

    Camera camera;
    Mood mood;
    bool isOn = true;  // else only its sky is seen
    Renderer& renderer;
    // In the window, at first sampled. Without a graphics card, a fight then takes half as long
    // again as with hard ones, and twice as long while others use the processor, too.
    enum class Edges { Hard, Softened, Sampled };
    Edges edges;

private:
    friend OnStage;
    void DrawFrame(glm::ivec2 size);

    std::vector<Ref<OnStage>> things;
    StageFrame frame;
    std::optional<Surface> picture;  // drawn first, then copied to the window
    Edges drawnEdges{};              // in it
};

// What can be seen. It shows itself on the nearest stage above its object.
class OnStage : public Component {
public:
    explicit OnStage(Object& object);

    virtual void Show(StageFrame& frame) = 0;  // while its object is active

    Stage& stage;
};
