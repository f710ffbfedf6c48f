#include "engine/anim/Animator.h"

#include <algorithm>
#include <cmath>

#include "engine/anim/StateMachine.h"
#include "engine/core/App.h"

Animator::Animator(Object& object, const StateMachine& stateMachine)
    : Component(object), stateMachine(stateMachine) {
    for (const StateMachine::AnimationParameter& parameter : stateMachine.parameters)
        parameterValues.push_back(parameter.initialValue);
}

void Animator::Set(std::string_view parameter, float value) {
    const int index = stateMachine.FindParameterIndex(parameter);
    if (index < 0 || parameterValues[index] == value) return;
    parameterValues[index] = value;
    needsTransitionCheck = true;
}

float Animator::Get(std::string_view parameter) const {
    const int index = stateMachine.FindParameterIndex(parameter);
    return index >= 0 ? parameterValues[index] : 0;
}

float Animator::GetPreviousTrackWeight() const {
    return remainingFadeSeconds > 0 ? remainingFadeSeconds / fadeDuration : 0;
}

const State& Animator::GetState(const AnimationTrack& track) const {
    return stateMachine.states[track.stateIndex];
}

float Animator::Progress(const AnimationTrack& track) const {
    return track.secondsIntoClip / GetState(track).duration;
}

bool Animator::IsFadingIntoState(std::string_view state) const {
    return remainingFadeSeconds > 0 && GetState(currentTrack).name == state;
}

void Animator::Update() {
    if (std::exchange(needsTransitionCheck, false) || Progress(currentTrack) >= 1) {
        const auto transition = std::ranges::find_if(
            stateMachine.transitions,
            [this](const StateTransition& transition) { return AreConditionsMet(transition); });
        if (transition != stateMachine.transitions.end() &&
            (transition->toStateIndex != currentTrack.stateIndex || UsesTrigger(*transition)))
            StartTransition(*transition);
        // Reset the triggers that no transition has used. Otherwise an actor could still flinch
        // long after the hit.
        for (std::size_t i = 0; i < parameterValues.size(); ++i)
            if (stateMachine.parameters[i].isTrigger && std::exchange(parameterValues[i], 0) != 0)
                needsTransitionCheck = true;
    }

    const float seconds = float(app.loop.clock.DeltaTime()) * speed;
    if (seconds <= 0) return;
    std::vector<const ClipEvent*> reachedEvents;
    if (remainingFadeSeconds > 0) AdvanceTrack(previousTrack, seconds, reachedEvents);
    AdvanceTrack(currentTrack, seconds, reachedEvents);
    remainingFadeSeconds = std::max(0.0f, remainingFadeSeconds - seconds);
    for (const ClipEvent* event : reachedEvents) clipEventFired.Emit(*event);
}

void Animator::RestartState() {
    for (const StateTransition& transition : stateMachine.transitions)
        if (transition.fromStateIndex < 0 && !transition.conditions.empty() &&
            AreConditionsMet(transition))
            return StartTransition(transition);
    currentTrack.secondsIntoClip = 0;
}

void Animator::JumpToState(std::string_view state, float progress) {
    currentTrack.stateIndex = stateMachine.FindStateIndex(state);
    currentTrack.secondsIntoClip = progress * GetState(currentTrack).duration;
    remainingFadeSeconds = 0;
    needsTransitionCheck = true;
}

bool Animator::AreConditionsMet(const StateTransition& transition) const {
    if (transition.fromStateIndex >= 0 && transition.fromStateIndex != currentTrack.stateIndex)
        return false;
    if (transition.waitsForClipEnd && Progress(currentTrack) < 1) return false;
    return std::ranges::all_of(transition.conditions, [this](const TransitionCondition& condition) {
        return condition.IsConditionMet(parameterValues[condition.parameterIndex]);
    });
}

bool Animator::UsesTrigger(const StateTransition& transition) const {
    return std::ranges::any_of(transition.conditions, [this](const TransitionCondition& condition) {
        return stateMachine.parameters[condition.parameterIndex].isTrigger;
    });
}

void Animator::StartTransition(const StateTransition& transition) {
    for (const TransitionCondition& condition : transition.conditions)
        if (stateMachine.parameters[condition.parameterIndex].isTrigger)
            parameterValues[condition.parameterIndex] = 0;
    // The new fade starts from the current state if that is at least half faded in. Otherwise the
    // current state is skipped, and the fade starts from the state before it.
    if (remainingFadeSeconds <= fadeDuration / 2) previousTrack = currentTrack;
    currentTrack = {transition.toStateIndex, 0};
    needsTransitionCheck = true;
    fadeDuration = remainingFadeSeconds = transition.fadeDuration;
}

void Animator::AdvanceTrack(AnimationTrack& track, float seconds,
                            std::vector<const ClipEvent*>& reachedEvents) const {
    const State& state = GetState(track);
    const float speedFactor = state.speedParameterIndex < 0
                                  ? 1
                                  : std::max(parameterValues[state.speedParameterIndex], 0.0f);
    const float startProgress = Progress(track);
    if (!state.loops && startProgress >= 1) return;
    track.secondsIntoClip += seconds * speedFactor;
    const float endProgress = Progress(track);
    for (float lap = 0; lap < endProgress; ++lap) {
        for (const ClipEvent& event : state.clipEvents)
            if (event.progress + lap >= startProgress && event.progress + lap < endProgress)
                reachedEvents.push_back(&event);
        if (!state.loops) break;
    }
    track.secondsIntoClip = state.loops ? std::fmod(track.secondsIntoClip, state.duration)
                                        : std::min(track.secondsIntoClip, state.duration);
}
