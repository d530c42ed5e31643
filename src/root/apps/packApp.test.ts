import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { version } from "react";
import { expect, onTestFinished, test } from "vitest";
import { describeApp } from "#testing/packArchive.ts";
import { readZip } from "./install/readZip.ts";

test("packages that an app uses come along in its archive, and find the host's modules", async () => {
  const folder = mkdtempSync(join(tmpdir(), "pack-"));
  const archive = "dist/apps/charts-1.0.0.zip";
  onTestFinished(() => {
    rmSync(folder, { recursive: true });
    rmSync(archive, { force: true });
  });
  const write = (name: string, content: string | Uint8Array) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  };
  const files = {
    ...describeApp("charts", "1.0.0"),
    "src/frontend.js": 'export { version } from "chart";',
    "src/backend.js": 'export { separator } from "table";',
    // Neither is an ES module.
    "node_modules/chart/index.js": 'exports.version = require("react").version;',
    "node_modules/table/index.js": 'exports.separator = require("path").sep;',
  };
  for (const [name, content] of Object.entries(files)) write(`app/${name}`, content);
  execFileSync(process.execPath, ["scripts/packApp.js", join(folder, "app")]);

  // The host's modules are there, and no others.
  const zip = await readZip(archive);
  for (const part of ["frontend", "backend"])
    write(`installed/${part}.mjs`, await zip.readAsBuffer(`dist/${part}-bundle.js`));
  write(
    "installed/main.mjs",
    `import { version } from "./frontend.mjs"; import { separator } from "./backend.mjs"; console.log(version, separator);`,
  );
  mkdirSync(join(folder, "installed/node_modules"));
  symlinkSync(resolve("node_modules/react"), join(folder, "installed/node_modules/react"));
  expect(execFileSync(process.execPath, [join(folder, "installed/main.mjs")], { encoding: "utf8" })).toBe(
    `${version} /\n`,
  );
});
