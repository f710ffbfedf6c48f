#include <algorithm>

#include "engine/anim/HazardParser.h"
#include "engine/anim/StateMachines.h"
#include "engine/core/Archive.h"
#include "engine/core/Numbers.h"
#include "engine/core/Tokenizer.h"

// Reads the file in which designers define the state machines. The comments in
// content/looks/machines.txt explain its commands.

namespace {

class StateMachineParser {
public:
    void ReadLine(Tokenizer& line) {
        ReadCommand(line.Next(), line);
        if (!line.IsAtEnd())
            throw ContentError("unexpected word at the end of the line: " + line.Next());
    }

    std::map<std::string, StateMachine> machines;
    std::map<std::string, Hazard> hazards;

private:
    void ReadCommand(const std::string& command, Tokenizer& line) {
        if (command == "machine") return BeginStateMachine(line);
        if (command == "hazard") return AddHazard(line);
        if (hazard) return ReadHazardProperty(*hazard, command, line);
        if (!stateMachine)
            throw ContentError("this line must be below a \"machine\" or \"hazard\" line");
        if (command == "bool" || command == "int" || command == "float" || command == "trigger")
            AddParameters(line, command == "trigger");
        else if (command == "state")
            AddState(line);
        else if (command == "go")
            AddTransition(line);
        else if (command == "skill")
            AddSkill(line);
        else if (command == "or")
            AddAlternativeAttackAnimation(line);
        else if (command == "at" || command == "pre")
            AddClipEvent(line, command == "pre");
        else if (command == "muzzle")
            AddMuzzle(line);
        else if (command == "body")
            ReadBodySize(line);
        else if (command == "takes")
            AddSkillVariant(line);
        else if (command == "rests")
            stateMachine->restTime = line.ReadNextFloat();
        else if (command == "flinches")
            stateMachine->isInterruptedByHits = true;
        else if (command == "keepsHeading")
            stateMachine->keepsHeading = true;
        else if (command == "guards")
            stateMachine->hasShield = true;
        else
            throw ContentError("unknown command " + command);
    }

    void AddHazard(Tokenizer& line) {
        const Hazard newHazard = ReadHazard(line);
        if (hazards.contains(newHazard.name))
            throw ContentError("there is already a hazard " + newHazard.name);
        hazard = &(hazards[newHazard.name] = newHazard);
    }

    void BeginStateMachine(Tokenizer& line) {
        hazard = nullptr;
        const std::string name = line.Next();
        if (machines.contains(name)) throw ContentError("there is already a state machine " + name);
        StateMachine newMachine;
        if (line.SkipIfNext("like")) {
            auto baseMachine = machines.find(line.Next());
            if (baseMachine == machines.end())
                throw ContentError("no state machine with this name is defined above this line");
            newMachine = baseMachine->second;
        }
        stateMachine = &(machines[name] = newMachine);
        isAfterSkillLine = false;
    }

    // Adds parameters to the state machine. Each word of the line is NAME or NAME=INITIAL_VALUE.
    void AddParameters(Tokenizer& line, bool isTrigger) {
        while (!line.IsAtEnd()) {
            const std::string definition = line.Next();
            const std::size_t equalsPosition = definition.find('=');
            const float initialValue =
                equalsPosition == definition.npos
                    ? 0
                    : ParseNumberOrThrow(definition.substr(equalsPosition + 1));
            AddParameter(definition.substr(0, equalsPosition), initialValue, isTrigger);
        }
    }

    int AddParameter(const std::string& name, float initialValue = 0, bool isTrigger = false) {
        const int existing = stateMachine->FindParameterIndex(name);
        if (existing >= 0) return existing;
        stateMachine->parameters.push_back({name, initialValue, isTrigger});
        return int(stateMachine->parameters.size()) - 1;
    }

    State& AddState(const State& state) {
        if (stateMachine->FindStateIndex(state.name) >= 0)
            throw ContentError("the state machine already has a state " + state.name);
        return stateMachine->states.emplace_back(state);
    }

    void AddState(Tokenizer& line) {
        State& state = AddState({line.Next()});
        state.clip = line.Next();
        state.duration = ReadStateDuration(line);
        state.loops = line.SkipIfNext("loop");
        if (!line.IsAtEnd()) state.speedParameterIndex = AddParameter(line.Next(), 1);
        isAfterSkillLine = false;
    }

