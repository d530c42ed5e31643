/*
 * Sets the path twice and removes it again in a real temporary file, expecting one marked line in
 * between and the original text at the end.
 */
import { mkdtempDisposable, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { setUserPath } from "./macUserPath.ts";

// The empty text stands for a missing file. Without a final line break the marked line lands
// before the last line, and removing it still restores the text.
test.each(["", "export EDITOR=vi\n", "export EDITOR=vi"])("the rest of the shell's profile %j stays", async (text) => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const file = join(folder.path, ".zprofile");
  if (text) await writeFile(file, text);
  await setUserPath(file, "/old");
  await setUserPath(file, "/new");
  const changed = await readFile(file, "utf8");
  expect(changed.match(/export PATH=.*/g)).toEqual(['export PATH="$PATH:/new" # Daxel Lumaro']);
  await setUserPath(file, undefined);
  expect(await readFile(file, "utf8")).toBe(text);
});
