/*
 * Checks that only a lock held by another is waited for.
 */
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { withFileLock } from "./withFileLock.ts";

test("a lock that can't be written fails at once, however patient the caller is", async () => {
  // This fills a name's usual limit of 255 characters, so the lock's suffix makes it too long.
  const tooLong = join(tmpdir(), "x".repeat(255));
  const locked = withFileLock(tooLong, { patienceMs: 30 * 60_000, onLost() {} }, async () => {});
  await expect(locked).rejects.toThrow("ENAMETOOLONG");
});
