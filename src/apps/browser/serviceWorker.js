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

// Shows what the notification is about, in the page that the player has used last, or in a new one. The page finds
// the target in the cache, see PushService.js. An address or a message would not reach it on iPhones that have closed
// the page: they open it again by themselves, and the page only receives messages once it has loaded.
addEventListener("notificationclick", event => {
    const {notification} = event;
    notification.close();
    event.waitUntil((async () => {
        await (await caches.open("notifications")).put("tapped", new Response(notification.tag));
        const [page] = await clients.matchAll({type: "window", includeUncontrolled: true});
        await (page ? page.focus() : clients.openWindow("./"));
    })());
});
