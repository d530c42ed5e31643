/*
 * Changes one temporary folder step by step and checks after each step which browser is picked, so
 * the order of the steps matters.
 */
import { mkdirSync, mkdtempDisposableSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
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
  // An empty file will do: only its being a file counts, and without "#!" it isn't taken for a
  // wrapper.
  writeFileSync(browser, "");
  const PATH = [closed, open].join(delimiter);
  expect(findChromium({ PATH })).toBe(browser);

  // Another browser comes before one that is a snap package.
  const [snap, other] = ["snap", "google-chrome"].map((name) => join(open, name));
  renameSync(browser, snap);
  symlinkSync(snap, browser);
  writeFileSync(join(open, "chromium-browser"), '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  // Both candidates count as snaps now, one by its link's target and one by its script's text, so
  // the first found is the fallback.
  expect(findChromium({ PATH })).toBe(browser);
  writeFileSync(other, "");
  expect(findChromium({ PATH })).toBe(other);
});
