#pragma once
#include "engine/screen/stage/Effect.h"
#include "engine/screen/stage/Models.h"
#include "engine/screen/stage/Stage.h"

// Plays an effect where the Transform of its object stands, and goes along with it. What it may set
// at any time stands in `moment`; place, yaw and age are its own.
class RunningEffect final : public Renderable {
public:
    RunningEffect(Object& object, const Effect& effect);

    void Update() override;
    void Show(StageFrame& frame) override;

    void Stop();                    // endless bursts run out
    void PauseFor(double seconds);  // the first of several decides for how long
    bool IsOver() const;

    EffectMoment moment;
    float speed = 1;
    bool endsObject = true;  // once its last particle is gone

private:
    const Effect& effect;
    const Transform& transform;
    std::map<std::string, std::shared_ptr<const GpuModel>> shapes;
    std::vector<EffectModel> solids;
};

// Plays an effect on an object of its own below the parent, which ends with it. Without an effect
// of this name nothing is seen, and the log says so.
RunningEffect* PlayEffect(Object& parent, const std::string& name, glm::vec3 place, float yaw = 0,
                          float scale = 1);

// Reads the models of all effects, so that none is read in the frame of somebody's first blow.
void ReadEffectModels(App& app);
