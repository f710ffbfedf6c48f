// A push service for tests: it receives the notifications that the game server sends to a browser. It is as
// strict as the real ones together, and decrypts the notifications like a browser.
const crypto = require("crypto"), {EventEmitter, once} = require("events"), http = require("http");

exports.PushService = class extends EventEmitter {
    browsers = [];
    notifications = [];

    async start() {
        this.server = http.createServer((request, response) => this.handle(request, response)).listen(0, "127.0.0.1");
        await once(this.server, "listening");
        this.address = "http://127.0.0.1:" + this.server.address().port;
        return this;
    }

    // Returns the same as `PushManager.subscribe` and `PushSubscription.toJSON`. `applicationServerKey` is the
    // server's public key in Base64.
    subscribe(applicationServerKey) {
        const keys = crypto.createECDH("prime256v1"), secret = crypto.randomBytes(16);
        const p256dh = keys.generateKeys("base64url"), auth = secret.toString("base64url");
        const id = this.browsers.push({keys, secret, applicationServerKey}) - 1;
        return {endpoint: `${this.address}/browsers/${id}`, expirationTime: null, keys: {p256dh, auth}};
    }

    // Returns the next notification as the text that a service worker receives. Throws an error if the server has
    // made a mistake.
    async receive() {
        while (!this.notifications.length) await once(this, "notification");
        const notification = this.notifications.shift();
        if (notification instanceof Error) throw notification;
        return notification;
    }

    stop() {
        this.server.close();
        this.server.closeAllConnections();
    }

    async handle(request, response) {
        const body = Buffer.concat(await request.toArray());
        const browser = this.browsers[request.url.split("/").pop()];
        try {
            if (!browser) throw new Error("There is no browser with the address " + request.url);
            this.checkHeaders(request, body);
            this.checkSender(request.headers.authorization, browser.applicationServerKey);
            this.notifications.push(decrypt(body, browser));
        } catch (error) {
            this.notifications.push(error);
        }
        response.writeHead(this.notifications.at(-1) instanceof Error ? 400 : 201).end();
        this.emit("notification");
    }

    checkHeaders({method, headers}, body) {
        const {ttl, urgency, topic, "content-encoding": encoding} = headers;
        // Apple decodes the topic, so its length must be possible for Base64.
        const isValid = method == "POST" && ttl > 0 && /^(very-low|low|normal|high)$/.test(urgency) &&
            /^[\w-]{1,32}$/.test(topic) && topic.length % 4 != 1 && encoding == "aes128gcm" && body.length <= 4096;
        if (!isValid) throw new Error(`Wrong request: ${method}, ${body.length} bytes, ${JSON.stringify(headers)}`);
    }

    checkSender(authorization, applicationServerKey) {
        const [, token, key] = /^vapid t=([\w.-]+), k=([\w-]+)$/.exec(authorization);
        const [header, claims, signature] = token.split(".");
        const {aud, exp, sub} = JSON.parse(Buffer.from(claims, "base64url"));
        const secondsLeft = exp - Date.now() / 1000;
        // Apple refuses local names.
        const isContact = /^(https:\/\/|mailto:[^@ ]+@)[\w-]+(\.[\w-]+)+$/.test(sub);
        const isValid = key == applicationServerKey && aud == this.address && isContact &&
            secondsLeft > 0 && secondsLeft <= 24 * 3600 &&
            crypto.verify("sha256", Buffer.from(header + "." + claims),
                {key: readPublicKey(key), dsaEncoding: "ieee-p1363"}, Buffer.from(signature, "base64url"));
        if (!isValid) throw new Error(`Wrong sender: ${Buffer.from(claims, "base64url")}, signed with ${key}`);
    }
};

const readPublicKey = key => {
    const bytes = Buffer.from(key, "base64url");
    const [x, y] = [bytes.subarray(1, 33), bytes.subarray(33)].map(number => number.toString("base64url"));
    return crypto.createPublicKey({format: "jwk", key: {kty: "EC", crv: "P-256", x, y}});
};

// The formats of RFC 8188 and RFC 8291. The body has only one record.
const decrypt = (body, {keys, secret}) => {
    const derive = (...values) => Buffer.from(crypto.hkdfSync("sha256", ...values));
    const salt = body.subarray(0, 16), recordSize = body.readUInt32BE(16), senderKey = body.subarray(21, 21 + body[20]);
    const record = body.subarray(21 + body[20]);
    if (record.length > recordSize) throw new Error("There is more than one record");
    const info = Buffer.concat([Buffer.from("WebPush: info\0"), keys.getPublicKey(), senderKey]);
    const shared = derive(keys.computeSecret(senderKey), secret, info, 32);
    const decipher = crypto.createDecipheriv("aes-128-gcm",
        derive(shared, salt, "Content-Encoding: aes128gcm\0", 16), derive(shared, salt, "Content-Encoding: nonce\0", 12));
    decipher.setAuthTag(record.subarray(-16));
    const text = Buffer.concat([decipher.update(record.subarray(0, -16)), decipher.final()]).toString();
    const padding = /\x02\0*$/;
    if (!padding.test(text)) throw new Error("The record does not end with the delimiter of the last record");
    return text.replace(padding, "");
};
