#include "engine/screen/3d/RunningEffect.h"

#include "engine/screen/3d/GpuModel.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/Pose.h"

RunningEffect::RunningEffect(Object& object, const Effect& effect)
    : Renderable(object),
      effect(effect),
      transform(object.Find<Transform>() ? *object.Find<Transform>() : object.Add<Transform>()) {
    // The seed depends on the frame and the position, so that effects of the same kind do not all
    // look the same.
    const glm::vec3 position = transform.WorldPosition();
    effectState.seed =
        std::uint32_t(app.loop.clock.frame) * 2654435761u +
        std::uint32_t(std::int32_t(position.x * 100) * 31 + std::int32_t(position.z * 100));
}

void RunningEffect::Update() {
    effectState.age += speed * float(app.loop.clock.DeltaTime());
    if (destroysObjectAtEnd && HasEffectEnded()) object.Destroy();
}

void RunningEffect::Stop() {
    if (effectState.stopTime == 0) effectState.stopTime = std::max(effectState.age, 0.001f);
}

void RunningEffect::PauseFor(double seconds) {
    if (speed == 0) return;
    app.loop.Delay(*this, seconds,
                   [this, previousSpeed = std::exchange(speed, 0.0f)] { speed = previousSpeed; });
}

bool RunningEffect::HasEffectEnded() const { return ::HasEffectEnded(effect, effectState); }

void RunningEffect::AddToFrame(VisibleObjects& frame) {
    const glm::vec3 forward = transform.Forward();
    effectState.position = transform.WorldPosition();
    effectState.yaw = std::atan2(forward.x, forward.z);
    effectModels.clear();
    EmitParticles(effect, effectState, frame.particles, frame.zones, effectModels);
    for (const EffectModel& effectModel : effectModels) {
        auto entry = gpuModels.find(*effectModel.modelName);
        if (entry == gpuModels.end())
            entry = gpuModels
                        .emplace(*effectModel.modelName,
                                 app.Get<Models>().Get(Models::Effect, *effectModel.modelName))
                        .first;
        const GpuModel* gpuModel = entry->second.get();
        if (!gpuModel) continue;
        ModelInstance& model =
            frame.models.emplace_back(ModelInstance{gpuModel, effectModel.worldMatrix});
        model.dissolveHeight = effectModel.dissolveHeight;
        const Skeleton& skeleton = gpuModel->skeleton;
        if (skeleton.clips.empty()) continue;
        const auto poses = GetClipPoses(skeleton, &skeleton.clips[0], effectModel.progress);
        model.boneMatrices = ComputeSkinMatrices(skeleton, ComputeBoneMatrices(skeleton, poses));
    }
}

RunningEffect* PlayEffect(Object& parent, const std::string& name, glm::vec3 position, float yaw,
                          float scale) {
    const Effect* effect = parent.app.Get<Effects>().Find(name);
    if (!effect) {
        parent.app.log.LogError("There is no effect " + name);
        return nullptr;
    }
    Object& object = parent.AddChild(name);
    object.Add<Transform>(position).SetYaw(yaw);
    auto& running = object.Add<RunningEffect>(*effect);
    running.effectState.scale = scale;
    return &running;
}

void PreloadEffectModels(App& app) {
    for (const auto& [name, effect] : app.Get<Effects>().All())
        for (const ParticleEmitter& emitter : effect.particleEmitters)
            if (!emitter.model.empty()) app.Get<Models>().Get(Models::Effect, emitter.model);
}
