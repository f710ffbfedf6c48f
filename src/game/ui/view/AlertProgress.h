#pragma once
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"
#include "game/ui/view/AlertDetails.h"

// All about a piece of equipment or a gem, and how far it is to the next level or whole gem.
struct ItemAlertOptions;
class AlertProgress : public AlertDetails {
public:
    using AlertDetails::AlertDetails;
    void Start() override;

    LookItem lookItem;
    bool myself = false;  // it belongs to the player who looks at it

    void SetTexts(const LookFacade& lookFacade, const ItemAlertOptions& info);  // of the piece
    // Shows the texts anew after they have changed; returns how many values there are.
    int RefreshContent();

private:
    void ShowProgress();
    std::string Story() const;
};

// Of a player's piece. `fromCell`: the line about its suit says whether that is active.
struct ItemAlertOptions {
    bool attrsWithGem = false, myself = false, fromCell = true;
    SuitState suit{};
    std::string buttonText = "好";
};
AlertProgress& AlertLookItemInfoAndProgress(App& app, const LookFacade& lookFacade,
                                            const LookItem& lookItem,
                                            const ItemAlertOptions& info = {});
AlertProgress& AlertProgressGem(App& app, const GemFacade& gemFacade, const LookItem& lookItem);
