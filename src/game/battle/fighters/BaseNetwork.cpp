#include "game/battle/fighters/BaseNetwork.h"

#include "engine/core/Easing.h"
#include "engine/core/Rounding.h"
#include "engine/net/NetSession.h"

// Distance in units. A fighter that is farther than this from its published position jumps there.
static constexpr float snapDistance = 6;
// Seconds by which a fighter lags behind its published position.
static constexpr float smoothTime = 0.1f;

static float WrapDegrees(float degrees) { return degrees - 360 * std::floor(degrees / 360); }

BaseNetwork::BaseNetwork(Object& object)
    : NetComponent(object), transform(*object.Find<Transform>()) {}

TransformNetworkData BaseNetwork::ToNetworkTransform() const {
    const glm::vec3 position = transform.WorldPosition();
    return {RoundToDecimals(position.x * 10), RoundToDecimals(position.z * 10),
            static_cast<std::int16_t>(WrapDegrees(transform.Yaw()))};
}

void BaseNetwork::SetServerTransform() {
    const TransformNetworkData current = ToNetworkTransform();
    if (current == lastPublishedTransform) return;
    lastPublishedTransform = current;
    if (session.IsServer())
        transformState.Set(current);
    else
        TransmitStateServerRpc(current);
}

void BaseNetwork::DownloadTransform() {
    if (transformState.Get().x == TransformNetworkData::unsetCoordinate) return;
    if (willDownPositionCount == 0) PositionDamp();
    SmoothHeading();
}

glm::vec3 BaseNetwork::GetNetworkPosition() const {
    const TransformNetworkData& state = transformState.Get();
    if (state.x == TransformNetworkData::unsetCoordinate) return transform.WorldPosition();
    return {state.x * 0.1f, transform.WorldPosition().y, state.z * 0.1f};
}

void BaseNetwork::PositionDamp() {
    const glm::vec3 position = transform.WorldPosition(), goal = GetNetworkPosition();
    const bool isFar = std::abs(goal.x - position.x) > snapDistance ||
                       std::abs(goal.z - position.z) > snapDistance;
    const auto elapsed = static_cast<float>(app.loop.clock.DeltaTime());
    transform.SetWorldPose(
        isFar ? goal : MoveSmoothlyToward(position, goal, positionVelocity, smoothTime, elapsed),
        transform.WorldRotation());
}

void BaseNetwork::SmoothHeading() {
    const float heading = WrapDegrees(transform.Yaw());
    float yawDifference = WrapDegrees(transformState.Get().yRot - heading);
    if (yawDifference > 180) yawDifference -= 360;
    const auto elapsed = static_cast<float>(app.loop.clock.DeltaTime());
    transform.SetYaw(
        MoveSmoothlyToward(heading, heading + yawDifference, headingVelocity, smoothTime, elapsed));
}

bool BaseNetwork::JumpToNetworkTransform() {
    const TransformNetworkData& state = transformState.Get();
    if (state.x == TransformNetworkData::unsetCoordinate) return false;
    transform.SetWorldPose(GetNetworkPosition(), transform.WorldRotation());
    transform.SetYaw(state.yRot);
    ResetMovementSmoothing();
    return true;
}

void BaseNetwork::ResetMovementSmoothing() {
    lastPublishedTransform = {};
    positionVelocity = {};
    headingVelocity = 0;
}
