// Starts Chromium, which shows the game's page like a phone, and controls it with the DevTools protocol.
const {spawn} = require("child_process"), {once} = require("events");
const fs = require("fs"), path = require("path"), {GamePage, getPreparation} = require("./page.js");

exports.Browser = class {
    pages = new Map();  // by session
    pending = [];       // by id: the promise for the result of a command

    constructor(folder) {  // for the browser's own data
        this.folder = folder;
        this.start();
    }

    start() {
        this.process = spawn("chromium", [
            "--headless=new", "--use-angle=swiftshader", "--enable-unsafe-swiftshader",
            "--ignore-certificate-errors", "--remote-debugging-pipe", "--user-data-dir=" + this.folder,
            ...process.getuid() == 0 ? ["--no-sandbox"] : [],  // the sandbox does not work for root
        ], {stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"]});
        this.isClosing = false;
        this.ended = once(this.process, "exit").then(() => {
            if (!this.isClosing) throw new Error("Chromium has ended");
        });
        let received = "";
        this.process.stdio[4].setEncoding("utf8").on("data", text => {
            const messages = (received + text).split("\0");
            received = messages.pop();
            for (const message of messages) this.handle(JSON.parse(message));
        });
    }

    handle({id, result, error, method, params, sessionId}) {
        if (method) this.pages.get(sessionId)?.[method]?.(params);
        else if (error && this.isClosing) return;  // the page has gone
        else if (error) this.pending[id].reject(new Error(`${this.pending[id].method}: ${error.message}`));
        else this.pending[id].resolve(result);
    }

    send(method, params, sessionId) {
        return new Promise((resolve, reject) => {
            const id = this.pending.push({method, resolve, reject}) - 1;
            this.process.stdio[3].write(JSON.stringify({id, method, params, sessionId}) + "\0");
        });
    }

    // Opens the link in a new tab. `options` are those of the client. With --week-later, the page has lost its data
    // before, except for the server's cookies: Safari deletes it if the player has not opened it for a week.
    // With --keyboard, a keyboard of this height in pixels covers the lower part of the page while the player types.
    async open(link, {size = "540x960", drive, keyboard = 0, "week-later": isWeekLater, ...options}) {
        const {targetId} = await this.send("Target.createTarget", {url: "about:blank"});
        const {sessionId} = await this.send("Target.attachToTarget", {targetId, flatten: true});
        const [width, height] = size.split("x").map(Number);
        const page = new Page({browser: this, targetId, sessionId, width, height, road: path.basename(drive)});
        this.pages.set(sessionId, page);
        await page.send("Emulation.setDeviceMetricsOverride", {width, height, deviceScaleFactor: 1, mobile: true});
        await page.send("Emulation.setTouchEmulationEnabled", {enabled: true});
        for (const domain of ["Runtime", "Page", "Inspector"]) await page.send(domain + ".enable");
        await page.send("Runtime.addBinding", {name: "sendCommand"});
        await page.send("Page.setInterceptFileChooserDialog", {enabled: true});
        const source = getPreparation(page.road) + `(${leaveNotificationsOpen})(); (${imitateKeyboard})(${keyboard})`;
        await page.send("Page.addScriptToEvaluateOnNewDocument", {source});
        const address = new URL(link);
        if (isWeekLater !== undefined)
            await page.send("Storage.clearDataForOrigin", {origin: address.origin, storageTypes: "local_storage"});
        // With the option --follow, the game stays open and executes all lines that are added to the road.
        address.search = new URLSearchParams({...options, drive: page.road, follow: ""});
        page.address = address.href;
        await page.load();
        return page;
    }

    async close() {
        this.isClosing = true;
        await this.send("Browser.close");
        await this.ended;
    }

    // Ends the browser and starts it again. Phones save what pages have stored before they kill a browser in the
    // background. After a signal such as SIGTERM, Chromium can lose cookies and the last seconds of the local storage.
    async restart() {
        await this.close();
        this.start();
    }
};

// Runs in the page before the game starts. Chromium cannot ask the player for permission here, and has no push
// service. notification.js answers.
const leaveNotificationsOpen = () => {
    if (!globalThis.PushManager) return;  // the player has left the game
    const leaveOpen = (object, name) => object[name] = options => new Promise(answer =>
        globalThis[name] = {options, answer, isTouched: navigator.userActivation.isActive});
    leaveOpen(Notification, "requestPermission");
    leaveOpen(PushManager.prototype, "subscribe");
};

// Runs in the page before the game starts. Like the keyboard of a phone, this one only makes the visible part of the
// page lower, and gets all touches there.
const imitateKeyboard = height => {
    if (!height) return;
    const isOpen = () => document.activeElement?.tagName == "INPUT";
    Object.defineProperty(visualViewport, "height", {get: () => innerHeight - (isOpen() ? height : 0)});
    const keyboard = document.createElement("div");
    keyboard.style = `position: fixed; bottom: 0; width: 100%; height: ${height}px; background: gray`;
    keyboard.addEventListener("touchstart", event => event.preventDefault());  // the text field keeps the focus
    addEventListener("focusin", () => isOpen() && document.body.append(keyboard));
    addEventListener("focusout", () => keyboard.remove());
};

// A tab with the game.
class Page extends GamePage {
    send(method, params) {
        return this.browser.send(method, params, this.sessionId);
    }

    load() {
        return this.send("Page.navigate", {url: this.address});
    }

    async evaluate(expression) {
        return (await this.send("Runtime.evaluate", {expression, returnByValue: true})).result.value;
    }

    async waitUntilPlayed() {
        const minutesUntilTimeout = 5;  // the game prints a note more often, also while it waits for an element
        while (!this.isWaiting) {
            const signal = AbortSignal.timeout(60000 * minutesUntilTimeout);
            await once(this, "output", {signal}).catch(() => {
                throw new Error(`The page has printed nothing for ${minutesUntilTimeout} minutes`);
            });
        }
    }

    // The functions below handle events of the DevTools protocol.

    "Runtime.consoleAPICalled"({type, args}) {
        this.handleOutput(type, args.map(arg => arg.value ?? arg.description).join(" "));
    }
    "Runtime.exceptionThrown"({exceptionDetails}) {
        throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    "Runtime.executionContextsCleared"() {
        this.isWaiting = false;  // the page is loaded again
    }
    "Page.frameNavigated"({frame}) {
        if (frame.url === "about:blank") this.load();  // the player went back too often, and opens the game again
    }
    "Inspector.targetCrashed"() {
        throw new Error("The page has crashed");
    }
    async "Runtime.bindingCalled"({payload}) {
        await this.send(...JSON.parse(payload));
        await this.evaluate("--pendingCommandCount");
    }
    // If the game asks for a photo, it gets a picture of the page.
    async "Page.fileChooserOpened"({backendNodeId}) {
        const photo = path.join(this.browser.folder, "photo.png");
        fs.writeFileSync(photo, (await this.send("Page.captureScreenshot")).data, "base64");
        await this.send("DOM.setFileInputFiles", {files: [photo], backendNodeId});
    }
}
