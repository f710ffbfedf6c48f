#pragma once
#include "engine/screen/3d/Effect.h"
#include "engine/screen/3d/Stage.h"

// Plays an effect at the position of its object's Transform, and moves with it. The settings in
// `effectState` can be changed at any time, except `position` and `yaw`, which this class computes.
class RunningEffect final : public Renderable {
public:
    RunningEffect(Object& object, const Effect& effect);

    void Update() override;
    void AddToFrame(VisibleObjects& frame) override;

    void Stop();                    // ends endless emitters; their existing particles end normally
    void PauseFor(double seconds);  // does nothing if the effect is already paused
    bool HasEffectEnded() const;

    EffectState effectState;
    float speed = 1;
    bool destroysObjectAtEnd = true;

private:
    const Effect& effect;
    const Transform& transform;
    std::map<std::string, std::shared_ptr<const GpuModel>> gpuModels;
    std::vector<EffectModel> effectModels;
};

// Plays an effect on a new object below `parent`. The object is destroyed when the effect has
// ended. If there is no effect with this name, logs an error and returns null. `yaw` is in degrees.
RunningEffect* PlayEffect(Object& parent, const std::string& name, glm::vec3 position,
                          float yaw = 0, float scale = 1);

// Loads the models of all effects in advance. Otherwise the game would stall when an attack shows
// an effect for the first time.
void PreloadEffectModels(App& app);
