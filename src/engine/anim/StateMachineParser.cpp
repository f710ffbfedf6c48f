#include <algorithm>

#include "engine/anim/HazardParser.h"
#include "engine/anim/StateMachines.h"
#include "engine/core/Archive.h"
#include "engine/core/Numbers.h"
#include "engine/core/Tokenizer.h"

// Reads the file in which designers define the state machines. The comments in
// content/looks/machines.txt explain its commands.

namespace {

class MachineReader {
public:
    void Read(Tokenizer& line) {
        const std::string word = line.Next();
        if (word == "machine") return Begin(line);
        if (word == "hazard") return AddHazard(line);
        if (hazard) return ReadHazardTrait(*hazard, word, line);
        if (!machine) throw ContentError("this line must be below a machine or a hazard");
        if (word == "bool" || word == "int" || word == "float" || word == "trigger")
            AddParameters(line, word == "trigger");
        else if (word == "state")
            AddState(line);
        else if (word == "go")
            AddWay(line);
        else if (word == "skill")
            AddSkill(line);
        else if (word == "or")
            AddOtherStrike(line);
        else if (word == "at" || word == "pre")
            AddEvent(line, word == "pre");
        else if (word == "muzzle")
            AddMuzzle(line);
        else if (word == "body")
            ReadBody(line);
        else if (word == "takes")
            AddTimes(line);
        else if (word == "rests")
            machine->restTime = line.NextFloat();
        else if (word == "flinches")
            machine->flinches = true;
        else if (word == "keepsHeading")
            machine->keepsHeading = true;
        else if (word == "guards")
            machine->guards = true;
        else
            throw ContentError("unknown command " + word);
        if (!line.Done())
            throw ContentError("unexpected word at the end of the line: " + line.Next());
    }

    std::map<std::string, StateMachine> machines;
    std::map<std::string, Hazard> hazards;

private:
    void AddHazard(Tokenizer& line) {
        const Hazard read = ReadHazard(line);
        if (hazards.contains(read.name))
            throw ContentError("there is already a hazard " + read.name);
        hazard = &(hazards[read.name] = read);
    }

    void Begin(Tokenizer& line) {
        hazard = nullptr;
        const std::string name = line.Next();
        if (machines.contains(name)) throw ContentError("there is already a machine " + name);
        StateMachine start;
        if (line.Take("like")) {
            auto other = machines.find(line.Next());
            if (other == machines.end())
                throw ContentError("there is no such machine above this line");
            start = other->second;
        }
        machine = &(machines[name] = start);
        strikes = false;
    }

    // Each word is NAME or NAME=INITIAL_VALUE.
    void AddParameters(Tokenizer& line, bool isTrigger) {
        while (!line.Done()) {
            const std::string word = line.Next();
            const std::size_t sign = word.find('=');
            const float start = sign == word.npos ? 0 : ToNumber(word.substr(sign + 1));
            AddParameter(word.substr(0, sign), start, isTrigger);
        }
    }

    int AddParameter(const std::string& name, float start = 0, bool isTrigger = false) {
        const int known = machine->FindParameter(name);
        if (known >= 0) return known;
        machine->parameters.push_back({name, start, isTrigger});
        return int(machine->parameters.size()) - 1;
    }

    State& AddState(const State& state) {
        if (machine->FindState(state.name) >= 0)
            throw ContentError("the machine already has a state " + state.name);
        return machine->states.emplace_back(state);
    }

    void AddState(Tokenizer& line) {
        State& state = AddState({line.Next()});
        state.clip = line.Next();
        state.length = ReadLength(line);
        state.loops = line.Take("loop");
        if (!line.Done()) state.speedParameter = AddParameter(line.Next(), 1);
        strikes = false;
    }

    static float ReadLength(Tokenizer& line) {
        const float length = line.NextFloat();
        if (length <= 0) throw ContentError("a duration must be above 0");
        return length;
    }

    void AddWay(Tokenizer& line) {
        Transition way;
        const std::string from = line.Next();
        if (from != "any") way.from = StateNamed(from);
        way.to = StateNamed(line.Next());
        while (!line.Done()) {
            if (line.Take("fade"))
                way.fade = line.NextFloat();
            else if (line.Take("end"))
                way.atEnd = true;
            else
                way.conditions.push_back(ToCondition(line.Next()));
        }
        machine->transitions.push_back(way);
    }

    int StateNamed(const std::string& name) const {
        const int found = machine->FindState(name);
        if (found < 0) throw ContentError("the machine has no state " + name);
        return found;
    }

    // Formats: NAME, !NAME, NAME=1, NAME>1, NAME<1.
    Condition ToCondition(std::string word) const {
        Condition condition;
        if (word[0] == '!') {
            condition.compare = '!';
            word.erase(0, 1);
        }
        const std::size_t sign = word.find_first_of("=<>");
        if (sign != word.npos) {
            condition.compare = word[sign];
            condition.value = ToNumber(word.substr(sign + 1));
            word.erase(sign);
        }
        condition.parameter = machine->FindParameter(word);
        if (condition.parameter < 0) throw ContentError("the machine has no parameter " + word);
        return condition;
    }

