#include "engine/screen/3d/Stage.h"

#include "engine/screen/3d/Renderer.h"

static Renderer& GetOrAddRenderer(App& app) {
    Renderer* existing = app.Find<Renderer>();
    return existing ? *existing : app.Provide<Renderer>();
}

Stage::Stage(Object& object)
    : Component(object), renderer(GetOrAddRenderer(app)), antiAliasing(AntiAliasing::Multisample) {}

void Stage::Draw(glm::ivec2 windowSize) {
    const auto size =
        glm::ivec2(glm::round(glm::vec2(windowSize) * renderer.renderResolutionFactor));
    if (antiAliasing == AntiAliasing::Off && size == windowSize) {
        renderTarget.reset();
        return DrawFrame(windowSize);
    }
    if (!renderTarget || renderTarget->size != size || renderTargetAntiAliasing != antiAliasing)
        renderTarget.emplace(size, antiAliasing == AntiAliasing::Multisample ? 4 : 1);
    renderTargetAntiAliasing = antiAliasing;
    Draw(*renderTarget);
    if (antiAliasing == AntiAliasing::PostProcess && size == windowSize)
        renderer.DrawAntiAliased(*renderTarget);
    else
        renderTarget->CopyToCurrentTarget({0, 0}, windowSize);
}

void Stage::Draw(RenderTarget& target) {
    target.BeginDrawing();
    DrawFrame(target.size);
    target.FinishDrawing();
}

void Stage::DrawFrame(glm::ivec2 size) {
    beforeDrawing.Emit(size);
    std::erase_if(renderables, [](const WeakRef<Renderable>& renderable) { return !renderable; });
    frame.models.clear();
    frame.particles.clear();
    frame.zones.clear();
    for (const WeakRef<Renderable>& renderable : renderables)
        if (showsModels && renderable->object.IsActive()) renderable->AddToFrame(frame);
    renderer.Draw(camera, atmosphere, frame, size);
}

static Stage& FindParentStage(const Object& object) {
    for (const Object* ancestor = &object; ancestor; ancestor = ancestor->parent)
        if (auto* stage = ancestor->Find<Stage>()) return *stage;
    throw std::logic_error(object.GetHierarchyPath() + " must be below an object with a Stage");
}

Renderable::Renderable(Object& object) : Component(object), stage(FindParentStage(object)) {
    stage.renderables.push_back(this);
}
