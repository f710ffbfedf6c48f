#pragma once
#include "game/equipment/view/AlertGem4Replace.h"
#include "game/equipment/view/AlertGemsSelector.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/AlertProgress.h"
#include "game/ui/view/InputSheet.h"
#include "tests/ui/GamePhone.h"

// Functions that open dialogs with example content, and one that finds an element in them.

class NameSheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override {
        SetUI("昵称", [this] { ++confirmCount; });
        field = &AddField(
            {.characterLimit = 4, .autoFocus = true, .onReturn = [this] { ++confirmCount; }});
    }
    TextField* field = nullptr;
    int confirmCount = 0;
};

class ProfileStorySheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override { SetUI("关于我", 18, {}); }
};

inline void ShowConfirmDialog(App& app) {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringTitle = "标题";
    alert.stringContent = "一";
    alert.stringImage = "star";
}

inline void ShowGemDialog(App& app) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.lookItem = {.count = 250, .typeGem = GemType::DIAMOND};
    alert.stringTitle = "钻石";
    alert.stringImage = "diamond";
    alert.stringContent = "攻击力\n暴击率";
    alert.textContentValue = "30\n2%";
    alert.textStory = "0";
}

inline void ShowCommonItemDialog(App& app) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.lookItem = {.count = 1 << 20, .quality = 1};
    alert.quality = 1;
    alert.stringTitle = "木剑";
    alert.stringImage = "star";
    alert.stringContent = "攻击力";
    alert.textContentValue = "3";
    alert.textStory = "0";
}

inline void ShowItemWithGemsDialog(App& app) {
    ShowCommonItemDialog(app);
    auto& alert = *app.Get<UiKit>().GetCanvas()->object.Children().back()->Find<AlertProgress>();
    alert.lookItem.slotUnlock = true;
    alert.lookItem.attachGems = {1, 2, 3, 5};
}

inline void ShowGemReplacementDialog(App& app) {
    auto& alert = Open<AlertGem4Replace>(app, "AlertGem4Replace");
    alert.stringTitle = "钻石";
    alert.stringImage = "diamond";
    alert.stringContent = alert.textContentValue = "一\n二";
}

inline void ShowGemList(App& app) {
    auto& selector = Open<AlertGemsSelector>(app, "AlertGemsSelector");
    selector.gems.resize(7);
    for (GemFacade& gem : selector.gems) gem.imageUri = "diamond";
}

inline void ShowNameInput(App& app) { Open<NameSheet>(app, "NameSheet"); }
inline void ShowStoryInput(App& app) { Open<ProfileStorySheet>(app, "StorySheet"); }

inline const Rect* Find(const Object& root, std::string_view path) {
    const Object* object = &root;
    while (object && !path.empty()) {
        const std::size_t end = std::min(path.find('/'), path.size());
        object = object->Child(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return object ? object->Find<Rect>() : nullptr;
}
