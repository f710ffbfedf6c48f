#pragma once
#include "engine/core/Transform.h"
#include "game/battle/fighters/Emote.h"
#include "game/data/DialogueRunner.h"
#include "game/data/People.h"
#include "game/kit/view/UiKit.h"

class BattleScene;
class Player;

// Lets the player talk with whoever is close: a bubble above them says their words, and ends with
// what the player can answer. Who walks on has had enough.
class DialogueDriver final : public Component {
public:
    explicit DialogueDriver(Object& object);
    void Start() override;
    void Update() override;
    void LateUpdate() override;

    void Next();  // the line has been read
    // Takes those of the room who have the most to say to their next words. Whether anybody has.
    bool TryNextVisit();
    bool willSearchNPC = true;
    // What talks have a chapter do: "Story" or who stands there, what, and how.
    Event<const std::vector<std::string>&> commandReceived;

private:
    struct NearbyNPC {
        WeakRef<Transform> transform;
        const NPCData* person = nullptr;
        std::int32_t index = 0;  // in the room
    };
    void CountVisits();
    void CountVisit(const NPCData& person, bool isTest);
    bool IsAsleep(const NPCData& person) const;
    NearbyNPC FindNPC(const Player& me) const;
    void Talk(const NearbyNPC& next);
    std::string NodeOf(const NearbyNPC& next) const;
    void Stop();
    void LookAtPlayer(const Player& me);
    void TurnBody(float by);

    void RunCommand(const std::vector<std::string>& words);
    void PlayWithAnimal(Player& me, EmoteType gesture, const char* refusal);
    void ShowScriptAlert(const std::vector<std::string>& words);
    void ShowGift(std::int32_t treasure);

    void Show();
    float BubbleHeightAbove(const NPCData& person) const;  // layout units above its feet
    void AddOption(std::size_t option, const std::string& text, float top);

    const UiKit& ui;
    BattleScene& scene;
    const Dialogues dialogues;
    DialogueRunner runner;
    NearbyNPC npc;
    std::vector<int> listParagraph;          // how far each of the room is with a chapter's words
    WeakRef<const Player> subscribedPlayer;  // whose gifts are shown
    Rect& bubble;
    WeakRef<Rect> content;
};
