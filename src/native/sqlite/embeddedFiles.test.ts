import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { embedFile, extractEmbeddedFile, queryEmbeddedFile } from "./embeddedFiles.ts";
import { SqliteConnection } from "./SqliteConnection.ts";

test("a database holds files and gives them back, over nothing that is there", () => {
  const folder = mkdtempSync(join(tmpdir(), "embedded-"));
  const [source, target] = [join(folder, "source.txt"), join(folder, "target")];
  const connection = new SqliteConnection(":memory:", { create: true });
  try {
    expect(queryEmbeddedFile(connection, "note")).toBeUndefined();
    for (const text of ["first", "the second"]) {
      writeFileSync(source, text);
      embedFile(connection, "note", source);
    }
    const date = Math.round(statSync(source).mtimeMs);
    expect(queryEmbeddedFile(connection, "note")).toEqual({ size: 10, date, fileExt: "txt" });
    extractEmbeddedFile(connection, "note", target);
    expect(readFileSync(target, "utf8")).toBe("the second");
    expect(() => extractEmbeddedFile(connection, "note", target)).toThrow("EEXIST");
    expect(() => extractEmbeddedFile(connection, "note", join(folder, "missing", "target"))).toThrow("ENOENT");
    expect(() => extractEmbeddedFile(connection, "other", target)).toThrow("no embedded file other");
  } finally {
    connection.close();
    rmSync(folder, { recursive: true });
  }
});
