#include "game/ui/view/AlertProgress.h"

#include "game/data/Quality.h"
#include "game/data/Tables.h"
#include "game/ui/view/TextOutline.h"

void AlertProgress::Start() {
    AlertDetails::Start();
    AddItemProgressBar();
    RefreshContent();
}

void AlertProgress::AddItemProgressBar() {
    const bool isGem = lookItem.IsGem();
    const LookLevel level = isGem ? LookLevel{0, lookItem.count % 100, 100}
                                  : CountToLevel(lookItem.count, lookItem.quality);
    const bool isFull = level.maxCount == 0;
    std::string progress = std::to_string(level.collectedCopies);
    if (!isFull) progress += " / " + std::to_string(level.maxCount);

    Rect& bar = holder.AddChild("progressHolder").Place(20, 2, 11.5f, 18);
    bar.Add<Image>("", UiKit::gray).cornerRadius = bar.size.y / 2;
    const float fraction = isFull ? 1 : float(level.collectedCopies) / float(level.maxCount);
    auto& current = bar.AddChild("progressCurrent").Place(20, 2, 0, 0).Add<Image>("", UiKit::blue);
    current.cornerRadius = bar.size.y / 2;
    current.fillMode = Image::FillMode::FromLeft;
    current.fillAmount = fraction;
    AddWhiteOutline(bar.AddChild("progressText")
                        .Place(20, 2, 0, 0)
                        .Add<Label>(progress, ui.Font(13, UiKit::title, Align::Centre, true)));
}

int AlertProgress::RefreshContent() {
    const int gems = GetGemsDisplayCount(lookItem, myself);
    const bool isWide = !lookItem.IsGem() && (gems == 4 || gems > 6);
    AttributeColumnLayout columns = {.x = 11, .namesColumnWidth = 16, .valuesColumnWidth = 12};
    if (isWide) columns = {.x = 9, .namesColumnWidth = 16, .valuesColumnWidth = 16};
    if (lookItem.IsGem()) columns = {.x = 15, .namesColumnWidth = 12, .valuesColumnWidth = 12};
    columns.top = 22;
    columns.line = 3.2f;
    columns.lineSpacing = 0.6f;
    columns.namesColumnIndent = 1.5f;
    const int lines = ShowAttributeColumns(columns);

    const float storyTop = 23.5f + columns.line * float(lines);
    float y = SetStory(Story(), storyTop);
    // On a 16:9 screen, a dialog with many lines only fits with less space above the story.
    constexpr float maxSavedSpace = 3;
    const float maxHeight = ui.screenHeight / ui.Dp(1) - 2;
    const float savedSpace = std::clamp(y + 9 - maxHeight, 0.0f, maxSavedSpace);
    if (savedSpace > 0) y = SetStory(Story(), storyTop - savedSpace);
    button->Place(15, 5, 14, y);
    SetHeight(y + 9);
    return lines;
}

void AlertProgress::SetTexts(const LookFacade& lookFacade, const ItemAlertOptions& info) {
    const auto& attributes =
        info.attrsWithGem ? lookFacade.attributesAndGems : lookFacade.attributes;
    stringContent = attributes.attributeNames;
    textContentValue = attributes.attributeValues;
    const AttrsWrapper::TextColumns suit =
        GetSuitEffectAttrSpan(app.Get<Tables>(), lookItem, info.suit, info.showsSuitState);
    if (suit.attributeNames.empty() || suit.attributeValues.empty()) return;
    stringContent = suit.attributeNames + "\n" + stringContent;
    textContentValue = suit.attributeValues + "\n" + textContentValue;
}

std::string AlertProgress::Story() const {
    const bool hasStory = !textStory.empty() && textStory != "0";
    std::string text = hasStory ? "＊" + textStory : "";
    std::string more;
    if (lookItem.IsGem())
        more = "＊每 100 个碎片合成 1 颗宝石，在装备上镶嵌宝石将提供额外属性。";
    else if (quality == Quality::Epic || quality == Quality::Legendary)
        more = "＊装备属性随你的等级成长。";
    return text.empty() || more.empty() ? text + more : text + "\n" + more;
}

AlertProgress& AlertLookItemInfoAndProgress(App& app, const LookFacade& lookFacade,
                                            const LookItem& lookItem,
                                            const ItemAlertOptions& info) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.showCloseButton = true;
    alert.stringTitle = lookFacade.title + "（" + std::to_string(lookFacade.level) + " 级）";
    alert.stringButton = info.buttonText;
    alert.stringImage = lookFacade.imageUri;
    alert.lookItem = lookItem;
    alert.quality = lookFacade.quality;
    alert.textStory = lookFacade.story;
    alert.myself = info.myself;
    alert.SetTexts(lookFacade, info);
    return alert;
}

AlertProgress& AlertProgressGem(App& app, const GemFacade& gemFacade, const LookItem& lookItem) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.showCloseButton = true;
    alert.stringTitle =
        gemFacade.title + "（" + std::to_string(GemCntPrecise(gemFacade.unusedGemCount)) + " 颗）";
    alert.stringButton = "好";
    alert.stringImage = gemFacade.imageUri;
    alert.lookItem = lookItem;
    alert.quality = gemFacade.quality;
    alert.textStory = gemFacade.story;
    alert.stringContent = gemFacade.attributes.attributeNames;
    alert.textContentValue = gemFacade.attributes.attributeValues;
    return alert;
}
