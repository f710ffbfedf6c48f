/*
 * Opens the alerts about items and gems and carries out the actions in them. For the player's own
 * item, an OwnItemController is attached to the alert: it turns taps and gem links into requests,
 * and rewrites the texts when the account's items change. The actions therefore do not update the
 * texts themselves. Other players' items use the same links, but these can only open a gem's
 * description. Work that waits for the game server runs in coroutines under a loading overlay.
 */
#include "game/equipment/view/ItemDetail.h"

#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/equipment/EquipmentActions.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/equipment/Inventory.h"
#include "game/equipment/ItemComparison.h"
#include "game/equipment/view/AlertGem4Replace.h"
#include "game/equipment/view/AlertGemsSelector.h"
#include "game/store/Prices.h"
#include "game/ui/GetNumbers.h"
#include "game/ui/view/AlertProgress.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/WeakCallback.h"

static int GetActiveLoadout(const App& app) {
    return app.Get<Data>().account.Get().itemScheme.scheme;
}

// Returns null if this version of the game does not know the gem.
static AlertGem4Replace* OpenGemDescription(App& app, int id) {
    const auto& tables = app.Get<Tables>();
    // Describes one whole gem by giving it the same count in every loadout, so the text does not
    // depend on what the player has.
    const GemItem singleGem{id, unitsPerGem, unitsPerGem, unitsPerGem, unitsPerGem};
    const auto gem = ToLookItem(tables, singleGem);
    const auto facade = gem ? ToGemFacade(tables, *gem, ItemSchemeMin) : std::nullopt;
    if (!facade) return nullptr;
    // Opened only after the gem was found, so an unknown gem leaves no empty alert on the screen.
    // The caller adds the buttons' texts and handlers.
    auto& alert = Open<AlertGem4Replace>(app, "AlertGem4Replace");
    alert.stringTitle = facade->title;
    alert.stringImage = facade->imageUri;
    alert.quality = facade->quality;
    alert.stringContent = facade->attributes.attributeNames;
    alert.textContentValue = facade->attributes.attributeValues;
    alert.textStory = facade->story;
    return &alert;
}

static void ShowGemDetailOnly(App& app, int id) {
    AlertGem4Replace* alert = OpenGemDescription(app, id);
    if (!alert) return;
    // Must be set before AlertGem4Replace::Start runs, which decides there whether to add the
    // button for removal.
    alert->detailMode = true;
    alert->textButtonReInlay = "好";
    // The pointer stays valid in this handler, because the handler is a member of the alert.
    alert->OnClickReInlay = [alert] { alert->Dismiss(); };
}

// Holds one of three commands: unlock the slots, insert a gem into a free slot, or show `gem` in
// `gemSlot`. For the first two, both numbers stay 0.
struct GemLinkCommand {  // what a tapped link in an item's row of gem slots does
    bool unlocksGemSlots = false, inlaysGem = false;
    int gem = 0, gemSlot = 0;
};

// Returns what the tapped link does. Returns nothing while the player searches for a battle,
// because gems cannot be changed then. This also applies to other players' items, whose links only
// show gems.
static std::optional<GemLinkCommand> ReadGemCommand(const App& app, const std::string& link) {
    if (!CheckCanChangeEquipment(app, "宝石")) return {};
    if (link == CommandUnlock) return GemLinkCommand{.unlocksGemSlots = true};
    if (link == CommandAddGem) return GemLinkCommand{.inlaysGem = true};
    // A link to a gem must contain exactly two numbers: 12 and 2 mean gem 12 in slot 2. Anything
    // else is logged and ignored.
    const std::vector<int> numbers = GetNumbers(link);
    if (link.starts_with(CommandGemID) && numbers.size() == 2)
        return GemLinkCommand{.gem = numbers[0], .gemSlot = numbers[1]};
    app.log.LogError("Invalid LinkId: " + link);
    return {};
}

namespace {

// Belongs to the alert about an item of the signed-in player. Adds the actions that only the owner
// has, and updates the texts when the item changes.
class OwnItemController : public Component {
public:
    OwnItemController(Object& object, const LookItem& item);
    void Start() override;

private:
    const LookItem* FindOwnItem() const;  // the item in the account, with its current gems
    bool IsEquipped() const;
    void SetTexts();
    void EquipOrUnequipItem();

    void HandleGemCommand(const GemLinkCommand& command);
    void AskToUnlockGemSlots();
    Task<> UnLockLookSlot();  // unlocks the gem slots of the item
    void OpenGemSelector(std::optional<int> gemSlot);
    Task<> InlaySelectedGem(WeakRef<AlertGemsSelector> selector, int gem,
                            std::optional<int> gemSlot);
    void ShowGem(int gem, int gemSlot);
    Task<> TryUnInlayGem(int gemSlot);

