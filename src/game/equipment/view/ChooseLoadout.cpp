/*
 * Builds a menu with an entry for each loadout, marks the current one, and switches to the tapped
 * one with a short confirmation.
 */
#include "game/equipment/view/ChooseLoadout.h"

#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/Loadouts.h"
#include "game/data/MyAccount.h"
#include "game/equipment/EquipmentActions.h"
#include "game/ui/view/ActionSheet.h"

static int GetCurrentLoadout(const App& app, ItemSchemeType purpose) {
    // GetSchemeField selects the member of `itemScheme` that holds the loadout for this purpose.
    return app.Get<Data>().account.Get().itemScheme.*GetSchemeField(purpose);
}

static void SwitchLoadout(App& app, ItemSchemeType purpose, int scheme) {
    const bool isNew = scheme != GetCurrentLoadout(app, purpose);
    // Tapping the loadout in use does nothing for Equip. For another purpose it still shows the
    // confirmation.
    if (isNew)
        UseLoadout(app, scheme, purpose);
    else if (purpose == ItemSchemeType::Equip)
        return;
    // Only confirms a loadout that is in use now: while the player searches for a battle, equipment
    // is locked, and UseLoadout changes nothing.
    if (scheme == GetCurrentLoadout(app, purpose))
        ToastPlayer(app, "已使用装备方案 " + std::string(GetItemSchemeName(scheme)));
}

void ChooseLoadout(App& app, ItemSchemeType purpose) {
    auto& sheet = Open<ActionSheet>(app, "ActionSheet");
    // The mark shows the state when the menu opens. A tap compares with the loadout that is in use
    // at that later moment.
    for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
        sheet.actions.push_back(
            {"使用装备方案 " + std::string(GetItemSchemeName(scheme)) +
                 (scheme == GetCurrentLoadout(app, purpose) ? "（当前方案）" : ""),
             [&app, purpose, scheme] { SwitchLoadout(app, purpose, scheme); }});
}
