/*
 * Checks which of two starting plugins gets the mark when page or backend falls silent, with real
 * temporary folders, since the marks are files. The set of starting plugins is shared by the whole
 * module, so each step has to leave it in a known state for the next.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { hungPlugins } from "./hungPlugins.ts";

test.each([
  ["page", [false, true]],
  ["backend", [true, false]],
] as const)("of two plugins that start, the one that keeps the %s from responding stays marked", (silent, marked) => {
  const folders = ["first", "last"].map((name) => mkdtempSync(join(tmpdir(), `${name}-`)));
  onTestFinished(() => {
    for (const folder of folders) rmSync(folder, { recursive: true });
  });
  const change = (isStarting: boolean) => {
    for (const folder of folders) hungPlugins.noteStart(folder, isStarting);
  };
  change(true);
  hungPlugins.mark(silent)();
  expect(folders.map(hungPlugins.has), "it responds again").toEqual([false, false]);
  change(false);
  // Clearing both before adding them restores the order: `mark` took one out, and `first` would
  // otherwise come back behind `last`.
  change(true);
  hungPlugins.mark(silent);
  expect(folders.map(hungPlugins.has)).toEqual(marked);
  change(false);
  hungPlugins.mark(silent);
  expect(folders.map(hungPlugins.has), "nothing starts").toEqual(marked);
  change(true);
  // Each call takes its plugin out of the set, so the second one reaches the other.
  for (let i = 0; i < 2; i++) hungPlugins.mark(silent);
  expect(folders.map(hungPlugins.has), "the other one hangs too").toEqual([true, true]);
});
