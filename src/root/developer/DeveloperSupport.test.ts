import { mkdtempDisposable, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DeveloperSupport } from "./DeveloperSupport.ts";
import { FileFlag } from "./FlagOperations.ts";

/** Runs both commands as one user, and notes what becomes visible outside. */
async function runCommands(path: string, isElevated: boolean, answer: number, isRefused = false) {
  const events: unknown[] = [];
  const flag = new FileFlag(path);
  flag.isProcessElevated = async () => isElevated;
  flag.rerunElevated = async (_, args) => {
    // Only the last two arguments are noted, because the executable and script before them depend
    // on how the tests are started.
    events.push(args.slice(-2).join(" "));
    if (isRefused) throw new Error("Refused");
    // Does in this process what the elevated one would do, so the flag really changes before the
    // command looks at it again.
    await (args.at(-1) === "enable" ? flag.enableSupport() : flag.disableSupport());
  };
  const support = new DeveloperSupport({
    flag,
    translate: (key) => key,
    showMessageBox: async ({ defaultId, cancelId }) => {
      events.push(`asked, default ${defaultId}, cancel ${cancelId}`);
      return { response: answer };
    },
    logCLIMessage: (text) => events.push(text),
    // Exiting is only noted, so the run goes on to the next command.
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
  // With elevated rights there is no question, so the answer 1 plays no part.
  expect(await runCommands(path, true, 1)).toEqual([enabled, 0, true, disabled, 0, false]);
  const [enable, disable] = ["developer enable", "developer disable"];
  expect(await runCommands(path, false, 0)).toEqual([question, enable, enabled, 0, true, disable, disabled, 0, false]);
  // Declining ends enabling with 1 and no second start. Disabling asks nothing and finds the flag
  // off, which counts as success.
  expect(await runCommands(path, false, 1)).toEqual([question, 1, false, disable, disabled, 0, false]);
  const failed = "cli.developer.enableFailed";
  // A refused elevation isn't thrown on to the caller: the flag is read afterwards, is still off,
  // and so enabling is reported as failed.
  expect((await runCommands(path, false, 0, true)).slice(0, 5)).toEqual([question, enable, failed, 1, false]);

  // A file where the flag's folder should be makes creating the flag fail even with elevated
  // rights.
  await writeFile(join(folder.path, "file"), "");
  const impossible = join(folder.path, "file", ".developer");
  expect((await runCommands(impossible, true, 1)).slice(0, 3)).toEqual([failed, 1, false]);
});