    static float ReadStateDuration(Tokenizer& line) {
        const float duration = line.ReadNextFloat();
        if (duration <= 0) throw ContentError("a duration must be above 0");
        return duration;
    }

    void AddTransition(Tokenizer& line) {
        StateTransition transition;
        const std::string fromName = line.Next();
        if (fromName != "any") transition.fromStateIndex = FindStateIndexOrThrow(fromName);
        transition.toStateIndex = FindStateIndexOrThrow(line.Next());
        while (!line.IsAtEnd()) {
            if (line.SkipIfNext("fade"))
                transition.fadeDuration = line.ReadNextFloat();
            else if (line.SkipIfNext("end"))
                transition.waitsForClipEnd = true;
            else
                transition.conditions.push_back(ParseTransitionCondition(line.Next()));
        }
        stateMachine->transitions.push_back(transition);
    }

    int FindStateIndexOrThrow(const std::string& name) const {
        const int index = stateMachine->FindStateIndex(name);
        if (index < 0) throw ContentError("the state machine has no state " + name);
        return index;
    }

    // Reads a condition of a transition. Formats: PARAMETER, !PARAMETER, PARAMETER=1, PARAMETER>1,
    // PARAMETER<1.
    TransitionCondition ParseTransitionCondition(std::string text) const {
        TransitionCondition condition;
        if (text[0] == '!') {
            condition.comparisonOperator = '!';
            text.erase(0, 1);
        }
        const std::size_t operatorPosition = text.find_first_of("=<>");
        if (operatorPosition != text.npos) {
            condition.comparisonOperator = text[operatorPosition];
            condition.value = ParseNumberOrThrow(text.substr(operatorPosition + 1));
            text.erase(operatorPosition);
        }
        condition.parameterIndex = stateMachine->FindParameterIndex(text);
        if (condition.parameterIndex < 0)
            throw ContentError("the state machine has no parameter " + text);
        return condition;
    }

    // Adds a state for the wind-up and one for the strike. Each lasts one second; the speed
    // parameters stretch them to the times of the skill.
    void AddSkill(Tokenizer& line) {
        const std::string name = line.Next();
        const std::string windUpState = "preAttack" + name, strikeState = "attacking" + name;
        const std::string windUpClip = line.IsAtEnd() ? "windup" : line.Next();
        const std::string strikeClip = line.IsAtEnd() ? "attack" : line.Next();
        if (stateMachine->states.empty())
            throw ContentError(
                "the idle state must be defined with a \"state\" line above the first \"skill\" "
                "line");
        AddParameter(windUpState);
        AddParameter(strikeState);
        AddState({windUpState, windUpClip, 1, false, AddParameter("multiPre", 1), {}});
        AddState({strikeState, strikeClip, 1, false, AddParameter("multiAttacking", 1), {}});
        const std::string idleState = stateMachine->states[0].name;
        for (const std::string& transition : {idleState + " " + windUpState + " " + windUpState,
                                              windUpState + " " + strikeState + " " + strikeState,
                                              windUpState + " " + idleState + " !" + windUpState,
                                              strikeState + " " + idleState + " !" + strikeState}) {
            Tokenizer transitionTokens(transition);
            AddTransition(transitionTokens);
        }
        isAfterSkillLine = true;
    }

    // Adds a second strike state with another clip to the skill above. The actor uses it instead of
    // the first strike state if the given condition is met when the strike starts.
    void AddAlternativeAttackAnimation(Tokenizer& line) {
        if (!isAfterSkillLine) throw ContentError("an \"or\" line must be below a \"skill\" line");
        const int strikeIndex = int(stateMachine->states.size()) - 1;
        State alternative = stateMachine->states[strikeIndex];
        alternative.name += "Or";
        alternative.clip = line.Next();
        AddState(alternative);
        std::vector<StateTransition>& transitions = stateMachine->transitions;
        const auto toStrike =
            std::ranges::find(transitions, strikeIndex, &StateTransition::toStateIndex);
        StateTransition toAlternative = *toStrike,
                        fromAlternative = *std::ranges::find(transitions, strikeIndex,
                                                             &StateTransition::fromStateIndex);
        toAlternative.toStateIndex = fromAlternative.fromStateIndex = strikeIndex + 1;
        toAlternative.conditions.push_back(ParseTransitionCondition(line.Next()));
        transitions.insert(toStrike, toAlternative);
        transitions.push_back(fromAlternative);
        isAfterSkillLine = false;
    }

