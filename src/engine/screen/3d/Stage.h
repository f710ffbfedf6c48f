#pragma once
#include "engine/core/App.h"
#include "engine/core/Transform.h"
#include "engine/screen/3d/Renderer.h"
#include "engine/screen/RenderTarget.h"

class Renderable;

// Draws all Renderables below its object. An app can have several stages. The one that a scene
// provides as a service fills the window below the interface. Others draw into images that the
// interface shows.
class Stage final : public Component {
public:
    explicit Stage(Object& object);  // draws a 3D scene

    // Draws into the window. Call it before the interface is drawn.
    void Draw(glm::ivec2 windowSize);
    void Draw(RenderTarget& renderTarget);  // draws the scene into an image

    Event<glm::ivec2> beforeDrawing;  // lets cameras adapt to the size of the next picture
    Camera camera;
    Atmosphere atmosphere;    // the sky, light, fog and water of the scene
    bool showsModels = true;  // false: only the sky is drawn
    Renderer& renderer;
    // How edges are smoothed in the window; at first Multisample. Without a graphics card,
    // Multisample makes drawing a fight take 1.5 times as long as Off, and twice as long while
    // other programs use the processor.
    enum class AntiAliasing { Off, PostProcess, Multisample };
    AntiAliasing antiAliasing;  // how edges are smoothed

private:
    friend Renderable;
    void DrawFrame(glm::ivec2 size);  // draws the 3D scene into the current framebuffer

    std::vector<WeakRef<Renderable>> renderables;  // everything visible in the scene
    VisibleObjects frame;                          // what is visible in the current frame
    std::optional<RenderTarget> renderTarget;      // the frame before it is copied to the window
    AntiAliasing renderTargetAntiAliasing{};  // the antialiasing for which `renderTarget` was made
};

// Something visible in a 3D scene. It is drawn by the stage of its object, or of the closest parent
// object that has a stage.
class Renderable : public Component {
public:
    explicit Renderable(Object& object);

    // Adds what is visible to the frame. Called for each frame while the object is active.
    virtual void AddToFrame(VisibleObjects& frame) = 0;

    Stage& stage;  // the 3D scene in which the object is drawn
};
