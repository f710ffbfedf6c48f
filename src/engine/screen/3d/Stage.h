#pragma once
#include "engine/core/App.h"
#include "engine/core/Transform.h"
#include "engine/screen/3d/Camera.h"
#include "engine/screen/3d/VisibleObjects.h"
#include "engine/screen/RenderTarget.h"

class Renderable;
class Renderer;

// Draws a 3D scene: all Renderable components of its object and of the objects inside it. An app
// can have several stages. One fills the window behind the interface, others draw into images.
class Stage final : public Component {
public:
    explicit Stage(Object& object);

    // Draws the 3D scene into the window. Call this before the interface is drawn over it.
    void Draw(glm::ivec2 windowSize);
    void Draw(RenderTarget& target);

    Event<glm::ivec2> beforeDrawing;  // parameter: size of the next picture in pixels
    Camera camera;
    Atmosphere atmosphere;
    bool showsModels = true;  // false: only the sky is drawn
    Renderer& renderer;
    // How edges are smoothed in the window. Multisample draws four samples per pixel. PostProcess
    // applies a filter to the finished picture, which is slow without a graphics card.
    enum class AntiAliasing { Off, PostProcess, Multisample };
    AntiAliasing antiAliasing;

private:
    friend Renderable;

    std::vector<WeakRef<Renderable>> renderables;
    VisibleObjects frame;
    std::optional<RenderTarget> renderTarget;  // the frame before it is copied to the window
};

// A component that is visible in a 3D scene. It is drawn by the Stage component of its object, or
// of the closest parent object that has one.
class Renderable : public Component {
public:
    explicit Renderable(Object& object);

    // Adds the models, particles and warning zones of this component to the frame. Not called while
    // the object is inactive or `showsModels` is false.
    virtual void AddToFrame(VisibleObjects& frame) = 0;

    Stage& stage;
};
