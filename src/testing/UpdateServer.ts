import { execFileSync } from "node:child_process";
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import {
  createReadStream,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { createTestServer } from "./createTestServer.ts";

/** Where installed products look for updates, with packages of several versions made from one. */
export class UpdateServer {
  readonly folder = mkdtempSync(join(tmpdir(), "lumaro-feed-"));
  readonly keys = generateKeyPairSync("ed25519");
  /** Takes the place of an answer when it returns true. */
  intercept: (request: IncomingMessage, response: ServerResponse) => boolean = () => false;
  private readonly server: Server;

  private constructor() {
    this.server = createTestServer((request, response) => {
      if (!this.intercept(request, response)) this.answer(request, response);
    });
  }

  static async listen(): Promise<UpdateServer> {
    const feed = new UpdateServer();
    await new Promise<void>((resolve) => feed.server.listen(0, "127.0.0.1", resolve));
    return feed;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  get publicKey(): string {
    return this.keys.publicKey.export({ type: "spki", format: "der" }).toString("base64");
  }

  /** Offers a copy of a package under another number. `change` may break it. */
  publish(packageFolder: string, version: string, change?: (folder: string) => void): void {
    const name = `lumaro-${version}-linux-${process.arch}`;
    const folder = join(this.folder, name);
    execFileSync("cp", ["-al", packageFolder, folder]);
    const packagePath = join(folder, "package.json");
    const props = JSON.parse(readFileSync(packagePath, "utf8"));
    replaceFile(packagePath, JSON.stringify({ ...props, version }, undefined, 2));
    // Most of a package is its Node. The copies lead to that of the first one.
    rmSync(join(folder, "bin", "node"));
    symlinkSync(join(packageFolder, "bin", "node"), join(folder, "bin", "node"));
    change?.(folder);
    const archive = `${folder}.tar.gz`;
    execFileSync("tar", ["--use-compress-program", "gzip -1", "-cf", archive, "-C", this.folder, name]);
    rmSync(folder, { recursive: true });
    const sha512 = createHash("sha512").update(readFileSync(archive)).digest("hex");
    this.offer({ version, file: basename(archive), size: statSync(archive).size, sha512 });
  }

  /** Signs what the feed says, unless a signature is given. */
  offer(latest: object, signature?: string): void {
    const text = Object.entries(latest)
      .map(([name, value]) => `${name}: ${value}\n`)
      .join("");
    mkdirSync(this.folder, { recursive: true });
    const path = join(this.folder, `latest-linux${process.arch === "x64" ? "" : `-${process.arch}`}.yml`);
    writeFileSync(path, text);
    writeFileSync(`${path}.sig`, signature ?? sign(null, Buffer.from(text), this.keys.privateKey).toString("base64"));
  }

  [Symbol.dispose](): void {
    this.server.close();
    this.server.closeAllConnections();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private answer({ url = "", headers }: IncomingMessage, response: ServerResponse): void {
    const path = join(this.folder, basename(url));
    const stats = statSync(path, { throwIfNoEntry: false });
    if (!stats) {
      response.writeHead(404).end();
      return;
    }
    const start = Number(/^bytes=(\d+)-$/.exec(headers.range ?? "")?.[1] ?? 0);
    response.writeHead(start > 0 ? 206 : 200, { "content-length": stats.size - start });
    createReadStream(path, { start }).pipe(response);
  }
}

/** The files of a copy are those of its original until they are replaced. */
export function replaceFile(path: string, text: string): void {
  rmSync(path);
  writeFileSync(path, text);
}
