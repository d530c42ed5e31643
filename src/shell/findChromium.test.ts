import { mkdirSync, mkdtempDisposableSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { expect, test } from "vitest";
import { findChromium } from "./findChromium.ts";

test.runIf(process.platform === "linux")("a browser is found behind folders on the PATH that can't be read", () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), "lumaro-"));
  const [closed, open] = ["closed", "open"].map((name) => join(folder.path, name));
  // Like a folder without rights, but for administrators too.
  symlinkSync(closed, closed);
  mkdirSync(open);
  const browser = join(open, "chromium");
  writeFileSync(browser, "");
  expect(findChromium({ PATH: [closed, open].join(delimiter) })).toBe(browser);
});