    // Adds an attack that uses the clips of the skill above. A skill can have several of these
    // lines.
    void AddSkillVariant(Tokenizer& line) {
        if (!isAfterSkillLine)
            throw ContentError("a \"takes\" line must be below a \"skill\" line");
        Skill skill{stateMachine->states.back().name.substr(std::string("attacking").size())};
        skill.preAttackTime = ReadStateDuration(line);
        skill.attackTime = ReadStateDuration(line);
        while (!line.IsAtEnd()) ReadSkillProperty(skill, line);
        stateMachine->skills.push_back(skill);
    }

    static void ReadSkillProperty(Skill& skill, Tokenizer& line) {
        if (const std::optional<HitArea> area = ReadHitArea(line))
            return skill.hitAreas.push_back(*area);
        const std::string property = line.Next();
        if (property == "reach")
            skill.skillRange = line.ReadNextFloat();
        else if (property == "goes")
            skill.dashDistance = line.ReadNextFloat();
        else if (property == "touch")
            skill.dashHitArea = ReadHitArea(line);
        else if (property == "casts")
            skill.hazardNames.push_back(line.Next());
        else if (property == "turns")
            skill.speedRotate = line.ReadNextFloat();
        else if (property == "then")
            skill.nextSkill = line.Next();
        else if (property == "waits")
            skill.maxInterval = static_cast<int>(line.ReadNextNumber());
        else if (property == "first")
            skill.isOpeningSkill = true;
        else if (property == "follows")
            skill.canBeSelectedDirectly = false;
        else if (property == "needsTarget")
            skill.needsTargetInArea = true;
        else if (property == "open")
            skill.lowersShield = true;
        else
            throw ContentError("unknown property of a skill: " + property);
    }

    void AddClipEvent(Tokenizer& line, bool isInWindUp) {
        if (stateMachine->states.empty())
            throw ContentError("the line of an event must be below a \"state\" or \"skill\" line");
        if (isInWindUp && !isAfterSkillLine)
            throw ContentError("a \"pre\" line must be below a \"skill\" line");
        const std::size_t stateCount = stateMachine->states.size();
        std::vector<ClipEvent>& clipEvents =
            stateMachine->states[stateCount - (isInWindUp ? 2 : 1)].clipEvents;
        ClipEvent event;
        event.progress = line.ReadNextFloat();
        if (event.progress < 0 || event.progress >= 1)
            throw ContentError(
                "the time of an event must be at least 0 (start of the clip) and below 1 (end of "
                "the clip)");
        event.handler = line.Next();
        while (!line.IsAtEnd()) event.argument += (event.argument.empty() ? "" : " ") + line.Next();
        clipEvents.push_back(event);
        std::ranges::stable_sort(clipEvents, {}, &ClipEvent::progress);
    }

    void AddMuzzle(Tokenizer& line) {
        ProjectileMuzzle muzzle{line.Next()};
        for (float* coordinate : {&muzzle.x, &muzzle.y, &muzzle.z, &muzzle.yaw})
            *coordinate = line.ReadNextFloat();
        stateMachine->muzzles.push_back(muzzle);
    }

    void ReadBodySize(Tokenizer& line) {
        stateMachine->radius = line.ReadNextFloat();
        stateMachine->height = line.ReadNextFloat();
        stateMachine->scale = line.IsAtEnd() ? 1 : line.ReadNextFloat();
    }

    static float ParseNumberOrThrow(const std::string& text) {
        if (const auto number = ReadNumber<float>(text)) return *number;
        throw ContentError(text + " is not a number");
    }

    StateMachine* stateMachine = nullptr;
    Hazard* hazard = nullptr;  // null while a machine is read
    // True only if the last two states are the wind-up and the strike of a skill.
    bool isAfterSkillLine = false;
};

}  // namespace

StateMachines::StateMachines(const std::filesystem::path& file) {
    StateMachineParser reader;
    ForEachLine(file, [&](Tokenizer& line) { reader.ReadLine(line); });
    machines = std::move(reader.machines);
    hazards = std::move(reader.hazards);
}
