import { readFileSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { setPackagedBuild } from "#root/files/getLumaroVersion.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";

/** The start of an installed product. It and its processes keep their compiled code beside the version, and go with it. */
const folder = getProductFolder();
process.env.NODE_COMPILE_CACHE = join(folder, "cache");
enableCompileCache(process.env.NODE_COMPILE_CACHE);
setPackagedBuild(JSON.parse(readFileSync(join(folder, "package.json"), "utf8")));
await import("./main.ts");
