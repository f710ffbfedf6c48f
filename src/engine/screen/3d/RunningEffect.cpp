#include "engine/screen/3d/RunningEffect.h"

#include "engine/screen/3d/Pose.h"

RunningEffect::RunningEffect(Object& object, const Effect& effect)
    : Renderable(object),
      effect(effect),
      transform(object.Find<Transform>() ? *object.Find<Transform>() : object.Add<Transform>()) {
    // Two effects of the same kind that start in the same frame must not look the same.
    const glm::vec3 place = transform.WorldPosition();
    moment.seed = std::uint32_t(app.loop.clock.frame) * 2654435761u +
                  std::uint32_t(std::int32_t(place.x * 100) * 31 + std::int32_t(place.z * 100));
}

void RunningEffect::Update() {
    moment.age += speed * float(app.loop.clock.Delta());
    if (endsObject && IsOver()) object.Destroy();
}

void RunningEffect::Stop() { moment.stopTime = std::max(moment.age, 0.001f); }

void RunningEffect::PauseFor(double seconds) {
    if (speed == 0) return;
    app.loop.Delay(*this, seconds, [this, before = std::exchange(speed, 0.0f)] { speed = before; });
}

bool RunningEffect::IsOver() const { return ::IsOver(effect, moment); }

void RunningEffect::Show(StageFrame& frame) {
    const glm::vec3 ahead = transform.Forward();
    moment.place = transform.WorldPosition();
    moment.yaw = std::atan2(ahead.x, ahead.z);
    solids.clear();
    EmitParticles(effect, moment, frame.particles, frame.zones, solids);
    for (const EffectModel& solid : solids) {
        auto known = shapes.find(*solid.model);
        if (known == shapes.end())
            known =
                shapes.emplace(*solid.model, app.Get<Models>().Get(Models::Effect, *solid.model))
                    .first;
        const GpuModel* shape = known->second.get();
        if (!shape) continue;
        ModelInstance& body = frame.models.emplace_back(ModelInstance{shape, solid.worldMatrix});
        body.dissolveHeight = solid.dissolveHeight;
        const Skeleton& skeleton = shape->skeleton;
        if (skeleton.clips.empty()) continue;
        const auto poses = SampleClip(skeleton, &skeleton.clips[0], solid.progress);
        body.bones = SkinMatrices(skeleton, PlaceBones(skeleton, poses));
    }
}

RunningEffect* PlayEffect(Object& parent, const std::string& name, glm::vec3 place, float yaw,
                          float scale) {
    const Effect* effect = parent.app.Get<Effects>().Find(name);
    if (!effect) {
        parent.app.log.LogError("There is no effect " + name);
        return nullptr;
    }
    Object& object = parent.AddChild(name);
    object.Add<Transform>(place).SetYaw(yaw);
    auto& running = object.Add<RunningEffect>(*effect);
    running.moment.scale = scale;
    return &running;
}

void ReadEffectModels(App& app) {
    for (const auto& [name, effect] : app.Get<Effects>().All())
        for (const Emitter& emitter : effect.emitters)
            if (!emitter.model.empty()) app.Get<Models>().Get(Models::Effect, emitter.model);
}
