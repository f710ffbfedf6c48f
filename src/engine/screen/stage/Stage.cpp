#include "engine/screen/stage/Stage.h"

static Renderer& RendererOf(App& app) {
    Renderer* known = app.Find<Renderer>();
    return known ? *known : app.Provide<Renderer>();
}

Stage::Stage(Object& object)
    : Component(object), renderer(RendererOf(app)), edges(Edges::Sampled) {}

void Stage::Draw(glm::ivec2 window) {
    const auto size = glm::ivec2(glm::round(glm::vec2(window) * renderer.worldScale));
    if (edges == Edges::Hard && size == window) {
        picture.reset();
        return DrawFrame(window);
    }
    if (!picture || picture->size != size || drawnEdges != edges)
        picture.emplace(size, edges == Edges::Sampled ? 4 : 1);
    drawnEdges = edges;
    Draw(*picture);
    if (edges == Edges::Softened && size == window)
        renderer.Soften(*picture);
    else
        picture->Copy({0, 0}, window);
}

void Stage::Draw(Surface& surface) {
    surface.Begin();
    DrawFrame(surface.size);
    surface.Finish();
}

void Stage::DrawFrame(glm::ivec2 size) {
    drawing.Emit(size);
    std::erase_if(things, [](const Ref<OnStage>& thing) { return !thing; });
    frame.bodies.clear();
    frame.sparks.clear();
    frame.zones.clear();
    for (const Ref<OnStage>& thing : things)
        if (isOn && thing->object.IsActive()) thing->Show(frame);
    renderer.Draw(camera, mood, frame, size);
}

static Stage& StageAbove(const Object& object) {
    for (const Object* above = &object; above; above = above->parent)
        if (auto* stage = above->Find<Stage>()) return *stage;
    throw std::logic_error(object.Path() + " has no stage to stand on");
}

OnStage::OnStage(Object& object) : Component(object), stage(StageAbove(object)) {
    stage.things.push_back(this);
}
