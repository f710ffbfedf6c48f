// node publish.js PAGE FILE...    stores these files in the folder PAGE, as a new release of the page:
//
//     PAGE/index.html                    browsers ask for this file at each start
//     PAGE/serviceWorker.js              and for this one, whose address must never change
//     PAGE/files/client-1a2b3c4d.wasm    all others have names with a hash of their content, so browsers
//                                        keep them without asking, and download only what has changed
//     PAGE/files/client-1a2b3c4d.wasm.br and .gz    compressed copies, if they are smaller
//     PAGE/previous.html                 index.html of the previous release
//
// Pages that are still open need the files of their own release, so those of the previous one are kept.
process.env.UV_THREADPOOL_SIZE = require("os").availableParallelism();  // for zlib
const crypto = require("crypto"), fs = require("fs"), path = require("path"), zlib = require("zlib");
const {promisify} = require("util");

const [page, ...files] = process.argv.slice(2);
const published = {};  // by name: the address of each file, and its size without compression

// Files such as index.html call others files/NAME. This adds their hashes.
const addHashes = text => text.replace(/files\/([\w.]+)/g, (_, name) => {
    if (!published[name]) throw new Error(`${name} must come before the files that refer to it`);
    return published[name].address;
});

// Replaces a file at once, so that it is complete even if this program is interrupted.
const save = (file, content) => {
    fs.writeFileSync(file + ".new", content);
    fs.renameSync(file + ".new", file);
};

// Browsers only accept Brotli, which is smaller, over an encrypted connection.
const saveCompressed = async (file, content) => {
    if (fs.existsSync(file)) return;  // an earlier release has the same content
    const copies = {
        ".br": await promisify(zlib.brotliCompress)(content),
        ".gz": await promisify(zlib.gzip)(content, {level: 9}),
    };
    for (const [extension, copy] of Object.entries(copies))
        if (copy.length < 0.95 * content.length) save(file + extension, copy);
    save(file, content);
};

(async () => {
    fs.mkdirSync(page + "/files", {recursive: true});
    const index = page + "/index.html";
    const previous = fs.existsSync(index) ? fs.readFileSync(index, "utf8") : "";
    let html;
    await Promise.all(files.map(file => {
        const {name, ext, base} = path.parse(file);
        let content = fs.readFileSync(file);
        const isServiceWorker = base == "serviceWorker.js";
        if (isServiceWorker || ext == ".html" || ext == ".webmanifest") content = addHashes(content.toString());
        if (isServiceWorker) return save(`${page}/${base}`, content);
        if (ext == ".html") return html = content.replace("ALL_FILES", JSON.stringify(published));
        const hash = crypto.createHash("sha256").update(content).digest("hex").slice(0, 8);
        const address = `files/${name}-${hash}${ext}`;
        published[base] = {address, size: content.length};
        return saveCompressed(`${page}/${address}`, content);
    }));
    if (html == previous) return;  // the same release again
    if (previous) save(page + "/previous.html", previous);
    save(index, html);
    for (const file of fs.readdirSync(page + "/files"))
        if (!(html + previous).includes(file.replace(/\.(br|gz)$/, ""))) fs.rmSync(`${page}/files/${file}`);
})();
