#pragma once
#include <algorithm>
#include <cmath>
#include <glm/glm.hpp>
#include <numbers>

#include "engine/core/Loop.h"

// Easing functions convert the elapsed fraction of a duration (0 to 1) into the progress of the
// animation (0 at the start, 1 at the end). EaseOut, the default, starts fast and slows down.
inline double EaseOut(double progress) { return 1 - (1 - progress) * (1 - progress); }
inline double EaseInOut(double progress) { return 0.5 - std::cos(progress * std::numbers::pi) / 2; }
inline double EaseBack(double progress) {  // overshoots the end value a little, then returns
    const double remaining = progress - 1;
    return 1 + 2.7 * remaining * remaining * remaining + 1.7 * remaining * remaining;
}

// Animates a float or a vector: calls `update` each frame with the current value, which changes
// from `from` to `to`, and `onFinished` once at the end.
template <class Value>
Loop::TweenId AnimateValue(Loop& loop, const WeakRefTarget& owner, Value from, Value to,
                           double seconds, std::function<void(Value)> update,
                           std::function<void()> onFinished = {},
                           double (*ease)(double) = EaseOut) {
    return loop.StartTween(owner, seconds, [=](double progress) {
        update(progress == 1 ? to : from + (to - from) * static_cast<float>(ease(progress)));
        if (progress == 1 && onFinished) onFinished();
    });
}

// Moves a value towards `goal` like a critically damped spring, and returns the new value. The
// caller must store `velocity` between frames. `smoothingSeconds` is about the time by which the
// value lags behind a moving goal.
template <class Value>
Value MoveSmoothlyToward(Value value, Value goal, Value& velocity, float smoothingSeconds,
                         float secondsSinceLastCall) {
    const float stiffness = 2 / smoothingSeconds,
                decay = std::exp(-stiffness * secondsSinceLastCall);
    const Value offset = value - goal,
                correction = (velocity + offset * stiffness) * secondsSinceLastCall;
    velocity = (velocity - correction * stiffness) * decay;
    return goal + (offset + correction) * decay;
}

// Interpolates from point `a` to point `b` along an arc around the origin. `fraction` is clamped to
// the range 0 to 1.
inline glm::vec3 Slerp(glm::vec3 a, glm::vec3 b, float fraction) {
    fraction = std::clamp(fraction, 0.f, 1.f);
    const float lengthA = glm::length(a), lengthB = glm::length(b);
    const float cosine = lengthA * lengthB > 0 ? glm::dot(a, b) / (lengthA * lengthB) : 1;
    if (cosine > 0.99999f) return glm::mix(a, b, fraction);
    const glm::vec3 startDirection = a / lengthA;
    const glm::vec3 endDirection =
        cosine > -0.99999f
            ? b / lengthB
            : (std::abs(startDirection.y) < 0.9f ? glm::vec3(0, 1, 0) : glm::vec3(1, 0, 0));
    const glm::vec3 perpendicular =
        glm::normalize(endDirection - startDirection * glm::dot(startDirection, endDirection));
    const float angle = std::acos(std::max(cosine, -1.f)) * fraction;
    return (startDirection * std::cos(angle) + perpendicular * std::sin(angle)) *
           glm::mix(lengthA, lengthB, fraction);
}
