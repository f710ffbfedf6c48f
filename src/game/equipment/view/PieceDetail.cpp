#include "game/equipment/view/PieceDetail.h"

#include "game/account/Account.h"
#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/Progress.h"
#include "game/equipment/Comparison.h"
#include "game/equipment/EquipmentActions.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/equipment/Inventory.h"
#include "game/equipment/view/AlertGem4Replace.h"
#include "game/equipment/view/AlertGemsSelector.h"
#include "game/store/Prices.h"
#include "game/store/view/MoonDust.h"
#include "game/ui/GetNumbers.h"
#include "game/ui/view/AlertProgress.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/WeakCallback.h"

static int Scheme(const App& app) { return app.Get<Data>().account.Get().itemScheme.scheme; }

// Opens an alert about a single gem, as it is used in a gem slot.
static AlertGem4Replace* ShowOneGem(App& app, int id) {
    const auto& tables = app.Get<Tables>();
    const GemItem one{id, unitsPerGem, unitsPerGem, unitsPerGem, unitsPerGem};
    const auto gem = ToLookItem(tables, one);
    const auto facade = gem ? ToGemFacade(tables, *gem, ItemSchemeMin) : std::nullopt;
    if (!facade) return nullptr;
    auto& alert = Open<AlertGem4Replace>(app, "AlertGem4Replace");
    alert.stringTitle = facade->title;
    alert.stringImage = facade->imageUri;
    alert.quality = facade->quality;
    alert.stringContent = facade->attributes.keys;
    alert.textContentValue = facade->attributes.values;
    alert.textStory = facade->story;
    return &alert;
}

static void ShowGemDetailOnly(App& app, int id) {
    AlertGem4Replace* alert = ShowOneGem(app, id);
    if (!alert) return;
    alert->detailMode = true;
    alert->textButtonReInlay = "好";
    alert->OnClickReInlay = [alert] { alert->Dismiss(); };
}

// The action for a link in the row of gems that the player has tapped. While the player searches
// for a battle, there is none, because gems cannot be changed.
struct GemCommand {
    bool unlocks = false, adds = false;
    int gem = 0, gemSlot = 0;  // the tapped gem and its slot
};
static std::optional<GemCommand> ReadGemCommand(const App& app, const std::string& link) {
    if (!CheckCanChange(app, "宝石")) return {};
    if (link == CommandUnlock) return GemCommand{.unlocks = true};
    if (link == CommandAddGem) return GemCommand{.adds = true};
    const std::vector<int> numbers = GetNumbers(link);
    if (link.starts_with(CommandGemID) && numbers.size() == 2)
        return GemCommand{.gem = numbers[0], .gemSlot = numbers[1]};
    app.log.LogError("Invalid LinkId: " + link);
    return {};
}

namespace {

// Belongs to the alert about an item of the signed-in player. Adds the actions that only the owner
// has, and updates the texts when the item changes.
class OwnItemController : public Component {
public:
    OwnItemController(Object& object, const LookItem& piece);
    void Start() override;

private:
    const LookItem* Find() const;  // the current state of the item
    bool IsWorn() const;
    void SetTexts();
    void ToggleEquipped();

    void HandleGemCommand(const GemCommand& command);
    void AskToUnlock();
    Task<> UnLockLookSlot(Price price);
    void ChooseGem(std::optional<int> place);
    Task<> Inlay(WeakRef<AlertGemsSelector> selector, int gem, std::optional<int> place);
    void ShowGem(int gem, int place);
    Task<> TryUnInlayGem(int place);

