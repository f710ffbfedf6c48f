#include "game/home/view/SettingsRows.h"

#include "engine/screen/canvas/ScrollView.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

static constexpr float rowHeight = 7;  // in layout units

static Rect& AddScrollContent(Rect& page) {
    const UiKit& ui = page.app.Get<UiKit>();
    Rect& window = page.AddChild("scroll").setTransform(ui.screenWidth, page.size.y, -ui.xPad(), 0);
    Rect& content = window.Add<ScrollView>().content;
    content.size = {ui.screenWidth, page.size.y};
    return content;
}

SettingsRows::SettingsRows(Rect& page)
    : ui(page.app.Get<UiKit>()), content(AddScrollContent(page)) {}

Rect& SettingsRows::AddRow(const char* name, const char* text, Align align) {
    if (!card) {
        card = &content.AddChild("group").setTransform(ui.Dp(43), 0, ui.Dp(2) + ui.xPad(),
                                                       ui.Dp(nextRowTop));
        ui.Card(*card);
    }
    Rect& row = card->AddChild(name).Place(43, rowHeight, 0, rowCount * rowHeight);
    if (rowCount > 0)
        row.AddChild("line")
            .setTransform(ui.Dp(39), ui.lineHeight, ui.Dp(2), 0)
            .Add<Image>("", UiKit::gray);
    const bool isCentred = align == Align::Centre;
    row.AddChild("text")
        .Place(isCentred ? 43 : 30, rowHeight, isCentred ? 0 : 2, 0)
        .Add<Label>(text, ui.Font(15, UiKit::black, align));
    ++rowCount;
    card->setHeight(ui.Dp(rowCount * rowHeight));
    const float bottom = ui.Dp(nextRowTop + rowCount * rowHeight + 10);
    content.size.y = std::max(content.size.y, bottom);
    return row;
}

void SettingsRows::EndRowGroup() {
    nextRowTop += rowCount * rowHeight + 1;
    rowCount = 0;
    card = nullptr;
}

Rect& SettingsRows::AddButton(const char* name, const char* text, std::function<void()> callback) {
    Rect& row = AddRow(name, text, Align::Left);
    row.AddChild("arrow").Place(5, 5, 37, 1).Add<Image>("arrow");
    OneClickRx(row, [callback = std::move(callback)] { callback(); });
    return row;
}

void SettingsRows::AddCentredButton(const char* name, const char* text,
                                    std::function<void()> callback) {
    OneClickRx(AddRow(name, text, Align::Centre), [callback = std::move(callback)] { callback(); });
}

namespace {

class Switch : public Component {
public:
    Switch(Object& object, std::function<bool()> isOn)
        : Component(object), isOn(std::move(isOn)), image(GetOrAddRect(object).Add<Image>()) {
        Update();
    }
    void Update() override { image.picture = isOn() ? "switchOn" : "switchOff"; }

    const std::function<bool()> isOn;

private:
    Image& image;
};

}  // namespace

void SettingsRows::AddSwitch(const char* name, const char* text, std::function<bool()> isOn,
                             std::function<void(bool)> onChange) {
    Rect& knob = AddRow(name, text, Align::Left).AddChild("Switch").Place(5, 3, 36, 2);
    const auto& toggle = knob.Add<Switch>(std::move(isOn));
    knob.onClick = [&toggle, turn = std::move(onChange)] {
        turn(!toggle.isOn());
        // after the change, so that turning sounds on is already audible
        PlaySFX(toggle.app, "tap");
    };
}

Rect& SettingsRows::AddSettingsText(const char* name, const std::string& text) {
    Rect& row = content.AddChild(name).setTransform(ui.screenWidth, ui.Dp(rowHeight), 0,
                                                    ui.Dp(nextRowTop - 1));
    row.Add<Label>(text, ui.Font(10, UiKit::faded, Align::Centre));
    return row;
}
