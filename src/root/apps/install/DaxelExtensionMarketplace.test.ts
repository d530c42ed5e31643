import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdtempDisposable, readdir, readFile, stat, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { DaxelExtensionMarketplace } from "./DaxelExtensionMarketplace.ts";

interface Published {
  readonly version: string;
  readonly deprecated?: boolean;
  readonly minLumaroVersion?: string;
}

/** A marketplace with one app, "roads", as a host of version 2.0.0 sees it. */
function openMarketplace(versions: readonly Published[]): DaxelExtensionMarketplace {
  const archiveFile = { downloadUrl: "https://files.test/roads.zip", checksum: { sha256: "" } };
  const records = versions.map((version) => ({ ...version, archiveFile }));
  return new DaxelExtensionMarketplace(async (_, path) => {
    if (path.startsWith("?")) return Response.json({ extensions: [{ id: "42", name: "roads" }] });
    if (path === "/42/versions") return Response.json({ versions: records });
    const version = records.find((record) => path === `/42/versions/${record.version}`);
    return version ? Response.json({ version }) : new Response("{}", { status: path.startsWith("/42/") ? 404 : 500 });
  }, "2.0.0");
}

describe("the version that an app is updated to", () => {
  test.each([
    ["the newest, not the last one listed", ["1.10.0", "1.9.0"], "1.9.0", "1.10.0"],
    ["none when the installed one is as new", ["1.9.0"], "1.9.0", undefined],
    ["one that works with this host", ["1.0.0", "1.1.0 for 2.0.0", "1.2.0 for 2.1.0"], "1.0.0", "1.1.0"],
    ["an older one in place of a deprecated one", ["1.0.0", "1.1.0 deprecated"], "1.1.0", "1.0.0"],
    ["none when all are deprecated", ["1.0.0 deprecated"], "0.9.0", undefined],
  ])("is %s", async (_, texts, installed, expected) => {
    const versions = texts.map((text) => {
      const [version, ...rest] = text.split(" ");
      return { version, deprecated: rest[0] === "deprecated", ...(rest[0] === "for" && { minLumaroVersion: rest[1] }) };
    });
    const found = await openMarketplace(versions).getLatestVersionInfo("", "42", "roads", installed);
    expect(found ? found.version : undefined).toBe(expected);
  });
});

test("an app or version is deprecated only when the marketplace says so", async () => {
  const marketplace = openMarketplace([{ version: "1.0.0", deprecated: true }, { version: "1.1.0" }]);
  const isDeprecated = (appId: string, version: string, id?: string) =>
    marketplace.isAppVersionDeprecated("", appId, version, id);
  expect(
    await Promise.all([
      isDeprecated("roads", "1.0.0"),
      isDeprecated("roads", "1.1.0"),
      isDeprecated("roads", "1.2.0"),
      isDeprecated("bridges", "1.0.0"),
      isDeprecated("roads", "1.0.0", "a server error"),
    ]),
  ).toEqual([true, false, false, false, false]);
  expect([await marketplace.doesAppIdExist("", "Roads"), await marketplace.doesAppIdExist("", "road")]).toEqual([
    true,
    false,
  ]);
});

test("a download that broke off goes on where it was, also in the next run", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const content = Buffer.alloc(300_000, "archive");
  const ranges: (string | undefined)[] = [];
  const measureFiles = async () => {
    const files = (await readdir(folder.path)).map((name) => stat(join(folder.path, name)));
    return (await Promise.all(files)).reduce((sum, { size }) => sum + size, 0);
  };
  const server = createServer(({ headers: { range } }, response) => {
    ranges.push(range);
    const start = Number(/\d+/.exec(range ?? "")?.[0] ?? 0);
    response.writeHead(range ? 206 : 200, { "content-length": content.length - start });
    // Each connection lasts until a third of it has arrived on the disk.
    const end = start + 100_000;
    response.write(content.subarray(start, end));
    if (end === content.length) response.end();
    else void vi.waitUntil(async () => (await measureFiles()) >= end).then(() => response.destroy());
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const downloadUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const checksum = { sha256: createHash("sha256").update(content).digest("hex") };
  const version = { appId: "roads", version: "1.0.0", archiveFile: { downloadUrl, checksum } };
  const download = () => openMarketplace([]).downloadVersion(version, folder.path);
  await expect(download()).rejects.toThrow();
  const path = await download();
  server.close();
  expect(ranges).toEqual([undefined, "bytes=100000-", "bytes=200000-"]);
  expect((await readFile(path)).equals(content)).toBe(true);
  expect(await readdir(folder.path)).toEqual(["roads-1.0.0.zip"]);
});

test("an archive that had come when the process ended is there with the next download", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const content = Buffer.from("archive");
  const server = createServer(({ headers: { range } }, response) => {
    // Nothing follows on the last byte.
    if (range) response.writeHead(416).end();
    else response.end(content);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const downloadUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const sha256 = createHash("sha256").update(content).digest("hex");
  await writeFile(join(folder.path, `.roads-1.0.0.zip.${sha256.slice(0, 32)}.part`), content);
  const version = { appId: "roads", version: "1.0.0", archiveFile: { downloadUrl, checksum: { sha256 } } };
  const path = await openMarketplace([]).downloadVersion(version, folder.path);
  server.close();
  expect(await readFile(path, "utf8")).toBe("archive");
});
