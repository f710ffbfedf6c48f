#include <doctest/doctest.h>

#include "engine/anim/Animator.h"
#include "engine/anim/StateMachines.h"
#include "engine/core/App.h"
#include "engine/core/Archive.h"
#include "tests/TestFolder.h"

static const char* const stateMachineText = R"(
machine enemy
bool isWalking
trigger isHit
state Idle idle 1.6 loop
state Walk walk .5 loop multiSpeed
at .5 Step
state Hit hit .35
go any Hit isHit fade .05
go Idle Walk isWalking
go Walk Idle !isWalking
go Hit Idle end

machine bear like enemy
bool rand
skill Horizontal
pre .26 Growl deep
at .31 Damage
at .88 Rest
or back rand

machine player
bool attacking
trigger isHit
int weaponType
state Idle idle 1.6 loop
state Hit hit .35
state Swing attack .8 speedAttack
at .2 Damage 1
at .9 FinishAttack
state Cast cast .8
at .51 Staff
go any Cast attacking weaponType=1
go any Swing attacking
go any Hit isHit
go Swing Idle !attacking
go Cast Idle !attacking
)";

namespace {

struct AnimatorCommand {
    int frame;
    const char* parameterName;  // name of the parameter to set, or "restart" or "speed"
    float value;
};

// Returns the clip events in the order in which they fire, each with its frame, handler and
// argument, for example "15:Growldeep ".
std::string PlayScript(const char* machineName, const std::vector<AnimatorCommand>& script,
                       int frameCount) {
    TestFolder folder;
    const StateMachines machines(folder.Write("machines.txt", stateMachineText));
    App app;
    Animator& animator = app.root.AddChild("actor").Add<Animator>(machines.Get(machineName));
    std::string log;
    animator.clipEventFired.Listen(animator, [&](const ClipEvent& event) {
        log +=
            std::to_string(app.loop.clock.frame - 1) + ":" + event.handler + event.argument + " ";
    });
    for (int frame = 0; frame < frameCount; ++frame) {
        for (const AnimatorCommand& command : script) {
            if (command.frame != frame) continue;
            if (std::string_view(command.parameterName) == "restart")
                animator.RestartState();
            else if (std::string_view(command.parameterName) == "speed")
                animator.speed = command.value;
            else
                animator.Set(command.parameterName, command.value);
        }
        app.RunFrame();
    }
    return log;
}

}  // namespace

TEST_CASE("an animation clip fires its events at the right frames") {
    struct {
        const char *caseName, *stateMachineName;
        std::vector<AnimatorCommand> script;
        int frameCount;
        const char* expectedEvents;
    } cases[] = {
        {"a skill plays both phases at the given speeds",
         "bear",
         {{0, "multiPre", 2},
          {0, "preAttackHorizontal", 1},
          {30, "preAttackHorizontal", 0},
          {30, "attackingHorizontal", 1},
          {90, "attackingHorizontal", 0}},
         120,
         "7:Growldeep 48:Damage 82:Rest "},
        {"the alternative attack clip fires the same events",
         "bear",
         {{0, "rand", 1},
          {0, "preAttackHorizontal", 1},
          {30, "preAttackHorizontal", 0},
          {30, "attackingHorizontal", 1},
          {90, "attackingHorizontal", 0}},
         120,
         "15:Growldeep 48:Damage 82:Rest "},
        {"a hit interrupts the windup, and its later events do not fire",
         "bear",
         {{0, "preAttackHorizontal", 1}, {8, "preAttackHorizontal", 0}, {8, "isHit", 1}},
         60,
         ""},
        {"an event still fires while its clip fades out",
         "bear",
         {{0, "preAttackHorizontal", 1}, {14, "preAttackHorizontal", 0}},
         60,
         "15:Growldeep "},
        {"the next attack needs a restart if the attack flag stays set",
         "player",
         {{0, "attacking", 1}, {60, "restart", 0}, {100, "attacking", 0}},
         130,
         "9:Damage1 43:FinishAttack 69:Damage1 103:FinishAttack "},
        {"speed 0 delays events",
         "player",
         {{0, "attacking", 1}, {5, "speed", 0}, {25, "speed", 1}, {40, "attacking", 0}},
         60,
         "29:Damage1 "},
        {"the weapon determines the clip, and a hit during an attack is not shown later",
         "player",
         {{0, "weaponType", 1}, {0, "attacking", 1}, {10, "isHit", 1}, {50, "attacking", 0}},
         80,
         "24:Staff "},
        {"a looping clip fires its events in every loop, at the speed of its parameter",
         "enemy",
         {{0, "isWalking", 1}, {0, "multiSpeed", 2}, {28, "isWalking", 0}},
         60,
         "7:Step 22:Step "},
    };
    for (const auto& testCase : cases) {
        CAPTURE(testCase.caseName);
        CHECK(PlayScript(testCase.stateMachineName, testCase.script, testCase.frameCount) ==
              testCase.expectedEvents);
    }
}

TEST_CASE("error messages about an animation state machine contain the line and column") {
    TestFolder folder;
    struct {
        const char *faultyMachineText, *expectedError;
    } faults[] = {
        {"machine a\nstate Idle idle 1\ngo Idle Walk", "3:9: the state machine has no state Walk"},
        {"machine a\nstate Idle idle 1\npre .5 Roar",
         "3:1: a \"pre\" line must be below a \"skill\" line"},
        {"machine a\nbool x\nstate Idle idle 1\nat .5 Roar\ngo any Idle y=1",
         "5:13: the state machine has no parameter y"},
        {"hazard Fire\nground circle 2 bx 1 2", "2:17: unexpected word at the end of the line: bx"},
        {"machine b like a", "1:16: no state machine with this name is defined above this line"},
    };
    for (const auto& [faultyMachineText, expectedError] : faults) {
        const auto file = folder.Write("m.txt", faultyMachineText);
        CHECK_THROWS_WITH_AS(StateMachines{file}, (file.string() + ":" + expectedError).c_str(),
                             ContentError);
    }
}
