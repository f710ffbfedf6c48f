#include "game/ui/view/TabLayout.h"

#include "game/ui/view/OneClick.h"
#include "game/ui/view/UiKit.h"

TabLayout::TabLayout(Object& object, const std::vector<std::string>& titles)
    : Component(object), tabBar(GetOrAddRect(object)) {
    tabBar.Add<Image>("corner", UiKit::gray);
    SetTabTitles(titles);
    currentTab.Watch(*this, [this](int) { UpdateTabColors(); });
}

void TabLayout::SetTabTitles(const std::vector<std::string>& titles) {
    for (const Tab& old : tabs) old.rect.object.Destroy();
    tabs.clear();
    const auto& ui = app.Get<UiKit>();
    for (int i = 0; i < int(titles.size()); ++i) {
        Rect& tab = tabBar.AddChild("tabItem");
        auto& background = tab.Add<Image>("corner");
        auto& title = tab.Add<Label>(titles[i], ui.Font(15, {}, Align::Centre));
        title.shrinksToFit = true;
        tabs.push_back({tab, background, title});
        OneClickRx(tab, [this, i] { SetCurrentTab(i); });
    }
    ArrangeTabs();
    UpdateTabColors();
}

void TabLayout::LateUpdate() {
    if (tabBar.size != lastArrangedSize) ArrangeTabs();
}

void TabLayout::ArrangeTabs() {
    lastArrangedSize = tabBar.size;
    const float margin = app.Get<UiKit>().Dp(0.5f);
    const glm::vec2 room = tabBar.size - 2 * margin;
    for (int i = 0; i < int(tabs.size()); ++i) {
        const float width = room.x / float(tabs.size());
        tabs[i].rect.setTransform(width, room.y, margin + width * float(i), margin);
    }
}

void TabLayout::UpdateTabColors() const {
    for (int i = 0; i < int(tabs.size()); ++i) {
        const bool isSelected = i == currentTab.Get();
        tabs[i].background.color = isSelected ? UiKit::white : UiKit::gray;
        tabs[i].title.style.color = isSelected ? UiKit::black : UiKit::no;
        tabs[i].title.style.bold = isSelected;
    }
}
