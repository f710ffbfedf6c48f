#include "game/chat/view/ChatBubble.h"

#include "engine/core/WallClock.h"
#include "engine/screen/Window.h"
#include "game/account/MessageDisplay.h"
#include "game/chat/ConversationId.h"
#include "game/chat/MessageTexts.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"

bool IsMine(App& app, const ChatMessage& message) {
    const Data& data = app.Get<Data>();
    return data.me && message.sendID == std::to_string(data.MyUserId());
}

bool ShowsSenderName(App& app, const ChatMessage& message) {
    return !message.groupID.empty() && !IsMine(app, message);
}

ChatBubble::ChatBubble(Object& object, ChatList& list)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      list(list),
      photo(rect.AddChild("head").Add<Image>()),
      senderName(rect.AddChild("senderName").Add<Label>("", ui.Font(13))),
      bubble(rect.AddChild("holder").Add<Image>()),
      content(bubble.rect.AddChild("content").Add<Label>("", ui.Font(15))),
      time(rect.AddChild("time").Add<Label>("", ui.Font(10, UiKit::no))),
      sendingStateIcon(rect.AddChild("loading").Add<Image>()),
      button(rect.AddChild("textButton").Place(12, 4, 0, 0)),
      buttonText(ui.Button(button, "", ButtonType::Blue)) {
    rect.size.x = ui.screenWidth;
    photo.cornerRadius = ui.Dp(2.5f);
    content.usesMarkup = false;
    bubble.cornerRadius = ui.Dp(2);
    bubble.rect.onDown = [this] { StartLongPress(); };
    bubble.rect.onUp = bubble.rect.onExit = [this] { CancelLongPress(); };
    bubble.rect.onClick = [this] {
        if (!hasCopiedText) this->list.messageListTouched.Emit();
    };
    photo.rect.onClick = [this] {
        PlaySFX(app, "tap");
        this->list.profileRequested.Emit(ParsePlayerOrGuildId(message.sendID));
    };
    sendingStateIcon.rect.onClick = [this] { this->list.resendRequested.Emit(message); };
    OneClickRx(button, [this] {
        if (IsInvitation(message) && !IsMine(app, message))
            this->list.joinTeamRequested.Emit(message);
    });
}

void ChatBubble::UpdateContent(const ChatRow& row) {
    message = row.message;
    const bool isSystemMessage = IsSystemMessage(message), isMine = IsMine(app, message);
    for (Rect* part : {&photo.rect, &bubble.rect, &time.rect}) part->SetVisible(!isSystemMessage);
    senderName.rect.SetVisible(!isSystemMessage && ShowsSenderName(app, message));
    sendingStateIcon.rect.SetVisible(!isSystemMessage && isMine &&
                                     message.status != MessageStatus::Sent);
    button.SetVisible(isSystemMessage || IsInvitation(message));
    if (isSystemMessage) return ShowSystemMessage();
    // ArrangeBubble must come first: it sets the width to which ShowMessageContent cuts long names.
    ArrangeBubble(isMine, row.textSize);
    ShowMessageContent(isMine);
    if (IsInvitation(message)) ShowInvitation(isMine);
    if (isMine) ShowSendingState();
}

void ChatBubble::ShowSystemMessage() {
    buttonText.text = GetMessageText(message);
    buttonText.style = ui.Font(12, UiKit::black, Align::Centre);
    button.object.Find<UiButton>()->SetTypeButton(ButtonType::Gray);
    const float width = buttonText.GetTextSize().x + ui.Dp(4);
    button.setTransform(width, ui.Dp(4), (ui.screenWidth - width) / 2, ui.Dp(2));
}

void ChatBubble::ShowMessageContent(bool isMine) {
    LoadUrlAndInto(photo, message.senderFaceUrl, ImageType::s256Square);
    ShowPlayerName(senderName, message.senderNickname);
    content.text = GetMessageText(message);
    content.style.color = isMine ? UiKit::white : UiKit::black;
    bubble.color = isMine ? UiKit::blue : UiKit::white;
    time.text = TimestampToString(std::to_string(message.createTime), app.Get<WallClock>().Now());
    time.style.align = isMine ? Align::Right : Align::Left;
}

float ChatBubble::GetBubbleTop() const { return ui.Dp(ShowsSenderName(app, message) ? 3.5f : 1); }

void ChatBubble::ArrangeBubble(bool isMine, glm::vec2 textSize) {
    const float side = ui.xPad(), top = GetBubbleTop();
    const float width = textSize.x + ui.Dp(4), height = textSize.y + ui.Dp(2);
    const float left = isMine ? ui.screenWidth - ui.Dp(8) - side - width : ui.Dp(8) + side;
    const float photoLeft = isMine ? ui.screenWidth - ui.Dp(7) - side : ui.Dp(2) + side;
    photo.rect.setTransform(ui.Dp(5), ui.Dp(5), photoLeft, ui.Dp(1));
    senderName.rect.setTransform(ui.Dp(15), ui.Dp(3), ui.Dp(9) + side, 0);
    bubble.rect.setTransform(width, height, left, top);
    const float textHeight = IsInvitation(message) ? ui.Dp(3) : textSize.y;
    content.rect.setTransform(textSize.x, textHeight, ui.Dp(2), ui.Dp(1));
    time.rect.setTransform(ui.Dp(10), ui.Dp(2), isMine ? left + width - ui.Dp(10) : left,
                           top + height);
    sendingStateIcon.rect.setTransform(ui.Dp(3), ui.Dp(3), left - ui.Dp(4),
                                       top + height / 2 - ui.Dp(1.5f));
}

void ChatBubble::ShowInvitation(bool isMine) {
    buttonText.text = isMine ? "已发起" : "加入";
    buttonText.style = ui.Font(15, isMine ? UiKit::no : UiKit::white, Align::Centre, true);
    button.object.Find<UiButton>()->SetTypeButton(isMine ? ButtonType::Gray : ButtonType::Blue);
    const float left = isMine ? ui.screenWidth - ui.xPad() - ui.Dp(22) : ui.Dp(10) + ui.xPad();
    button.setTransform(ui.Dp(12), ui.Dp(4), left, GetBubbleTop() + ui.Dp(4.5f));
}

void ChatBubble::ShowSendingState() {
    const bool hasFailed = message.status == MessageStatus::Failed;
    sendingStateIcon.picture = hasFailed ? "error" : "loading";
    if (hasFailed) sendingStateIcon.rect.rotation = 0;
}

void ChatBubble::Update() {
    if (message.status == MessageStatus::Sending)
        sendingStateIcon.rect.rotation = -360 * float(std::fmod(app.loop.clock.realTime, 1));
}

void ChatBubble::StartLongPress() {
    hasCopiedText = false;
    longPressTimer = app.loop.Delay(*this, 0.3, [this] {
        hasCopiedText = true;
        app.Get<Window>().SetClipboard(content.text);
        ToastPlayer(app, "复制好了！");
    });
}

void ChatBubble::CancelLongPress() { app.loop.Stop(longPressTimer); }
