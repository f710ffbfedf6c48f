#include "engine/screen/stage/Stage.h"

#include <epoxy/gl.h>

static Renderer& RendererOf(App& app) {
    Renderer* known = app.Find<Renderer>();
    return known ? *known : app.Provide<Renderer>();
}

Stage::Stage(Object& object)
    : Component(object), renderer(RendererOf(app)), samples(renderer.isSoftware ? 1 : 4) {}

void Stage::Draw(glm::ivec2 window) {
    if (samples == 1) {
        smooth.reset();
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        return DrawFrame(window);
    }
    if (!smooth || smooth->size != window) smooth.emplace(window, samples);
    Draw(*smooth);
    smooth->CopyToWindow();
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
