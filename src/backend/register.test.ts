/*
 * Starts a second Node process with `register.ts` preloaded, since that must run before the
 * script's own imports are resolved. A failed import ends the process with an error code, which
 * rejects the promise.
 */
import { execFile } from "node:child_process";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { expect, test } from "vitest";

test("scripts on a server import what apps do", async () => {
  const script = `import { VarnixHost } from "@lumaro/backend";
    import { SchemaContext } from "@lumaro/schema";
    console.log(typeof VarnixHost.startup, typeof SchemaContext);`;
  const args = [
    "--import",
    fileURLToPath(new URL("register.ts", import.meta.url)),
    "--input-type=module",
    "-e",
    script,
  ];
  const { stdout } = await promisify(execFile)(process.execPath, args);
  expect(stdout.trim()).toBe("function function");
});
