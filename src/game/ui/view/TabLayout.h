#pragma once
#include "engine/screen/canvas/Image.h"
#include "engine/screen/canvas/Label.h"

// A bar of equally wide tabs that fills its rectangle. When it opens, the first tab is selected.
class TabLayout : public Component {
public:
    explicit TabLayout(Object& object, const std::vector<std::string>& titles = {});
    void LateUpdate() override;

    void SetTabTitles(const std::vector<std::string>& titles);
    void SetCurrentTab(int index) { currentTab.Set(index); }

    Property<int> currentTab;

private:
    struct Tab {
        Rect& rect;
        Image& background;
        Label& title;
    };
    void ArrangeTabs();
    void UpdateTabColors() const;

    Rect& tabBar;
    std::vector<Tab> tabs;
    glm::vec2 lastArrangedSize{0};
};
