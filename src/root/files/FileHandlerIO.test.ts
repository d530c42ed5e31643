import { createHash } from "node:crypto";
import { mkdir, mkdtempDisposable, readdir, readFile, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { FileHandlerIO } from "./FileHandlerIO.ts";

describe("handleDownloadWithChecksum", () => {
  const body = "new contents";
  const checksum = createHash("sha256").update(body).digest("hex");

  test.each([
    ["the right checksum", checksum, body],
    ["the right checksum in capitals", checksum.toUpperCase(), body],
    ["a wrong checksum", checksum.replace(/^./, "x"), "old contents"],
  ])("with %s", async (_, expected, contents) => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    const path = join(folder.path, "installer");
    await writeFile(path, "old contents");
    const download = FileHandlerIO.handleDownloadWithChecksum(new Response(body), path, expected, "sha256");
    if (contents === body) await download;
    else await expect(download).rejects.toMatchObject({ kind: "file-checksum-mismatch-error" });
    expect(await readFile(path, "utf8")).toBe(contents);
    expect(await readdir(folder.path)).toEqual(["installer"]);
  });
});

describe.each([
  ["move", FileHandlerIO.move],
  ["moveSync", async (source: string, destination: string) => FileHandlerIO.moveSync(source, destination)],
])("%s", (_, move) => {
  test("replaces a folder with contents, and keeps it when the source can't take its place", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    const [old, inner, next] = ["old", "old/inner", "next"].map((name) => join(folder.path, name));
    await mkdir(inner, { recursive: true });
    await mkdir(next);
    await writeFile(join(next, "file"), "");

    await expect(move(inner, old)).rejects.toMatchObject({ kind: "file-move-error" });
    expect(await readdir(old)).toEqual(["inner"]);

    await move(next, old);
    expect(await readdir(old)).toEqual(["file"]);
    expect(await readdir(folder.path)).toEqual(["old"]);

    await expect(move(next, old)).rejects.toMatchObject({ kind: "file-not-found-error" });
  });
});

test.skipIf(process.platform === "win32")("a file for its owner alone can't be read by others", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const paths = ["a", "b"].map((name) => join(folder.path, name));
  await FileHandlerIO.writeFile(paths[0], "secret", "utf8", 0o600);
  FileHandlerIO.writeFileSync(paths[1], "secret", "utf8", 0o600);
  for (const path of paths) expect((await stat(path)).mode & 0o777).toBe(0o600);
});
