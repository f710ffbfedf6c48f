// Shows notifications while the game is closed. The browser starts this script for each message from the game
// server (see PushSender.h), and when the player taps a notification. Browsers look for a new version of it
// whenever the page is opened.
addEventListener("install", () => skipWaiting());  // replaces the old version although pages are open

addEventListener("push", event => {
    const {text, target} = event.data.json();
    // Safari withdraws the player's permission if a message does not lead to a notification.
    event.waitUntil(registration.showNotification("澄屿", {
        body: text,
        tag: target,  // replaces an older notification with the same target, without another sound
        icon: "files/icon.png",
        lang: "zh-CN",
    }));
});

// Shows what the notification is about, in the page that the player has used last, or in a new one. Player.js
// receives the target.
addEventListener("notificationclick", event => {
    const {notification} = event;
    notification.close();
    event.waitUntil((async () => {
        const [page] = await clients.matchAll({type: "window", includeUncontrolled: true});
        if (!page) return clients.openWindow("./#open=" + notification.tag);
        page.postMessage(notification.tag);
        await page.focus();
    })());
});
