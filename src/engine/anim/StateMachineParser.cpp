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
        const std::string command = line.Next();
        if (command == "machine") return BeginStateMachine(line);
        if (command == "hazard") return AddHazard(line);
        if (hazard) return ReadHazardProperty(*hazard, command, line);
        if (!machine)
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
            AddAlternativeStrike(line);
        else if (command == "at" || command == "pre")
            AddEvent(line, command == "pre");
        else if (command == "muzzle")
            AddMuzzle(line);
        else if (command == "body")
            ReadBodySize(line);
        else if (command == "takes")
            AddSkillVariant(line);
        else if (command == "rests")
            machine->restTime = line.NextFloat();
        else if (command == "flinches")
            machine->isInterruptedByHits = true;
        else if (command == "keepsHeading")
            machine->keepsHeading = true;
        else if (command == "guards")
            machine->hasShield = true;
        else
            throw ContentError("unknown command " + command);
        if (!line.IsAtEnd())
            throw ContentError("unexpected word at the end of the line: " + line.Next());
    }

    std::map<std::string, StateMachine> machines;
    std::map<std::string, Hazard> hazards;

private:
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
        machine = &(machines[name] = newMachine);
        isAfterSkill = false;
    }

    // Adds parameters to the state machine. Each word of the line is NAME or NAME=INITIAL_VALUE.
    void AddParameters(Tokenizer& line, bool isTrigger) {
        while (!line.IsAtEnd()) {
            const std::string definition = line.Next();
            const std::size_t equalsPosition = definition.find('=');
            const float initialValue = equalsPosition == definition.npos
                                           ? 0
                                           : ToNumber(definition.substr(equalsPosition + 1));
            AddParameter(definition.substr(0, equalsPosition), initialValue, isTrigger);
        }
    }

    int AddParameter(const std::string& name, float initialValue = 0, bool isTrigger = false) {
        const int existing = machine->FindParameter(name);
        if (existing >= 0) return existing;
        machine->parameters.push_back({name, initialValue, isTrigger});
        return int(machine->parameters.size()) - 1;
    }

    State& AddState(const State& state) {
        if (machine->FindState(state.name) >= 0)
            throw ContentError("the state machine already has a state " + state.name);
        return machine->states.emplace_back(state);
    }

    void AddState(Tokenizer& line) {
        State& state = AddState({line.Next()});
        state.clip = line.Next();
        state.duration = ReadDuration(line);
        state.loops = line.SkipIfNext("loop");
        if (!line.IsAtEnd()) state.speedParameter = AddParameter(line.Next(), 1);
        isAfterSkill = false;
    }

    static float ReadDuration(Tokenizer& line) {
        const float duration = line.NextFloat();
        if (duration <= 0) throw ContentError("a duration must be above 0");
        return duration;
    }

    void AddTransition(Tokenizer& line) {
        StateTransition transition;
        const std::string fromName = line.Next();
        if (fromName != "any") transition.fromState = FindStateOrThrow(fromName);
        transition.toState = FindStateOrThrow(line.Next());
        while (!line.IsAtEnd()) {
            if (line.SkipIfNext("fade"))
                transition.fadeDuration = line.NextFloat();
            else if (line.SkipIfNext("end"))
                transition.waitsForClipEnd = true;
            else
                transition.conditions.push_back(ParseCondition(line.Next()));
        }
        machine->transitions.push_back(transition);
    }

    int FindStateOrThrow(const std::string& name) const {
        const int index = machine->FindState(name);
        if (index < 0) throw ContentError("the state machine has no state " + name);
        return index;
    }

    // Reads a condition of a transition. Formats: PARAMETER, !PARAMETER, PARAMETER=1, PARAMETER>1,
    // PARAMETER<1.
    TransitionCondition ParseCondition(std::string text) const {
        TransitionCondition condition;
        if (text[0] == '!') {
            condition.comparisonOperator = '!';
            text.erase(0, 1);
        }
        const std::size_t operatorPosition = text.find_first_of("=<>");
        if (operatorPosition != text.npos) {
            condition.comparisonOperator = text[operatorPosition];
            condition.value = ToNumber(text.substr(operatorPosition + 1));
            text.erase(operatorPosition);
        }
        condition.parameterIndex = machine->FindParameter(text);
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
        if (machine->states.empty())
            throw ContentError(
                "the idle state must be defined with a \"state\" line above the first \"skill\" "
                "line");
        AddParameter(windUpState);
        AddParameter(strikeState);
        AddState({windUpState, windUpClip, 1, false, AddParameter("multiPre", 1), {}});
        AddState({strikeState, strikeClip, 1, false, AddParameter("multiAttacking", 1), {}});
        const std::string idleState = machine->states[0].name;
        for (const std::string& transition : {idleState + " " + windUpState + " " + windUpState,
                                              windUpState + " " + strikeState + " " + strikeState,
                                              windUpState + " " + idleState + " !" + windUpState,
                                              strikeState + " " + idleState + " !" + strikeState}) {
            Tokenizer transitionTokens(transition);
            AddTransition(transitionTokens);
        }
        isAfterSkill = true;
    }

    // Adds a second strike state with another clip to the skill above. The actor uses it instead of
    // the first strike state while the given condition is met.
    void AddAlternativeStrike(Tokenizer& line) {
        if (!isAfterSkill) throw ContentError("an \"or\" line must be below a \"skill\" line");
        const int strikeIndex = int(machine->states.size()) - 1;
        State alternative = machine->states[strikeIndex];
        alternative.name += "Or";
        alternative.clip = line.Next();
        AddState(alternative);
        std::vector<StateTransition>& transitions = machine->transitions;
        const auto toStrike =
            std::ranges::find(transitions, strikeIndex, &StateTransition::toState);
        StateTransition toAlternative = *toStrike,
                        fromAlternative = *std::ranges::find(transitions, strikeIndex,
                                                             &StateTransition::fromState);
        toAlternative.toState = fromAlternative.fromState = strikeIndex + 1;
        toAlternative.conditions.push_back(ParseCondition(line.Next()));
        transitions.insert(toStrike, toAlternative);
        transitions.push_back(fromAlternative);
        isAfterSkill = false;
    }

    // Adds another attack that uses the clips of the skill above. A skill can have several of these
    // lines.
    void AddSkillVariant(Tokenizer& line) {
        if (!isAfterSkill) throw ContentError("a \"takes\" line must be below a \"skill\" line");
        Skill skill{machine->states.back().name.substr(std::string("attacking").size())};
        skill.preAttackTime = ReadDuration(line);
        skill.attackTime = ReadDuration(line);
        while (!line.IsAtEnd()) ReadSkillProperty(skill, line);
        machine->skills.push_back(skill);
    }

    static void ReadSkillProperty(Skill& skill, Tokenizer& line) {
        if (const std::optional<HitArea> area = ReadHitArea(line))
            return skill.areas.push_back(*area);
        const std::string property = line.Next();
        if (property == "reach")
            skill.skillRange = line.NextFloat();
        else if (property == "goes")
            skill.dashDistance = line.NextFloat();
        else if (property == "touch")
            skill.dashHitArea = ReadHitArea(line);
        else if (property == "casts")
            skill.hazardNames.push_back(line.Next());
        else if (property == "turns")
            skill.speedRotate = line.NextFloat();
        else if (property == "then")
            skill.nextSkill = line.Next();
        else if (property == "waits")
            skill.maxInterval = static_cast<int>(line.NextNumber());
        else if (property == "first")
            skill.startsFight = true;
        else if (property == "follows")
            skill.isSelectable = false;
        else if (property == "needsTarget")
            skill.needsTargetInArea = true;
        else if (property == "open")
            skill.lowersShield = true;
        else
            throw ContentError("unknown property of a skill: " + property);
    }

    void AddEvent(Tokenizer& line, bool isInWindUp) {
        if (machine->states.empty())
            throw ContentError("the line of an event must be below a \"state\" or \"skill\" line");
        if (isInWindUp && !isAfterSkill)
            throw ContentError("a \"pre\" line must be below a \"skill\" line");
        const std::size_t stateCount = machine->states.size();
        std::vector<ClipEvent>& events = machine->states[stateCount - (isInWindUp ? 2 : 1)].events;
        ClipEvent event;
        event.progress = line.NextFloat();
        if (event.progress < 0 || event.progress >= 1)
            throw ContentError(
                "the time of an event must be at least 0 (start of the clip) and below 1 (end of "
                "the clip)");
        event.handler = line.Next();
        while (!line.IsAtEnd()) event.argument += (event.argument.empty() ? "" : " ") + line.Next();
        events.push_back(event);
        std::ranges::stable_sort(events, {}, &ClipEvent::progress);
    }

    void AddMuzzle(Tokenizer& line) {
        Muzzle muzzle{line.Next()};
        for (float* coordinate : {&muzzle.x, &muzzle.y, &muzzle.z, &muzzle.yaw})
            *coordinate = line.NextFloat();
        machine->muzzles.push_back(muzzle);
    }

    void ReadBodySize(Tokenizer& line) {
        machine->radius = line.NextFloat();
        machine->height = line.NextFloat();
        machine->scale = line.IsAtEnd() ? 1 : line.NextFloat();
    }

    static float ToNumber(const std::string& text) {
        if (const auto number = ReadNumber<float>(text)) return *number;
        throw ContentError(text + " is not a number");
    }

    StateMachine* machine = nullptr;  // the machine that is being read
    Hazard* hazard = nullptr;         // the hazard that is being read; null while a machine is read
    bool isAfterSkill = false;  // the last two states are the wind-up and the strike of a skill
};

}  // namespace

StateMachines::StateMachines(const std::filesystem::path& file) {
    StateMachineParser reader;
    ForEachLine(file, [&](Tokenizer& line) { reader.ReadLine(line); });
    machines = std::move(reader.machines);
    hazards = std::move(reader.hazards);
}
