#include "engine/screen/3d/Stage.h"

static Renderer& RendererOf(App& app) {
    Renderer* known = app.Find<Renderer>();
    return known ? *known : app.Provide<Renderer>();
}

Stage::Stage(Object& object)
    : Component(object), renderer(RendererOf(app)), antiAliasing(AntiAliasing::Multisample) {}

void Stage::Draw(glm::ivec2 window) {
    const auto size = glm::ivec2(glm::round(glm::vec2(window) * renderer.worldScale));
    if (antiAliasing == AntiAliasing::Off && size == window) {
        picture.reset();
        return DrawFrame(window);
    }
    if (!picture || picture->size != size || drawnEdges != antiAliasing)
        picture.emplace(size, antiAliasing == AntiAliasing::Multisample ? 4 : 1);
    drawnEdges = antiAliasing;
    Draw(*picture);
    if (antiAliasing == AntiAliasing::PostProcess && size == window)
        renderer.DrawAntiAliased(*picture);
    else
        picture->Copy({0, 0}, window);
}

void Stage::Draw(RenderTarget& surface) {
    surface.Begin();
    DrawFrame(surface.size);
    surface.Finish();
}

void Stage::DrawFrame(glm::ivec2 size) {
    drawing.Emit(size);
    std::erase_if(things, [](const WeakRef<Renderable>& thing) { return !thing; });
    frame.models.clear();
    frame.particles.clear();
    frame.zones.clear();
    for (const WeakRef<Renderable>& thing : things)
        if (isOn && thing->object.IsActive()) thing->Show(frame);
    renderer.Draw(camera, atmosphere, frame, size);
}

static Stage& StageAbove(const Object& object) {
    for (const Object* above = &object; above; above = above->parent)
        if (auto* stage = above->Find<Stage>()) return *stage;
    throw std::logic_error(object.Path() + " must be below an object with a Stage");
}

Renderable::Renderable(Object& object) : Component(object), stage(StageAbove(object)) {
    stage.things.push_back(this);
}