    Data& data;
    const Tables& tables;
    AlertProgress& alert;
    // The item is looked up by ID and type each time, because a copy or a pointer would become
    // outdated when the account changes.
    const int id;
    const ItemType type;
};

// Needs an AlertProgress on the same object and loaded player data, as both are used here without
// a check.
OwnItemController::OwnItemController(Object& object, const LookItem& item)
    : Component(object),
      data(app.Get<Data>()),
      tables(app.Get<Tables>()),
      alert(*object.Find<AlertProgress>()),
      id(item.id),
      type(item.typeItem) {
    // The button text is chosen once from the state at opening, and SetTexts does not update it.
    const bool isEquippedWeapon = IsEquipped() && type == ItemType::WEAPON;
    alert.stringButton = isEquippedWeapon ? "好" : IsEquipped() ? "卸下" : "装备";
    alert.OnClick = [this] { EquipOrUnequipItem(); };
    alert.OnGemCommand = [this](const std::string& link) {
        if (const auto command = ReadGemCommand(app, link)) HandleGemCommand(*command);
    };
    SetTexts();
}

// Runs for any change to the player's items, such as a new gem. The texts must be set before
// RefreshContent displays them.
void OwnItemController::Start() {
    data.account.Watch(*this, &StructMe::item, [this](const auto&) {
        SetTexts();
        alert.RefreshContent();
    });
}

// Requires `data.me`. An item counts as equipped only if the slot of its type holds the same ID.
bool OwnItemController::IsEquipped() const {
    const std::optional<LookItem>& equipped = data.me->equipLook[int(type)];
    return equipped && equipped->id == id;
}

const LookItem* OwnItemController::FindOwnItem() const {
    return data.me ? FindOwnedItem(*data.me, {.id = id, .typeItem = type}) : nullptr;
}

// If the item is not equipped, the texts compare it with the equipped one.
void OwnItemController::SetTexts() {
    const LookItem* item = FindOwnItem();
    auto facade = item ? ToLookFacade(tables, *item, true, GetMyLevel(app)) : std::nullopt;
    // If the item is no longer in the account or has no description, the alert keeps its previous
    // texts.
    if (!facade) return;
    // This fresh copy is what OpenGemSelector and AskToUnlockGemSlots read later for the gems and
    // the quality.
    alert.lookItem = *item;
    // Removes an older comparison, because none is written below when the item is equipped.
    alert.attributeChangesText.clear();
    const SuitState suit =
        GetSuitActiveAndLevel(*item, data.me->equipLook, &data.me->itemLook.Get());
    if (!IsEquipped()) {
        const ItemComparison comparison =
            CompareWithEquipped(tables, *item, data.me->equipLook, GetMyLevel(app));
        // The comparison covers only the item's own attributes, so the lines for its gems are
        // added below it, without changes beside them.
        const AttrsWrapper::TextColumns gems = GetGemSpanDesc(*item, true);
        facade->attributesAndGems = {comparison.attributeNames + "\n" + gems.attributeNames,
                                     comparison.attributeValues + "\n" + gems.attributeValues};
        // If the suit level is not 0, the changes start one line lower.
        alert.attributeChangesText = (suit.level ? "\n" : "") + comparison.attributeChanges;
    }
    alert.SetTexts(*facade, {.attrsWithGem = true, .myself = true, .suit = suit});
}

// Checks again at the tap whether the item is equipped, as this may have changed since the alert
// was opened.
void OwnItemController::EquipOrUnequipItem() {
    IsEquipped() ? UnequipItem(app, type) : EquipItem(app, id, type);
}

void OwnItemController::HandleGemCommand(const GemLinkCommand& command) {
    // The two flags come first: their commands carry no gem, so ShowGem would be called with gem
    // 0.
    if (command.unlocksGemSlots) return AskToUnlockGemSlots();
    if (command.inlaysGem) return OpenGemSelector({});
    ShowGem(command.gem, command.gemSlot);
}

void OwnItemController::AskToUnlockGemSlots() {
    // The price depends on the item's quality. The request is only sent once the player agrees to
    // it.
    const Price price = GetGemSlotUnlockPrice(alert.lookItem.quality);
    AskToBuy(app, "要解锁这件装备的宝石槽吗？", price,
             WeakCallback(*this, [this] { app.loop.Run(*this, UnLockLookSlot()); }));
}

Task<> OwnItemController::UnLockLookSlot() {
    // Lives until the coroutine ends, so the overlay covers the whole wait.
    const LoadingOverlay overlay(app);
    const Response<> response =
        co_await app.Get<Account>().Execute<GemSlotsUnlockRequest>(id, int(type));
    ToastPlayer(app, response ? "宝石槽已解锁" : "解锁失败");
}

// Lets the player choose a gem. Without `gemSlot`, it is put into the first free slot.
void OwnItemController::OpenGemSelector(std::optional<int> gemSlot) {
    const auto& gems = alert.lookItem.attachGems;
    // With the gems 5 and 8 in the item, slot 1 gives 8. No slot, or one beyond the list, gives 0,
    // which means that nothing is replaced.
    const int oldGem = gemSlot && *gemSlot < std::ssize(gems) ? gems[*gemSlot] : 0;
    std::vector<GemFacade> gemChoices;
    // Offers only gems of which the active loadout has a whole one left. The kind already in the
    // slot is skipped, because replacing it with itself would change nothing.
    for (const LookItem& gem :
         GetUnusedGems(tables, data.account.Get().gems, GetActiveLoadout(app), unitsPerGem))
        if (gem.id != oldGem)
            if (auto facade = ToGemFacade(tables, gem, GetActiveLoadout(app)))
                gemChoices.push_back(std::move(*facade));
    // Checked before the dialog is opened, so the player does not see an empty list.
    if (gemChoices.empty()) return ToastPlayer(app, "没有可以镶嵌的宝石……");

    auto& selector = Open<AlertGemsSelector>(app, "AlertGemsSelector");
    selector.title = oldGem > 0 ? "重新镶嵌宝石" : "镶嵌宝石";
    selector.gems = std::move(gemChoices);
    // `gemSlot` is copied, so a replacement still goes to the slot that the player tapped. The
    // selector becomes a weak reference in the call, as it may be closed during the request.
    selector.OnItemClick = WeakCallback(*this, [this, &selector, gemSlot](const GemFacade& gem) {
        app.loop.Run(*this, InlaySelectedGem(selector, gem.id, gemSlot));
    });
}

Task<> OwnItemController::InlaySelectedGem(WeakRef<AlertGemsSelector> selector, int gem,
                                           std::optional<int> gemSlot) {
    const LoadingOverlay overlay(app);
    // An empty `gemSlot` is passed on as it is. With a slot, the new gem takes the place of the
    // old one without a separate request to remove it.
    const Response<> done = co_await InlayGem(app, id, type, gem, gemSlot);
    ToastPlayer(app, done ? "镶嵌好了！" : "镶嵌遇到了一些问题……");
    // Also close the selector if the game server did not respond: the gem may be in the slot, and
    // another tap would insert a second one.
    if ((done || done.status == RequestStatus::NoResponse) && selector) selector->Dismiss();
}

// Offers to remove or replace a gem of the player's own item. Both handlers close the gem's alert
// themselves, because its buttons do not.
void OwnItemController::ShowGem(int gem, int gemSlot) {
    AlertGem4Replace* gemAlert = OpenGemDescription(app, gem);
    if (!gemAlert) return;
    gemAlert->textButtonUnInlay = "卸下";
    gemAlert->textButtonReInlay = "重新镶嵌";
    gemAlert->OnClickUnInlay = WeakCallback(*this, [this, gemAlert, gemSlot] {
        // The alert is dismissed without waiting for the answer. The result appears later as a
        // toast from TryUnInlayGem.
        app.loop.Run(*this, TryUnInlayGem(gemSlot));
        gemAlert->Dismiss();
    });
    gemAlert->OnClickReInlay = WeakCallback(*this, [this, gemAlert, gemSlot] {
        // The selector only lets the player choose, so the old gem stays in the slot if they
        // cancel.
        OpenGemSelector(gemSlot);
        gemAlert->Dismiss();
    });
}

Task<> OwnItemController::TryUnInlayGem(int gemSlot) {
    const LoadingOverlay overlay(app);
    // Does not change the texts on success: the account's change reaches SetTexts through the
    // watch in Start.
    const Response<> done = co_await UnInlayGem(app, id, type, gemSlot);
    ToastPlayer(app, done ? "卸下了！" : "卸下遇到了一些问题……");
}

}  // namespace

