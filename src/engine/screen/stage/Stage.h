#pragma once
#include "engine/core/App.h"
#include "engine/core/Transform.h"
#include "engine/screen/Surface.h"
#include "engine/screen/stage/Renderer.h"

class Renderable;

// Draws all that lives below its object, as often as the screen likes. An app may have several: the
// one that a scene provides as its service fills the window, under the interface; others draw into
// surfaces within it.
class Stage final : public Component {
public:
    explicit Stage(Object& object);

    void Draw(glm::ivec2 window);  // into the window, before the interface
    void Draw(RenderTarget& surface);
    Event<glm::ivec2> drawing;  // a picture of this size: for cameras that fit themselves to it

    Camera camera;
    Atmosphere atmosphere;
    bool isOn = true;  // else only its sky is seen
    Renderer& renderer;
    // In the window, at first sampled. Without a graphics card, a fight then takes half as long
    // again as with hard ones, and twice as long while others use the processor, too.
    enum class AntiAliasing { Off, PostProcess, Multisample };
    AntiAliasing antiAliasing;

private:
    friend Renderable;
    void DrawFrame(glm::ivec2 size);

    std::vector<WeakRef<Renderable>> things;
    StageFrame frame;
    std::optional<RenderTarget> picture;  // drawn first, then copied to the window
    AntiAliasing drawnEdges{};            // in it
};

// What can be seen. It shows itself on the nearest stage above its object.
class Renderable : public Component {
public:
    explicit Renderable(Object& object);

    virtual void Show(StageFrame& frame) = 0;  // while its object is active

    Stage& stage;
};
