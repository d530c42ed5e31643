import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { runCancellable } from "#backend/state/cancellation.ts";
import { ProgressStatus } from "#backend/state/copyFile.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { HttpHub } from "./HttpHub.ts";

const varnixId = "";
const briefcase = { varnixId, briefcaseId: 2, changeset: { id: "" } };
const silence = { errorNumber: VarnixHubStatus.NoAnswer };

/** Starts a server that handles each request in the next of these ways, and the last ones in the last way. */
async function listen(...ways: readonly RequestListener[]): Promise<HttpHub> {
  let next = 0;
  const server = createServer((request, response) => ways[Math.min(next++, ways.length - 1)](request, response));
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return new HttpHub(address, async (refused) => (refused === "Bearer ann" ? "Bearer ann again" : "Bearer ann"));
}

const keepSilent: RequestListener = () => {};
const send = (status: number, type: string, body: string): RequestListener => {
  return (_request, response) => void response.writeHead(status, { "content-type": type }).end(body);
};
const sendIndex = send(200, "application/json", '{"result":{"index":7}}');

test("people who need a lock soon hear that the network doesn't answer", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { promise: never } = Promise.withResolvers<never>();
  const hub = new HttpHub("http://127.0.0.1:1", () => never);
  const locks = expect(hub.acquireLocks(briefcase, new Map())).rejects.toMatchObject(silence);
  await vi.advanceTimersByTimeAsync(10_000);
  await locks;
});

test.each([
  ["a connection that breaks off", (request, _response) => request.socket.destroy()],
  ["a gateway that can't reach the hub", send(502, "text/html", "<html>Bad gateway</html>")],
  ["a gateway that is asked too often", send(429, "application/json", '{"error":{"code":"RateLimitExceeded"}}')],
  ["a network that asks people to log in", send(200, "text/html", "<html>Welcome to our hotel</html>")],
  ["half an answer", send(200, "application/json", '{"result":{"ind')],
] satisfies [string, RequestListener][])("a question is asked again after %s", async (_name, fail) => {
  const hub = await listen(fail, sendIndex);
  expect(await hub.getLatestChangeset({ varnixId })).toEqual({ index: 7 });
});

test("a question is asked once more with a new token when the hub refuses the old one", async () => {
  const tokens: unknown[] = [];
  const refuse: RequestListener = (request, response) => {
    tokens.push(request.headers.authorization);
    response.writeHead(401).end();
  };
  const hub = await listen(refuse, (request, response) => {
    tokens.push(request.headers.authorization);
    sendIndex(request, response);
  });
  expect(await hub.getLatestChangeset({ varnixId })).toEqual({ index: 7 });
  expect(tokens.splice(0)).toEqual(["Bearer ann", "Bearer ann again"]);
  const signedOut = { errorNumber: DbResult.QO_SQLITE_AUTH };
  await expect((await listen(refuse)).getLatestChangeset({ varnixId })).rejects.toMatchObject(signedOut);
  expect(tokens).toHaveLength(2);
});

test("what the hub refuses is asked once", async () => {
  let count = 0;
  const hub = await listen((request, response) => {
    count++;
    send(400, "application/json", '{"error":{"message":"The model is locked"}}')(request, response);
  });
  await expect(hub.getLatestChangeset({ varnixId })).rejects.toThrow("The model is locked");
  expect(count).toBe(1);
});

test("a question is asked again over another connection when one has died without a word", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const hub = await listen(() => void vi.advanceTimersByTime(10_000), sendIndex);
  expect(await hub.getLatestChangeset({ varnixId })).toEqual({ index: 7 });
});

test("half a model is noticed, and asked for again, when a proxy has hidden its length", async () => {
  const model = Buffer.alloc(1024);
  model.writeUInt16BE(512, 16);
  model.writeUInt32BE(2, 28);
  const sendBytes = (bytes: Buffer): RequestListener => {
    return (_request, response) => void response.writeHead(200, { "transfer-encoding": "chunked" }).end(bytes);
  };
  const hub = await listen(sendBytes(model.subarray(0, 512)), sendBytes(model));
  const folder = mkdtempSync(join(tmpdir(), "hub-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const targetFile = join(folder, "model");
  await hub.downloadCheckpoint({ varnixId, changeset: { id: "" }, targetFile });
  expect(readFileSync(targetFile)).toEqual(model);
});

test("changesets that come in one answer are taken apart as they were, in whatever pieces they arrive", async () => {
  const random = seededRandom(1);
  // The first one has more pieces than are written together.
  const contents = [2000, 1, 9, 700].map((size) =>
    Buffer.from(Array.from({ length: size }, () => random.integer(0, 255))),
  );
  const changesets = contents.map(({ length }, index) => ({ id: String(index).repeat(40), index, size: length }));
  const bytes = Buffer.concat(contents);
  const sendPieces: RequestListener = (_request, response) => {
    for (let at = 0, end = 0; at < bytes.length; at = end) {
      end = at + random.integer(1, 9);
      response.write(bytes.subarray(at, end));
    }
    response.end();
  };
  const hub = await listen(send(200, "application/json", JSON.stringify({ result: changesets })), sendPieces);
  const targetDir = mkdtempSync(join(tmpdir(), "hub-"));
  onTestFinished(() => rmSync(targetDir, { recursive: true }));
  const files = await hub.downloadChangesets({ varnixId, targetDir });
  expect(files.map(({ pathname }) => readFileSync(pathname))).toEqual(contents);
});

test("a slow download goes on as long as something comes", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const model = Buffer.alloc(6 * 512);
  model.writeUInt16BE(512, 16);
  model.writeUInt32BE(6, 28);
  let loaded = 0;
  let requests = 0;
  const hub = await listen(async (_request, response) => {
    requests++;
    for (let at = 0; at < model.length; at += 512) {
      response.write(model.subarray(at, at + 512));
      await vi.waitUntil(() => loaded >= at + 512);
      vi.advanceTimersByTime(12_000);
    }
    response.end();
  });
  const folder = mkdtempSync(join(tmpdir(), "hub-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const onProgress = (count: number) => {
    loaded = count;
    return ProgressStatus.Continue;
  };
  await hub.downloadCheckpoint({ varnixId, changeset: { id: "" }, targetFile: join(folder, "model"), onProgress });
  expect(requests).toBe(1);
});

test.each<[string, RequestListener]>([
  ["says nothing", keepSilent],
  ["stops in the middle", (_request, response) => void response.writeHead(200).write("{")],
  ["wants to be left alone", (_request, response) => void response.writeHead(503, { "retry-after": "9" }).end()],
])("people can cancel what waits for a hub that %s", async (_name, answer) => {
  const hub = await listen(answer);
  const onProgress = () => ProgressStatus.Abort;
  const cancelled = { errorNumber: ChangeSetStatus.DownloadCancelled };
  const folder = mkdtempSync(join(tmpdir(), "hub-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const checkpoint = { varnixId, changeset: { id: "" }, targetFile: join(folder, "model"), onProgress };
  await expect(hub.downloadCheckpoint(checkpoint)).rejects.toMatchObject(cancelled);
  expect(readdirSync(folder)).toEqual([]);
  await expect(runCancellable(onProgress, () => hub.getLatestChangeset({ varnixId }))).rejects.toMatchObject(cancelled);
});
