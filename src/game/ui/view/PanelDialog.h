#pragma once
#include "game/ui/view/Dialog.h"

// A dialog that contains a list. Callers fill the list right after opening the dialog, because
// Start shows it later.
//
//     auto& panel = Open<PanelDialog<GiftList>>(app, "Gifts", 60);
//     panel.list.tableData = gifts;
template <class List>
class PanelDialog : public Dialog {
public:
    PanelDialog(Object& object, float height)
        : Dialog(object),
          list(holder.AddChild("list").Place(43, height, 0, 0).template Add<List>()),
          height(height) {}

    void Start() override {
        Open(height);
        list.UpdateContents();
    }

    List& list;

private:
    const float height;  // layout units
};
