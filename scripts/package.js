// Makes the folder and the archive from which people on Linux install the product: `npm run package -- --help` says how.
import { execFileSync, spawnSync } from "node:child_process";
import { createHash, createPrivateKey, createPublicKey, sign } from "node:crypto";
import { cpSync, globSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { getLocalServiceAddresses } from "../src/common/host/ServiceAddresses.ts";
import { buildBundles } from "./build.js";

const help = `Options:
  --version 1.2.3        the product's version, else that of package.json
  --prerelease           says in its title that it is for trying what comes next
  --services FILE        where the cloud services are: JSON with all names of src/common/host/ServiceAddresses.ts;
                         they must let pages of http://page.lumaro.localhost read their answers (CORS)
  --feed ADDRESS         the folder on a server where installed products look for updates
  --key FILE             the Ed25519 key (PEM) that signs updates; needed with --feed
  --out FOLDER           dist/package unless given
  --folder-only          makes no archive
Put the archive and the two "latest" files into the folder that --feed names: all installed products update themselves.
A new key: openssl genpkey -algorithm ed25519 -out update-key.pem`;

/** What the code reads beside itself, at the same places as in the project. */
const readFiles = [
  "locales",
  "src/native/assets",
  "src/backend/host/assets",
  "src/root/preferences/*.json",
  "src/root/windows/lumaro.png",
  "src/product/public/images/SampleBuilding.jpg",
  "node_modules/@expo-google-fonts/noto-sans/{400Regular,700Bold}{,_Italic}/*.ttf",
  "node_modules/@expo-google-fonts/noto-sans/{package.json,LICENSE_FONT}",
];

const project = JSON.parse(readFileSync("package.json", "utf8"));
const options = readOptions();
process.env.NODE_ENV = "production";
if ((await buildBundles()).length > 0) process.exit(1);

const { version, key } = options;
const name = `lumaro-${version}-linux-${process.arch}`;
const folder = resolve(options.out, name);
rmSync(folder, { recursive: true, force: true });
mkdirSync(join(folder, "resources"), { recursive: true });

const copy = (/** @type {string} */ from, /** @type {string} */ to) =>
  cpSync(from, join(folder, to), { recursive: true, filter: (path) => !path.endsWith(".map") });
for (const path of globSync(readFiles)) copy(path, path);
for (const script of globSync("scripts/linux/*")) copy(script, basename(script));
copy("dist/page", "dist/page");
copy(process.execPath, "bin/node");
copy(join(dirname(process.execPath), "..", "LICENSE"), "bin/LICENSE");
await bundleHost(join(folder, "dist", "host"));
const { description, type } = project;
// Without a repository, the version has to do.
const buildId = spawnSync("git", ["rev-parse", "--short", "HEAD"], { encoding: "utf8" }).stdout?.trim() || undefined;
const product = { name: "lumaro", version, buildId, isPrerelease: options.prerelease, description, type };
writeFileSync(join(folder, "package.json"), `${JSON.stringify(product, null, 2)}\n`);
if (options.services) copy(options.services, "resources/services.json");
if (key) {
  const publicKey = createPublicKey(key).export({ type: "spki", format: "der" }).toString("base64");
  writeFileSync(join(folder, "resources", "app-update.yml"), `url: ${options.feed}\npublicKey: ${publicKey}\n`);
}

console.log(folder);
if (options["folder-only"]) process.exit();

const archive = `${folder}.tar.gz`;
execFileSync("tar", ["-czf", archive, "--owner=0", "--group=0", "-C", dirname(folder), name]);
console.log(archive);
if (key) {
  const sha512 = createHash("sha512").update(readFileSync(archive)).digest("hex");
  const feed = `version: ${version}\nfile: ${basename(archive)}\nsize: ${statSync(archive).size}\nsha512: ${sha512}\n`;
  const feedPath = join(
    dirname(folder),
    process.arch === "x64" ? "latest-linux.yml" : `latest-linux-${process.arch}.yml`,
  );
  writeFileSync(feedPath, feed);
  writeFileSync(`${feedPath}.sig`, sign(null, Buffer.from(feed), key).toString("base64"));
  console.log(feedPath);
}

/** Reads the options, and checks them before anything is built. Ends the process when one is wrong. */
function readOptions() {
  try {
    const { values } = parseArgs({
      options: {
        version: { type: "string" },
        prerelease: { type: "boolean" },
        services: { type: "string" },
        feed: { type: "string" },
        key: { type: "string" },
        out: { type: "string", default: "dist/package" },
        "folder-only": { type: "boolean" },
        help: { type: "boolean" },
      },
    });
    if (values.help) {
      console.log(help);
      process.exit();
    }
    const { version = project.version, services, feed } = values;
    if (!/^\d+\.\d+\.\d+$/.test(version)) throw new Error(`"${version}" is no version like 1.2.3`);
    if (services) checkServices(services);
    if (Boolean(feed) !== Boolean(values.key)) throw new Error("--feed and --key belong together");
    if (feed && !/^https?:$/.test(URL.parse(feed)?.protocol ?? ""))
      throw new Error(`"${feed}" is no address like https://example.com/lumaro`);
    const key = values.key ? createPrivateKey(readFileSync(values.key)) : undefined;
    if (key && key.asymmetricKeyType !== "ed25519") throw new Error(`${values.key} is no Ed25519 key`);
    return { ...values, version, key };
  } catch (error) {
    console.error(`${error instanceof Error ? error.message : error}\n"npm run package -- --help" lists the options.`);
    process.exit(1);
  }
}

/** @param {string} file */
function checkServices(file) {
  const services = JSON.parse(readFileSync(file, "utf8"));
  const missing = Object.keys(getLocalServiceAddresses("")).filter((service) => !services[service]?.length);
  if (missing.length > 0) throw new Error(`${file} lacks ${missing.join(", ")}`);
}

/**
 * Bundles the processes of the host, without the services that stand in for the cloud.
 * @param {string} dir
 */
async function bundleHost(dir) {
  const { build } = await import("rolldown");
  const { default: config, entries } = await import("../rolldown.config.ts");
  const { "localServices/main": _, "threads/clouds": __, "root/main": ___, "root/start": ____, ...input } = entries;
  await build({
    ...config,
    plugins: [],
    input: { ...input, "root/packaged": "src/root/packaged.ts" },
    output: { ...config.output, dir, sourcemap: false },
  });
}
