#pragma once
#include "engine/core/Transform.h"
#include "game/battle/fighters/Emote.h"
#include "game/data/DialogueRunner.h"
#include "game/data/NPCs.h"
#include "game/ui/view/UiKit.h"

class BattleScene;
class Player;

// Shows the dialogues with NPCs in a speech bubble. A dialogue starts when the player gets close to
// an NPC, and ends when the player walks away.
class DialogueDriver final : public Component {
public:
    explicit DialogueDriver(Object& object);
    void Start() override;
    void Update() override;
    void LateUpdate() override;

    void Next();
    // For a console command: switches some NPCs of the room to their next dialogue. Returns false
    // if the room has none of them.
    bool SwitchNPCsToNextDialogue();
    bool willSearchNPC = true;  // whether dialogues start when the player is near an NPC
    // Emitted with the words of each command that a dialogue runs, except SFXShort; see
    // DialogueStep::command.
    Event<const std::vector<std::string>&> dialogueCommandReceived;

private:
    struct NearbyNPC {
        WeakRef<Transform> transform;
        const NPCData* npcData = nullptr;
        std::int32_t index = 0;  // position of the NPC in Level::listNPC
    };
    void CountNPCVisits();
    void CountNPCVisit(const NPCData& npcData, bool isTest);
    bool IsNPCAsleep(const NPCData& npcData) const;
    NearbyNPC FindNearbyNPC(const Player& me) const;
    void StartDialogue(const NearbyNPC& newNPC);
    std::string GetStartDialogueNode(const NearbyNPC& nearbyNPC) const;
    void Stop();
    void LookAtPlayer(const Player& me);  // turns the NPC's head or body to the player
    void TurnNPC(float angle);

    void RunDialogueCommand(const std::vector<std::string>& command);
    void PlayWithAnimal(Player& me, EmoteType emote, const char* refusalText);
    void ShowScriptAlert(const std::vector<std::string>& command);
    void ShowGift(std::int32_t treasureId);

    void ShowCurrentLine();
    float GetBubbleHeight(const NPCData& npcData) const;  // layout units above the feet
    void AddDialogueOption(std::size_t optionIndex, const std::string& text, float top);

    const UiKit& ui;
    BattleScene& scene;
    const Dialogues dialogues;
    DialogueRunner dialogueRunner;
    NearbyNPC npc;                           // the NPC of the current dialogue
    std::vector<int> listParagraph;          // for each NPC: next part of the story's dialogue
    WeakRef<const Player> subscribedPlayer;  // the player whose gifts from NPCs are shown
    Rect& dialogueBubble;
    WeakRef<Rect> bubbleContent;
};
