#pragma once
#include <functional>
#include <memory>
#include <string>

#include "game/data/ItemScheme.h"

class App;
struct Price;
struct StructUser;

// Opens screens to which many others link. Each function is defined next to its screen.

// Opens the profile of any player. `loadout` chooses which of their equipment is shown. After a
// battle, `battleSnapshot` is the player as seen there, because the equipment may have changed
// since.
void OpenProfile(App& app, int userId, ItemSchemeType loadout = ItemSchemeType::Equip,
                 std::shared_ptr<StructUser> battleSnapshot = {});

void OpenChat(App& app, std::int32_t userId, const std::string& nickname);
// These functions switch to a chat. They first close all other screens: profiles, guild pages and
// chats link to each other and would pile up.
void SwitchToChat(App& app, std::int32_t userId, const std::string& nickname);
void OpenGuildChat(App& app, std::int32_t guildId, const std::string& name);

// Confirms that the game server has deleted the player's account, and says how to restore it.
void ShowAccountDeletionSubmitted(App& app);

void OpenMoonDustOffers(App& app);
// Asks the player to confirm a purchase with dust, and calls `buy` if they have enough dust. If
// not, shows a message, or a dialog that sells moon dust.
void AskToBuy(App& app, const std::string& question, const Price& price, std::function<void()> buy);

void GoToMoonChests(App& app);

// Hides the main scene, so that it is not drawn, or shows it again.
void HideMainScene(App& app, bool isHidden);
