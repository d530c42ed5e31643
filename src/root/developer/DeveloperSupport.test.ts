import { mkdtempDisposable, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DeveloperSupport } from "./DeveloperSupport.ts";
import { FileFlag } from "./FlagOperations.ts";

/** Runs both commands as one user, and notes what becomes visible outside. */
async function runCommands(path: string, isElevated: boolean, answer: number) {
  const events: unknown[] = [];
  const flag = new FileFlag(path);
  flag.isProcessElevated = async () => isElevated;
  flag.rerunElevated = async (_, args) => void events.push(args.slice(-2).join(" "));
  const support = new DeveloperSupport({
    flag,
    translate: (key) => key,
    showMessageBox: async ({ defaultId, cancelId }) => {
      events.push(`asked, default ${defaultId}, cancel ${cancelId}`);
      return { response: answer };
    },
    logCLIMessage: (text) => events.push(text),
    exit: (exitCode) => events.push(exitCode),
  });
  await support.enableSupport();
  events.push(await flag.isSupportEnabled());
  await support.disableSupport();
  events.push(await flag.isSupportEnabled());
  return events;
}

test("switches the flag with elevated rights, and otherwise starts itself again with them", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const path = join(folder.path, "inner", ".developer");
  const question = "asked, default 1, cancel 1";
  const [enabled, disabled] = ["cli.developer.enableSuccess", "cli.developer.disableSuccess"];
  expect(await runCommands(path, true, 1)).toEqual([enabled, 0, true, disabled, 0, false]);
  expect(await runCommands(path, false, 0)).toEqual([
    question,
    "developer enable",
    0,
    false,
    "developer disable",
    0,
    false,
  ]);
  expect(await runCommands(path, false, 1)).toEqual([question, 1, false, "developer disable", 0, false]);

  await writeFile(join(folder.path, "file"), "");
  const impossible = join(folder.path, "file", ".developer");
  expect((await runCommands(impossible, true, 1)).slice(0, 3)).toEqual(["cli.developer.enableFailed", 1, false]);
});
