#include <algorithm>
#include <set>

#include "engine/anim/StateMachines.h"
#include "engine/core/Archive.h"
#include "engine/core/Tokenizer.h"
#include "forge/Commands.h"
#include "game/data/BuffNames.h"
#include "game/data/ClipEventNames.h"

namespace {

// Finds mistakes in the file of state machines: effects, buffs, skills and other names that it
// uses, but that do not exist. The errors contain no location; ForEachLine adds it.
class StateMachineCheck {
public:
    StateMachineCheck(const std::filesystem::path& text, const std::filesystem::path& effectText)
        : machines(text) {
        ForEachLine(effectText, [&](Tokenizer& line) {
            if (line.SkipIfNext("effect")) effects.insert(line.Next());
        });
    }

    void CheckStateMachineLine(Tokenizer& line) {
        const std::string word = line.Next();
        if (word == "machine") stateMachine = &machines.Get(line.Next());
        if (word == "hazard") CheckHazard(line);
        if (word == "leaves") ExpectVisualEffectExists(line.Next());
        if (word == "gives") ExpectBuffExists(line.Next());
        if (word == "takes") CheckSkill(line);
        if (word == "at" || word == "pre") CheckAnimationEvent(line);
    }

private:
    void CheckHazard(Tokenizer& line) const {
        ExpectVisualEffectExists(machines.GetHazard(line.Next()).effect);
        while (!line.IsAtEnd())
            if (line.Next() == "from") ExpectProjectileMuzzleExists(line.Next());
    }

    void CheckSkill(Tokenizer& line) {
        castsHazards = false;
        while (!line.IsAtEnd()) {
            const std::string word = line.Next();
            if (word == "casts") {
                machines.GetHazard(line.Next());
                castsHazards = true;
            }
            if (word == "then") ExpectSkillExists(line.Next());
        }
    }

    void CheckAnimationEvent(Tokenizer& line) const {
        line.Next();  // skips the time at which the event happens
        const std::string handler = line.Next();
        if (!std::ranges::count(gameplayClipEvents, handler) &&
            !std::ranges::count(visualClipEvents, handler))
            throw ContentError("unknown clip event " + handler);
        if (handler == "VFX") ExpectVisualEffectExists(line.Next());
        if (handler == "SpawnMini") machines.Get(line.Next());
        if (handler == "Cast" && line.IsAtEnd()) ExpectSkillCastsHazard();
        if (handler == "CreateArrow" || (handler == "Cast" && !line.IsAtEnd()))
            machines.GetHazard(line.Next());
        while (!line.IsAtEnd())
            if (line.Next() == "from") ExpectProjectileMuzzleExists(line.Next());
    }

    // An effect can also have numbered variants: NAME1, NAME2 and so on.
    void ExpectVisualEffectExists(const std::string& name) const {
        if (!effects.contains(name) && !effects.contains(name + "1"))
            throw ContentError("there is no effect " + name);
    }

    static void ExpectBuffExists(const std::string& name) {
        for (const records::Enumerator& buff : records::enumeratorsOf<BuffNameType>)
            if (buff.name == name) return;
        throw ContentError("there is no buff " + name);
    }

    void ExpectProjectileMuzzleExists(const std::string& name) const {
        if (std::ranges::find(stateMachine->muzzles, name, &ProjectileMuzzle::name) ==
            stateMachine->muzzles.end())
            throw ContentError(
                "the state machine has no muzzle (point where projectiles start) with the name " +
                name);
    }

    void ExpectSkillCastsHazard() const {
        if (!castsHazards)
            throw ContentError(
                "\"Cast\" needs a hazard: after this word, or after \"casts\" in the line of "
                "the skill");
    }

    void ExpectSkillExists(const std::string& name) const {
        if (std::ranges::find(stateMachine->skills, name, &Skill::name) ==
            stateMachine->skills.end())
            throw ContentError("the state machine has no skill " + name);
    }

    const StateMachines machines;
    std::set<std::string> effects;
    const StateMachine* stateMachine = nullptr;
    // Whether the skill to which the current line belongs casts hazards, such as projectiles.
    bool castsHazards = false;
};

}  // namespace

void CheckStateMachines(const Arguments& arguments) {
    if (arguments.size() != 3)
        throw ContentError(
            "wrong number of arguments; usage: table-forge machines STATE_MACHINE_FILE EFFECT_FILE "
            "OUTPUT_FOLDER");
    StateMachineCheck check(arguments[0], arguments[1]);
    ForEachLine(arguments[0], [&](Tokenizer& line) { check.CheckStateMachineLine(line); });
}
