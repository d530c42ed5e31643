// Makes an app installable: bundles its code, and puts all that it needs into an archive in `dist/apps`. Arguments are the
// folders of apps, or else all in `apps/`.
import {
  createWriteStream,
  globSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { build, esmExternalRequirePlugin } from "vite";
import { ZipFile } from "yazl";
import { sharedLibraries } from "./sharedLibraries.js";

/** The files of an app that go along as they are. */
const copied = ["app.config.json", "package.json", "icon*.{png,ico,icns}", "locales/**/*.json"];
/** Archives of the same files are equal. */
const mtime = new Date(2000, 0, 1);

const folders = process.argv.length > 2 ? process.argv.slice(2) : readdirSync("apps").map((name) => join("apps", name));
const start = Date.now();
mkdirSync("dist/apps", { recursive: true });
for (const folder of folders)
  try {
    console.error(await packApp(folder));
  } catch (error) {
    // The others can be packed.
    console.error(`${folder} can't be packed: ${error instanceof Error ? error.message : error}`);
    process.exitCode = 1;
  }
// `npm start` packs the apps of the project again when one of these has changed. Folders change with the names in them.
const sources = globSync("apps/**", { exclude: ["apps/*/node_modules"] });
const files = ["apps", ...sources, "package-lock.json", "scripts/packApp.js"];
if (process.argv.length === 2 && !process.exitCode)
  writeFileSync("dist/apps.inputs.json", JSON.stringify({ start, files }));

/** @param {string} folder */
async function packApp(folder) {
  const { version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const { appId, icon } = JSON.parse(readFileSync(join(folder, "app.config.json"), "utf8"));
  const bundles = mkdtempSync(join(tmpdir(), "app-"));
  try {
    await bundle(folder, "frontend", bundles, sharedLibraries);
    // The page asks for the styles of each app.
    writeFileSync(join(bundles, "frontend-bundle.css"), "", { flag: "a" });
    await bundle(folder, "backend", bundles, ["@lumaro/backend", "@lumaro/schema", /^node:/]);
    const zip = new ZipFile();
    // It may be there for each theme.
    const icons = icon ? [icon.replace(/\.\w+$/, "{,-light,-dark}$&")] : [];
    for (const name of new Set(globSync([...copied, ...icons], { cwd: folder })))
      zip.addFile(join(folder, name), name, { mtime });
    for (const name of globSync("**/*.*", { cwd: bundles }))
      zip.addFile(join(bundles, name), `dist/${name}`, { mtime });
    zip.end();
    const archive = `dist/apps/${appId}-${version}.zip`;
    // Hosts that run look for archives.
    await pipeline(zip.outputStream, createWriteStream(`${archive}.part`));
    renameSync(`${archive}.part`, archive);
    return archive;
  } finally {
    rmSync(bundles, { recursive: true });
  }
}

/**
 * Bundles one part of an app. What the host has isn't part of it.
 * @param {string} folder
 * @param {"frontend" | "backend"} part
 * @param {string} outDir
 * @param {(string | RegExp)[]} external
 */
async function bundle(folder, part, outDir, external) {
  const [entry] = globSync(`src/${part}.{ts,tsx,js}`, { cwd: folder });
  if (!entry) return;
  const name = `${part}-bundle`;
  await build({
    configFile: false,
    root: folder,
    base: "./",
    logLevel: "warn",
    publicDir: false,
    define: { "process.env.NODE_ENV": '"production"' },
    // Packages that are no ES modules ask for the host's modules with `require`, which the page doesn't have.
    plugins: [esmExternalRequirePlugin({ external })],
    // The packages that an app uses come along with it.
    ssr: { noExternal: true },
    build: {
      outDir,
      emptyOutDir: false,
      target: "esnext",
      ssr: part === "backend",
      lib: { entry, formats: ["es"], fileName: name, cssFileName: name },
      rolldownOptions: { output: { entryFileNames: `${name}.js` } },
    },
  });
}
