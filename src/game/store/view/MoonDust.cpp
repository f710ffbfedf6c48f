#include "game/data/Data.h"
#include "game/data/StructMe.h"
#include "game/store/PayService.h"
#include "game/store/view/Buying.h"
#include "game/store/view/StoreCell.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/OpenScreens.h"

namespace {

// Sells packs of moon dust, a currency.
struct MoonDust : Dialog {
    using Dialog::Dialog;
    void Start() override;
};

}  // namespace

void MoonDust::Start() {
    Open(40);
    AddTitle("月尘", 2.5f);
    constexpr int columns = 3;
    for (int i = 0; i < StructDream::packCount; ++i)
        holder.AddChild("StoreCell")
            .Place(12.25f, 15, 2 + 13.25f * float(i % columns), 7 + 16 * float(i / columns))
            .Add<StoreCell>(TypeStore::MOON, i);
}

void OpenMoonDustOffers(App& app) {
    if (HasPaymentService(app.Get<Data>()))
        Open<MoonDust>(app, "MoonDust");
    else
        ShowAlert(app, moonDustNotSoldText, "<sprite name=\"moon\">月尘");
}
