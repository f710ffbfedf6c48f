#include "game/battle/fighters/BaseNetwork.h"

#include "engine/core/Easing.h"
#include "engine/core/Rounding.h"
#include "engine/net/NetSession.h"

// Distance in units from its published position at which a fighter jumps there.
static constexpr float jump = 6;
// Seconds by which a fighter lags behind its published position.
static constexpr float smoothing = 0.1f;

static float Turn(float degrees) { return degrees - 360 * std::floor(degrees / 360); }

BaseNetwork::BaseNetwork(Object& object)
    : NetComponent(object), transform(*object.Find<Transform>()) {}

TransformNetworkData BaseNetwork::ToNetworkTransform() const {
    const glm::vec3 place = transform.WorldPosition();
    return {Rounded(place.x * 10), Rounded(place.z * 10),
            static_cast<std::int16_t>(Turn(transform.Yaw()))};
}

void BaseNetwork::SetServerTransform() {
    const TransformNetworkData now = ToNetworkTransform();
    if (now == published) return;
    published = now;
    if (session.IsServer())
        transformState.Set(now);
    else
        TransmitStateServerRpc(now);
}

void BaseNetwork::DownloadTransform() {
    if (transformState.Get().x == TransformNetworkData::nowhere) return;
    if (willDownPositionCount == 0) PositionDamp();
    HeadingDamp();
}

glm::vec3 BaseNetwork::GetNetworkPosition() const {
    const TransformNetworkData& state = transformState.Get();
    if (state.x == TransformNetworkData::nowhere) return transform.WorldPosition();
    return {state.x * 0.1f, transform.WorldPosition().y, state.z * 0.1f};
}

void BaseNetwork::PositionDamp() {
    const glm::vec3 place = transform.WorldPosition(), goal = GetNetworkPosition();
    const bool isFar = std::abs(goal.x - place.x) > jump || std::abs(goal.z - place.z) > jump;
    const auto passed = static_cast<float>(app.loop.clock.Delta());
    transform.SetWorld(isFar ? goal : SmoothDamp(place, goal, positionVelocity, smoothing, passed),
                       transform.WorldRotation());
}

void BaseNetwork::HeadingDamp() {
    const float heading = Turn(transform.Yaw());
    float way = Turn(transformState.Get().yRot - heading);
    if (way > 180) way -= 360;
    const auto passed = static_cast<float>(app.loop.clock.Delta());
    transform.SetYaw(SmoothDamp(heading, heading + way, headingVelocity, smoothing, passed));
}

bool BaseNetwork::JumpToTransform() {
    const TransformNetworkData& state = transformState.Get();
    if (state.x == TransformNetworkData::nowhere) return false;
    transform.SetWorld(GetNetworkPosition(), transform.WorldRotation());
    transform.SetYaw(state.yRot);
    ResetSmoothing();
    return true;
}

void BaseNetwork::ResetSmoothing() {
    published = {};
    positionVelocity = {};
    headingVelocity = 0;
}
