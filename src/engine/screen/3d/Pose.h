#pragma once
#include "engine/screen/3d/Model.h"

class Animator;

// The pose of each bone of a model, in the order of Skeleton::bones.
using BonePoses = std::vector<BonePose>;

// `progress`: point in the clip, from 0 to 1. If `clip` is null, returns the rest pose.
BonePoses GetClipPoses(const Skeleton& skeleton, const AnimationClip* clip, float progress);
// Returns the current pose of an animated model, including the fade between two states.
BonePoses ComputeCurrentPose(const Skeleton& skeleton, const Animator& animator);

std::vector<glm::mat4> ComputeBoneMatrices(const Skeleton& skeleton, const BonePoses& poses);
// Returns the matrices that move the vertices of a model from its rest pose to the current pose.
std::vector<glm::mat4> ComputeSkinMatrices(const Skeleton& skeleton,
                                           const std::vector<glm::mat4>& bones);