    Data& data;
    const Tables& tables;
    AlertProgress& alert;
    const int id;
    const ItemType type;
};

OwnItemController::OwnItemController(Object& object, const LookItem& piece)
    : Component(object),
      data(app.Get<Data>()),
      tables(app.Get<Tables>()),
      alert(*object.Find<AlertProgress>()),
      id(piece.id),
      type(piece.typeItem) {
    const bool staysOn = IsWorn() && type == ItemType::WEAPON;
    alert.stringButton = staysOn ? "好" : IsWorn() ? "卸下" : "装备";
    alert.OnClick = [this] { ToggleEquipped(); };
    alert.OnGemCommand = [this](const std::string& link) {
        if (const auto command = ReadGemCommand(app, link)) HandleGemCommand(*command);
    };
    SetTexts();
}

void OwnItemController::Start() {
    data.account.Watch(*this, &StructMe::item, [this](const auto&) {
        SetTexts();
        alert.RefreshContent();
    });
}

bool OwnItemController::IsWorn() const {
    const std::optional<LookItem>& worn = data.me->equipLook[int(type)];
    return worn && worn->id == id;
}

const LookItem* OwnItemController::Find() const {
    return data.me ? FindOwnedItem(*data.me, {.id = id, .typeItem = type}) : nullptr;
}

// An item that is not equipped is compared with the equipped one.
void OwnItemController::SetTexts() {
    const LookItem* piece = Find();
    auto facade = piece ? ToLookFacade(tables, *piece, true, GetMyLevel(app)) : std::nullopt;
    if (!facade) return;
    alert.lookItem = *piece;
    alert.textContentChange.clear();
    const SuitState suit =
        GetSuitActiveAndLevel(*piece, data.me->equipLook, &data.me->itemLook.Get());
    if (!IsWorn()) {
        const Comparison comparison = Compare(tables, *piece, data.me->equipLook, GetMyLevel(app));
        const AttrsWrapper::Span gems = GetGemSpanDesc(*piece, true);
        facade->attributesAndGems = {comparison.keys + "\n" + gems.keys,
                                     comparison.values + "\n" + gems.values};
        alert.textContentChange = (suit.level ? "\n" : "") + comparison.changes;
    }
    alert.SetTexts(*facade, {.attrsWithGem = true, .myself = true, .suit = suit});
}

void OwnItemController::ToggleEquipped() {
    IsWorn() ? UnequipItem(app, type) : EquipItem(app, id, type);
}

// --- the item's gems

void OwnItemController::HandleGemCommand(const GemCommand& command) {
    if (command.unlocks) return AskToUnlock();
    if (command.adds) return ChooseGem({});
    ShowGem(command.gem, command.gemSlot);
}

void OwnItemController::AskToUnlock() {
    const Price price = GetGemSlotUnlockPrice(alert.lookItem.quality);
    auto& question = ShowAlert(app, "要解锁这件装备的宝石槽吗？");
    question.stringButton = GetRichTextByMoneyType(price.type) + std::to_string(price.amount);
    question.OnClick =
        WeakCallback(*this, [this, price] { app.loop.Run(*this, UnLockLookSlot(price)); });
}

Task<> OwnItemController::UnLockLookSlot(Price price) {
    const bool isMoon = price.type == MoneyType::Moon;
    if ((isMoon ? data.me->moon : data.me->star) < price.amount) {
        if (isMoon)
            Open<MoonDust>(app, "MoonDust");
        else
            ToastPlayer(app, "<sprite name=\"star\">星尘不够……");
        co_return;
    }
    const LoadingOverlay waits(app);
    const Response<> unlocked =
        co_await app.Get<Account>().Execute<GemSlotsUnlockRequest>(id, int(type));
    ToastPlayer(app, unlocked ? "宝石槽已解锁" : "解锁失败");
}

// Lets the player choose a gem for this slot, or for the first free slot.
void OwnItemController::ChooseGem(std::optional<int> place) {
    const auto& gems = alert.lookItem.attachGems;
    const int old = place && *place < std::ssize(gems) ? gems[*place] : 0;
    std::vector<GemFacade> choice;
    for (const LookItem& gem :
         GetUnusedGems(tables, data.account.Get().gems, Scheme(app), unitsPerGem))
        if (gem.id != old)
            if (auto facade = ToGemFacade(tables, gem, Scheme(app)))
                choice.push_back(std::move(*facade));
    if (choice.empty()) return ToastPlayer(app, "没有可以镶嵌的宝石……");

    auto& selector = Open<AlertGemsSelector>(app, "AlertGemsSelector");
    selector.title = old > 0 ? "重新镶嵌宝石" : "镶嵌宝石";
    selector.gems = std::move(choice);
    selector.OnItemClick = WeakCallback(*this, [this, &selector, place](const GemFacade& gem) {
        app.loop.Run(*this, Inlay(selector, gem.id, place));
    });
}

Task<> OwnItemController::Inlay(WeakRef<AlertGemsSelector> selector, int gem,
                                std::optional<int> place) {
    const LoadingOverlay waits(app);
    const Response<> done = co_await InlayGem(app, id, type, gem, place);
    ToastPlayer(app, done ? "镶嵌好了！" : "镶嵌遇到了一些问题……");
    // Also close the selector if the game server did not respond: the gem may be in the slot, and
    // another tap would insert a second one.
    if ((done || done.status == RequestStatus::NoResponse) && selector) selector->Dismiss();
}

void OwnItemController::ShowGem(int gem, int place) {
    AlertGem4Replace* shown = ShowOneGem(app, gem);
    if (!shown) return;
    shown->textButtonUnInlay = "卸下";
    shown->textButtonReInlay = "重新镶嵌";
    shown->OnClickUnInlay = WeakCallback(*this, [this, shown, place] {
        app.loop.Run(*this, TryUnInlayGem(place));
        shown->Dismiss();
    });
    shown->OnClickReInlay = WeakCallback(*this, [this, shown, place] {
        ChooseGem(place);
        shown->Dismiss();
    });
}

Task<> OwnItemController::TryUnInlayGem(int place) {
    const LoadingOverlay waits(app);
    const Response<> done = co_await UnInlayGem(app, id, type, place);
    ToastPlayer(app, done ? "卸下了！" : "卸下遇到了一些问题……");
}

}  // namespace

void ShowMyPiece(App& app, const LookItem& piece) {
    if (const auto facade = ToLookFacade(app.Get<Tables>(), piece, true, GetMyLevel(app)))
        AlertLookItemInfoAndProgress(app, *facade, piece, {.myself = true})
            .object.Add<OwnItemController>(piece);
}

void ShowPieceOf(App& app, const LookItem& piece, const StructUser& owner) {
    const auto facade = ToLookFacade(app.Get<Tables>(), piece, false, GetMyLevel(app));
    if (!facade) return;
    AlertLookItemInfoAndProgress(
        app, *facade, piece,
        {.attrsWithGem = true, .suit = GetSuitActiveAndLevel(piece, owner.equipLook)})
        .OnGemCommand = [&app](const std::string& link) {
        const auto command = ReadGemCommand(app, link);
        if (command && command->gem > 0) ShowGemDetailOnly(app, command->gem);
    };
}

void ShowMyGem(App& app, const LookItem& gem) {
    if (const auto facade = ToGemFacade(app.Get<Tables>(), gem, Scheme(app)))
        AlertProgressGem(app, *facade, gem);
}
