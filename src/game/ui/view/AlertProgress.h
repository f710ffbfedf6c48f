#pragma once
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"
#include "game/ui/view/AlertDetails.h"

struct ItemAlertOptions;

// Describes an item or a gem. The progress bar shows how many copies the player has collected for
// the item's next level, or how many fragments for the next gem.
class AlertProgress : public AlertDetails {
public:
    using AlertDetails::AlertDetails;
    void Start() override;

    LookItem lookItem;
    bool myself = false;  // true: the layout has space for empty gem slots

    // Sets the names and values of the item's attributes.
    void SetTexts(const LookFacade& lookFacade, const ItemAlertOptions& info);
    int RefreshContent();  // shows changed texts and returns the number of attribute lines

private:
    void AddItemProgressBar();
    // Returns the text below the attributes.
    std::string Story() const;
};

struct ItemAlertOptions {
    bool attrsWithGem = false;
    bool myself = false;         // false: the item belongs to another player
    bool showsSuitState = true;  // whether the alert says if the item's suit is active
    SuitState suit{};
    std::string buttonText = "好";
};
AlertProgress& AlertLookItemInfoAndProgress(App& app, const LookFacade& lookFacade,
                                            const LookItem& lookItem,
                                            const ItemAlertOptions& info = {});
AlertProgress& AlertProgressGem(App& app, const GemFacade& gemFacade, const LookItem& lookItem);
