#pragma once
#include "engine/anim/Animator.h"
#include "engine/screen/stage/Model.h"

// From clips to the places of bones.
using BonePoses = std::vector<BonePose>;

BonePoses SampleClip(const Skeleton& skeleton, const Clip* clip, float share);  // 0 to 1 of it
BonePoses CurrentPose(const Skeleton& skeleton, const Animator& animator);      // fades included

std::vector<glm::mat4> PlaceBones(const Skeleton& skeleton, const BonePoses& poses);
// What moves the skin from its rest pose to where the bones are now.
std::vector<glm::mat4> SkinMatrices(const Skeleton& skeleton, const std::vector<glm::mat4>& bones);
