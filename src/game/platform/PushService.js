// The browser's service for notifications while the game is closed. See BrowserPushBinding.cpp.
addToLibrary({
    // subscription: the latest one, until the program takes it. tapped: the same for the target of the notification
    // that the player has tapped. answer: the player's answer whether the game may notify them. ended: the end of
    // the previous subscription. The last two are promises.
    $push: "{subscription: null, tapped: null, answer: null, ended: null}",

    InitPush__deps: ["$push"],
    InitPush: async () => {
        if (!window.PushManager) return;
        let worker;
        try {
            worker = await navigator.serviceWorker.register("serviceWorker.js");
        } catch {
            return;  // the browser does not trust the server's certificate; `ready` below stays pending
        }
        // Players who see the game no longer need its notifications.
        const closeNotifications = async () => {
            if (!document.hidden) for (const notification of await worker.getNotifications()) notification.close();
        };
        document.addEventListener("visibilitychange", closeNotifications);
        closeNotifications();
        // serviceWorker.js stores what the player has tapped, sometimes only after the page is visible again. If the
        // phone has taken away the graphics memory, index.html loads the page again, which then finds it.
        setInterval(async () => {
            if (document.hidden || Module.canvas.getContext("webgl2").isContextLost()) return;
            const tapped = await caches.match("tapped");
            if (!tapped) return;
            await caches.delete("notifications");
            push.tapped = await tapped.text();
        }, 1000);
    },

    IsPushAllowed: () => Boolean(window.PushManager && window.Notification?.permission == "granted"),

    // Asks at the next touch, because browsers ignore the question otherwise. The game asks only once, even if the
    // player does not answer.
    $askForPush__deps: ["$push"],
    $askForPush: () => push.answer ??= new Promise(resolve => {
        const waiting = new AbortController();
        const ask = () => {
            waiting.abort();
            if (localStorage.hasAskedForPush) return;
            resolve(Notification.requestPermission());
            localStorage.hasAskedForPush = true;  // fails if the storage is full
        };
        for (const end of ["touchend", "mouseup"]) addEventListener(end, ask, {signal: waiting.signal});
    }),

    SubscribeToPush__deps: ["$push", "$askForPush"],
    SubscribeToPush: async serverKey => {
        const options = {userVisibleOnly: true, applicationServerKey: UTF8ToString(serverKey)};
        if (!window.PushManager || !navigator.serviceWorker) return;
        const {pushManager} = await navigator.serviceWorker.ready;
        if (Notification.permission == "default") await askForPush();
        if (Notification.permission != "granted") return;  // subscribe() would ask the player again
        await push.ended;
        try {
            push.subscription = await pushManager.subscribe(options).catch(async () => {
                // The subscription may be for an older key of the server.
                await (await pushManager.getSubscription()).unsubscribe();
                return pushManager.subscribe(options);
            });
        } catch {}  // the browser cannot reach its push service
    },

    // Returns the new subscription as JSON, but only once. The caller must free the text.
    TakePushSubscription__deps: ["$push", "$stringToNewUTF8"],
    TakePushSubscription: () => {
        const {subscription} = push;
        push.subscription = null;
        return subscription ? stringToNewUTF8(JSON.stringify(subscription)) : 0;
    },

    UnsubscribeFromPush__deps: ["$push"],
    UnsubscribeFromPush: () => {
        push.ended = navigator.serviceWorker?.getRegistration()
            .then(worker => worker?.pushManager?.getSubscription())
            .then(subscription => subscription?.unsubscribe())
            .catch(() => {});
    },

    // Returns the target of the notification that the player has tapped, but only once. The caller must free it.
    TakeTappedNotification__deps: ["$push", "$stringToNewUTF8"],
    TakeTappedNotification: () => {
        const {tapped} = push;
        push.tapped = null;
        return tapped ? stringToNewUTF8(tapped) : 0;
    },
});
