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
    Event<const std::vector<std::string>&> commanded;

private:
    struct Neighbour {
        Ref<Transform> place;
        const Person* person = nullptr;
        std::int32_t index = 0;  // in the room
    };
    void CountVisits();
    void CountVisit(const Person& person, bool isTest);
    bool IsAsleep(const Person& person) const;
    Neighbour FindNPC(const Player& me) const;
    void Talk(const Neighbour& next);
    std::string NodeOf(const Neighbour& next) const;
    void Stop();
    void LookAtPlayer(const Player& me);
    void TurnBody(float by);

    void Do(const std::vector<std::string>& words);
    void PlayWith(Player& me, EmoteType gesture, const char* refusal);
    void Ask(const std::vector<std::string>& words);
    void ShowGift(std::int32_t treasure);

    void Show();
    float HeightOfWords(const Person& person) const;  // layout units above its feet
    void AddOption(std::size_t option, const std::string& text, float top);

    const UiKit& ui;
    BattleScene& scene;
    const Dialogues dialogues;
    DialogueRunner runner;
    Neighbour npc;
    std::vector<int> listParagraph;  // how far each of the room is with a chapter's words
    Ref<const Player> heard;         // whose gifts are shown
    Rect& bubble;
    Ref<Rect> content;
};