// The controller is added to the alert's own object, where its constructor looks for the
// AlertProgress. An item without a description opens nothing.
void ShowMyItem(App& app, const LookItem& item) {
    if (const auto facade = ToLookFacade(app.Get<Tables>(), item, true, GetMyLevel(app)))
        AlertLookItemInfoAndProgress(app, *facade, item, {.myself = true})
            .object.Add<OwnItemController>(item);
}

// Attaches no controller, so there are no actions to equip the item or change its gems. The suit
// is determined from the owner's equipment, not from that of the signed-in player.
void ShowItemOfPlayer(App& app, const LookItem& item, const StructUser& owner) {
    const auto facade = ToLookFacade(app.Get<Tables>(), item, false, GetMyLevel(app));
    if (!facade) return;
    AlertLookItemInfoAndProgress(
        app, *facade, item,
        {.attrsWithGem = true, .suit = GetSuitActiveAndLevel(item, owner.equipLook)})
        .OnGemCommand = [&app](const std::string& link) {
        const auto command = ReadGemCommand(app, link);
        // Commands to unlock slots or insert a gem have gem 0 and are ignored here.
        if (command && command->gem > 0) ShowGemDetailOnly(app, command->gem);
    };
}

// Describes the gem for the active loadout. If the gem has no description, no alert is opened.
void ShowMyGem(App& app, const LookItem& gem) {
    if (const auto facade = ToGemFacade(app.Get<Tables>(), gem, GetActiveLoadout(app)))
        AlertProgressGem(app, *facade, gem);
}
