#pragma once
#include "engine/screen/canvas/ScrollView.h"

// Fetches a long list page by page, each when the end of what is there comes near: one at a time. A
// page that fails is asked for again once the player moves the list. In place of the first one,
// they see that it is on its way or, where it fails, a button that tries again.
//
//     pager = &list.object.Add<Pager>(ui.Dp(20), [this](int page) { return Load(page); });
//     pager->Restart();
class Pager : public Component {
public:
    enum class PageResult { More, Last, Failed };
    using Load = std::function<Task<PageResult>(int page)>;  // pages count from 0

    Pager(Object& object, float preloadDistance,
          Load load);  // beside a ScrollView; `ahead` in pixels

    void Restart();  // from the first page; what is still on its way no longer counts

private:
    void LoadIfNearEnd();
    Task<> Fetch();
    bool IsEmpty() const;
    void Clear();

    ScrollView& scroll;
    const float ahead;
    const Load load;
    WeakRef<Rect> placeholder;  // in place of the first page
    int page = 0, generation = 0;
    bool isLoading = false, hasEnded = true;
    double notBefore = 0;
};
