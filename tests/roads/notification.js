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

// Passes the message to the service worker, as browsers do, and taps the notification. Its text must contain
// `expectedText`. Returns the address that the service worker opens.
const tapNotification = async (browser, origin, data, expectedText) => {
    // Service workers can only be controlled from a page, so this opens an empty one.
    const attach = async targetId =>
        (await browser.send("Target.attachToTarget", {targetId, flatten: true})).sessionId;
    const page = await attach((await browser.send("Target.createTarget", {url: "about:blank"})).targetId);
    let found;
    browser.pages.set(page,
        {"ServiceWorker.workerRegistrationUpdated": ({registrations}) => found ??= registrations[0]});
    await browser.send("ServiceWorker.enable", {}, page);
    const {registrationId, scopeURL} = await waitFor(() => found);
    await browser.send("ServiceWorker.startWorker", {scopeURL}, page);
    const worker = await attach((await waitFor(async () => (await browser.send("Target.getTargets"))
        .targetInfos.find(({type}) => type == "service_worker"))).targetId);
    const evaluate = async script => {
        const options = {expression: `(${script})()`, awaitPromise: true, returnByValue: true};
        return (await browser.send("Runtime.evaluate", options, worker)).result.value;
    };

    await evaluate(() => {
        globalThis.show = registration.showNotification.bind(registration);
        // Chromium removes the notification if getNotifications is called before it is visible.
        globalThis.notification = new Promise(resolve => registration.showNotification = async (...options) => {
            await show(...options);
            resolve((await registration.getNotifications())[0]);
        });
    });
    await browser.send("ServiceWorker.deliverPushMessage", {origin, registrationId, data}, page);
    const text = await evaluate(async () => (await notification).body);
    console.log("The notification reads: " + text);
    if (!text.includes(expectedText)) throw new Error("The notification does not contain: " + expectedText);
    return evaluate(async () => {
        // Chromium lets a service worker open a page only after a real tap.
        const address = new Promise(resolve => clients.openWindow = resolve);
        dispatchEvent(new NotificationEvent("notificationclick", {notification: await notification}));
        return address;
    });
};

// `onClosed` is called when the page is closed. Then, the game server must send a notification. Returns the address
// that the notification opens.
exports.closeAndTapNotification = async (page, expectedText, onClosed) => {
    const {browser, targetId} = page, {origin} = new URL(page.address);
    const pushService = await new PushService().start();
    await allowNotifications(page, origin, pushService);
    await browser.send("Target.closeTarget", {targetId});
    await waitFor(async () =>
        (await browser.send("Target.getTargets")).targetInfos.every(target => target.targetId != targetId));
    onClosed();
    const address = await tapNotification(browser, origin, await pushService.receive(), expectedText);
    pushService.stop();
    return new URL(address, origin).href;
};
