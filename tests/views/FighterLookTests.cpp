#include <doctest/doctest.h>

#include "engine/screen/stage/Models.h"
#include "game/combat/view/DeathLook.h"
#include "game/combat/view/Mount.h"
#include "game/data/BattleSubjects.h"
#include "tests/views/Theatre.h"

namespace {

struct Fighter {
    Fighter() {
        figure.SetShape(theatre.app.Get<Models>().Get(Models::Look, "Player"));
        character.netId = 7;
    }
    float Height() { return figure.Slot("head").Find<Transform>()->position.y; }

    Theatre theatre;
    Machines& machines = theatre.app.Provide<Machines>(SHARE "/Machines.txt");
    BattleSubjects& subjects = theatre.app.Provide<BattleSubjects>();
    Object& object = AddBody();
    Figure& figure = object.Add<Figure>();
    Character& character = object.Add<Character>();

private:
    Object& AddBody() {
        Object& scene = theatre.app.root.AddChild("scene");
        scene.Add<Stage>();
        Object& body = scene.AddChild("fighter");
        body.tag = "Player";
        body.Add<Transform>();
        body.Add<Animator>(machines.Get("player"));
        return body;
    }
};

}  // namespace

TEST_CASE("a mount carries its owner, walks along and lets go") {
    Fighter fighter;
    fighter.theatre.Play(0.1);
    const float onFoot = fighter.Height();
    for (MountType type :
         {MountType::HORSE, MountType::CATCLOUD, MountType::WOLF, MountType::HEN}) {
        Object& ridden = fighter.object.AddChild("mount");
        Mount& mount = ridden.Add<Mount>(fighter.character, type);
        fighter.character.Walk(true);
        fighter.theatre.Play(0.5);
        CHECK(fighter.Height() > onFoot + 0.2f);
        CHECK(ridden.Find<Animator>()->IsOn("isWalking"));
        CHECK(fighter.subjects.mountStateCenter.IsMounted(7));
        mount.Visible(false);
        fighter.theatre.Play(0.5);
        CHECK(fighter.Height() < onFoot + 0.2f);
        CHECK(!fighter.subjects.mountStateCenter.IsMounted(7));
        ridden.Destroy();
        fighter.theatre.Play(0.1);
    }
    CHECK(fighter.theatre.log == "");
}

TEST_CASE("a fallen player leaves a statue until it rises") {
    Fighter fighter;
    DeathLook& look = fighter.object.Add<DeathLook>();
    look.Fall(true);
    fighter.theatre.Play(0.5);
    CHECK(fighter.figure.gone > 0);
    REQUIRE(fighter.object.Child("CombineMerge"));
    look.Rise();
    fighter.theatre.Play(1);
    CHECK(fighter.figure.gone < 0);
    CHECK(!fighter.object.Child("CombineMerge"));
}
