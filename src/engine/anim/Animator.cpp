#include "engine/anim/Animator.h"

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"

Animator::Animator(Object& object, const StateMachine& machine)
    : Component(object), machine(machine) {
    for (const StateMachine::AnimationParameter& parameter : machine.parameters)
        parameterValues.push_back(parameter.initialValue);
}

void Animator::Set(std::string_view parameter, float value) {
    const int index = machine.FindParameter(parameter);
    if (index < 0 || parameterValues[index] == value) return;
    parameterValues[index] = value;
    needsTransitionCheck = true;
}

float Animator::Get(std::string_view parameter) const {
    const int index = machine.FindParameter(parameter);
    return index >= 0 ? parameterValues[index] : 0;
}

float Animator::GetPreviousTrackWeight() const {
    return remainingFade > 0 ? remainingFade / fadeDuration : 0;
}

bool Animator::IsFadingInto(std::string_view state) const {
    return remainingFade > 0 && GetState(current).name == state;
}

void Animator::Update() {
    if (std::exchange(needsTransitionCheck, false) || Progress(current) >= 1) {
        const auto transition = std::ranges::find_if(
            machine.transitions,
            [this](const StateTransition& transition) { return AreConditionsMet(transition); });
        if (transition != machine.transitions.end() &&
            (transition->toState != current.stateIndex || UsesTrigger(*transition)))
            StartTransition(*transition);
        // Reset the triggers that no transition has used. Otherwise an actor could still flinch
        // long after the hit.
        for (std::size_t i = 0; i < parameterValues.size(); ++i)
            if (machine.parameters[i].isTrigger && std::exchange(parameterValues[i], 0) != 0)
                needsTransitionCheck = true;
    }

    const float seconds = float(app.loop.clock.DeltaTime()) * speed;
    if (seconds <= 0) return;
    std::vector<const ClipEvent*> reachedEvents;
    if (remainingFade > 0) AdvanceTrack(previous, seconds, reachedEvents);
    AdvanceTrack(current, seconds, reachedEvents);
    remainingFade = std::max(0.0f, remainingFade - seconds);
    for (const ClipEvent* event : reachedEvents) clipEventFired.Emit(*event);
}

void Animator::Restart() {
    for (const StateTransition& transition : machine.transitions)
        if (transition.fromState < 0 && !transition.conditions.empty() &&
            AreConditionsMet(transition))
            return StartTransition(transition);
    current.clipTime = 0;
}

void Animator::JumpToState(std::string_view state, float progress) {
    current.stateIndex = machine.FindState(state);
    current.clipTime = progress * GetState(current).duration;
    remainingFade = 0;
    needsTransitionCheck = true;
}

bool Animator::AreConditionsMet(const StateTransition& transition) const {
    if (transition.fromState >= 0 && transition.fromState != current.stateIndex) return false;
    if (transition.waitsForClipEnd && Progress(current) < 1) return false;
    return std::ranges::all_of(transition.conditions, [this](const TransitionCondition& condition) {
        return condition.IsMet(parameterValues[condition.parameterIndex]);
    });
}

bool Animator::UsesTrigger(const StateTransition& transition) const {
    return std::ranges::any_of(transition.conditions, [this](const TransitionCondition& condition) {
        return machine.parameters[condition.parameterIndex].isTrigger;
    });
}

void Animator::StartTransition(const StateTransition& transition) {
    for (const TransitionCondition& condition : transition.conditions)
        if (machine.parameters[condition.parameterIndex].isTrigger)
            parameterValues[condition.parameterIndex] = 0;
    // A state that was less than half faded in is skipped: the fade goes on from the state before
    // it.
    if (remainingFade <= fadeDuration / 2) previous = current;
    current = {transition.toState, 0};
    needsTransitionCheck = true;
    fadeDuration = remainingFade = transition.fadeDuration;
}

void Animator::AdvanceTrack(Track& track, float seconds,
                            std::vector<const ClipEvent*>& reachedEvents) const {
    const State& state = GetState(track);
    const float speedFactor =
        state.speedParameter < 0 ? 1 : std::max(parameterValues[state.speedParameter], 0.0f);
    const float startProgress = Progress(track);
    if (!state.loops && startProgress >= 1) return;
    track.clipTime += seconds * speedFactor;
    const float endProgress = Progress(track);
    for (float lap = 0; lap < endProgress; ++lap) {
        for (const ClipEvent& event : state.events)
            if (event.progress + lap >= startProgress && event.progress + lap < endProgress)
                reachedEvents.push_back(&event);
        if (!state.loops) break;
    }
    track.clipTime = state.loops ? std::fmod(track.clipTime, state.duration)
                                 : std::min(track.clipTime, state.duration);
}
