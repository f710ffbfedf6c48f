#pragma once
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"
#include "game/ui/view/AlertDetails.h"

struct ItemAlertOptions;

// The progress bar shows how many copies are missing until the item's next level, or how many
// fragments until the next whole gem.
class AlertProgress : public AlertDetails {  // describes an item or a gem, with a progress bar
public:
    using AlertDetails::AlertDetails;
    void Start() override;

    LookItem lookItem;    // the item or gem that is described
    bool myself = false;  // true: the item belongs to the signed-in player

    // Sets the names and values of the item's attributes.
    void SetTexts(const LookFacade& lookFacade, const ItemAlertOptions& info);
    int RefreshContent();  // shows changed texts and returns the number of attributes

private:
    void AddItemProgressBar();
    // Returns the item's story, and a hint about how gems are made or how the item gets stronger.
    std::string Story() const;
};

// Options for an alert about a player's item.
struct ItemAlertOptions {
    bool attrsWithGem = false;   // true: the attributes include those of its gems
    bool myself = false;         // true: the item belongs to the signed-in player
    bool showsSuitState = true;  // whether the alert says if the item's suit is active
    SuitState suit{};
    std::string buttonText = "好";
};
// Open an alert that describes an item or a gem. A progress bar shows the copies that the player
// has collected for the item's next level, or the fragments for the next gem.
AlertProgress& AlertLookItemInfoAndProgress(App& app, const LookFacade& lookFacade,
                                            const LookItem& lookItem,
                                            const ItemAlertOptions& info = {});
AlertProgress& AlertProgressGem(App& app, const GemFacade& gemFacade, const LookItem& lookItem);