    // Adds a state for the wind-up and one for the strike. Each lasts one second; the speed
    // parameters stretch them to the times of the skill.
    void AddSkill(Tokenizer& line) {
        const std::string name = line.Next();
        const std::string pre = "preAttack" + name, strike = "attacking" + name;
        const std::string preClip = line.Done() ? "windup" : line.Next();
        const std::string strikeClip = line.Done() ? "attack" : line.Next();
        if (machine->states.empty())
            throw ContentError("the idle state must be defined above the first skill");
        AddParameter(pre);
        AddParameter(strike);
        AddState({pre, preClip, 1, false, AddParameter("multiPre", 1), {}});
        AddState({strike, strikeClip, 1, false, AddParameter("multiAttacking", 1), {}});
        const std::string idle = machine->states[0].name;
        for (const std::string& way :
             {idle + " " + pre + " " + pre, pre + " " + strike + " " + strike,
              pre + " " + idle + " !" + pre, strike + " " + idle + " !" + strike}) {
            Tokenizer words(way);
            AddWay(words);
        }
        strikes = true;
    }

    // Adds a second strike state with another clip. It is used instead of the last one while the
    // given parameter is set.
    void AddOtherStrike(Tokenizer& line) {
        if (!strikes) throw ContentError("an or line must be below a skill");
        const int strike = int(machine->states.size()) - 1;
        State other = machine->states[strike];
        other.name += "Or";
        other.clip = line.Next();
        AddState(other);
        std::vector<Transition>& ways = machine->transitions;
        const auto usual = std::ranges::find(ways, strike, &Transition::to);
        Transition there = *usual, back = *std::ranges::find(ways, strike, &Transition::from);
        there.to = back.from = strike + 1;
        there.conditions.push_back(ToCondition(line.Next()));
        ways.insert(usual, there);
        ways.push_back(back);
        strikes = false;
    }

    // One skill can have several of these lines: each defines another attack with the same clips.
    void AddTimes(Tokenizer& line) {
        if (!strikes) throw ContentError("a takes line must be below a skill");
        Skill skill{machine->states.back().name.substr(std::string("attacking").size())};
        skill.preAttackTime = ReadLength(line);
        skill.attackTime = ReadLength(line);
        while (!line.Done()) AddTrait(skill, line);
        machine->skills.push_back(skill);
    }

    static void AddTrait(Skill& skill, Tokenizer& line) {
        if (const std::optional<HitArea> area = TakeArea(line)) return skill.areas.push_back(*area);
        const std::string word = line.Next();
        if (word == "reach")
            skill.skillRange = line.NextFloat();
        else if (word == "goes")
            skill.distance = line.NextFloat();
        else if (word == "touch")
            skill.dashHitArea = TakeArea(line);
        else if (word == "casts")
            skill.casts.push_back(line.Next());
        else if (word == "turns")
            skill.speedRotate = line.NextFloat();
        else if (word == "then")
            skill.next = line.Next();
        else if (word == "waits")
            skill.maxInterval = static_cast<int>(line.NextNumber());
        else if (word == "first")
            skill.isFirst = true;
        else if (word == "follows")
            skill.isSelectable = false;
        else if (word == "needsTarget")
            skill.needsTarget = true;
        else if (word == "open")
            skill.lowersShield = true;
        else
            throw ContentError("unknown property of a skill: " + word);
    }

    void AddEvent(Tokenizer& line, bool isOfWindUp) {
        if (machine->states.empty()) throw ContentError("an event must be below a state");
        if (isOfWindUp && !strikes) throw ContentError("a pre line must be below a skill");
        const std::size_t count = machine->states.size();
        std::vector<ClipEvent>& events = machine->states[count - (isOfWindUp ? 2 : 1)].events;
        ClipEvent event;
        event.progress = line.NextFloat();
        if (event.progress < 0 || event.progress >= 1)
            throw ContentError("the point of an event must be at least 0 and below 1");
        event.handler = line.Next();
        while (!line.Done()) event.argument += (event.argument.empty() ? "" : " ") + line.Next();
        events.push_back(event);
        std::ranges::stable_sort(events, {}, &ClipEvent::progress);
    }

    void AddMuzzle(Tokenizer& line) {
        Muzzle muzzle{line.Next()};
        for (float* number : {&muzzle.x, &muzzle.y, &muzzle.z, &muzzle.yaw})
            *number = line.NextFloat();
        machine->muzzles.push_back(muzzle);
    }

    void ReadBody(Tokenizer& line) {
        machine->radius = line.NextFloat();
        machine->height = line.NextFloat();
        machine->scale = line.Done() ? 1 : line.NextFloat();
    }

    static float ToNumber(const std::string& text) {
        if (const auto number = ReadNumber<float>(text)) return *number;
        throw ContentError(text + " is not a number");
    }

    StateMachine* machine = nullptr;  // the machine that is being read
    Hazard* hazard = nullptr;         // the hazard that is being read, if it came after the machine
    bool strikes = false;  // the last two states are the wind-up and the strike of a skill
};

}  // namespace

StateMachines::StateMachines(const std::filesystem::path& file) {
    MachineReader reader;
    ForEachLine(file, [&](Tokenizer& line) { reader.Read(line); });
    machines = std::move(reader.machines);
    hazards = std::move(reader.hazards);
}
