// Plays a player who allows notifications, closes the game, and taps the next notification.
const {PushService} = require("./pushService.js");

const waitFor = async getValue => {
    for (let attempt = 0; attempt < 1200; ++attempt) {
        const value = await getValue();
        if (value) return value;
        await new Promise(resolve => setTimeout(resolve, 100));
    }
    throw new Error("This has not happened within two minutes: " + getValue);
};

// Answers the page's request for permission, and subscribes it to the notifications. See preparePage.
const allowNotifications = async (page, origin, pushService) => {
    await waitFor(() => page.evaluate("requestPermission.isTouched"));
    await page.browser.send("Browser.setPermission",
        {origin, permission: {name: "notifications"}, setting: "granted"});
    await page.evaluate('requestPermission.answer("granted")');
    const serverKey = await waitFor(() => page.evaluate("subscribe.options.applicationServerKey"));
    await page.evaluate(`subscribe.answer(${JSON.stringify(pushService.subscribe(serverKey))})`);
    const hasReported = () => performance.getEntriesByType("resource").some(({name}) => name.endsWith("/api/push/cid"));
    await waitFor(() => page.evaluate(`(${hasReported})()`));
};

// Passes the message to the service worker, as browsers do. This is only possible from a page, so it opens an empty
// one for a moment.
const deliverMessage = async (browser, origin, data) => {
    const {targetId} = await browser.send("Target.createTarget", {url: "about:blank"});
    const {sessionId} = await browser.send("Target.attachToTarget", {targetId, flatten: true});
    let worker;
    browser.pages.set(sessionId,
        {"ServiceWorker.workerRegistrationUpdated": ({registrations}) => worker ??= registrations[0]});
    await browser.send("ServiceWorker.enable", {}, sessionId);
    const {registrationId} = await waitFor(() => worker);
    await browser.send("ServiceWorker.deliverPushMessage", {origin, registrationId, data}, sessionId);
    await browser.send("Target.closeTarget", {targetId});
};

// Returns the address that the service worker opens.
const tapNotification = async browser => {
    const {targetId} = await waitFor(async () =>
        (await browser.send("Target.getTargets")).targetInfos.find(({type}) => type == "service_worker"));
    const {sessionId} = await browser.send("Target.attachToTarget", {targetId, flatten: true});
    const evaluate = async script => {
        const options = {expression: `(${script})()`, awaitPromise: true, returnByValue: true};
        return (await browser.send("Runtime.evaluate", options, sessionId)).result.value;
    };
    console.log(await waitFor(() => evaluate(async () => (await registration.getNotifications())[0]?.body)));
    return evaluate(async () => {
        const [notification] = await registration.getNotifications();
        // Chromium lets a service worker open a page only after a real tap.
        const address = new Promise(resolve => clients.openWindow = resolve);
        dispatchEvent(new NotificationEvent("notificationclick", {notification}));
        return address;
    });
};

// `onClosed` is called when the page is closed. Then, the game server must send a notification. Returns the address
// that the notification opens.
exports.closeAndTapNotification = async (page, onClosed) => {
    const {browser, targetId} = page, {origin} = new URL(page.address);
    const pushService = await new PushService().start();
    await allowNotifications(page, origin, pushService);
    await browser.send("Target.closeTarget", {targetId});
    await waitFor(async () =>
        (await browser.send("Target.getTargets")).targetInfos.every(target => target.targetId != targetId));
    onClosed();
    await deliverMessage(browser, origin, await pushService.receive());
    const address = await tapNotification(browser);
    pushService.stop();
    return new URL(address, origin).href;
};
