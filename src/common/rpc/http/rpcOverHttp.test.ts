/*
 * Runs RPC calls from a client over real HTTP, mostly against a backend in a child process, and
 * checks how values, errors, cached responses, cancellation and retries come out. One backend,
 * protocol and client are set up before the tests and shared by them. Tests that need exact
 * control of the answers start a small server of their own and point the protocol's path prefix at
 * it. They set the prefix back to the backend's origin at the end, because the other tests rely on
 * it.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { RpcControlChannel } from "#common/rpc/RpcControlChannel.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { RpcOperation } from "#common/rpc/RpcOperation.ts";
import { RpcOperationPolicy, RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
import { RpcRegistry } from "#common/rpc/RpcRegistry.ts";
import { RpcRequest } from "#common/rpc/RpcRequest.ts";
import { RpcRoutingToken } from "#common/rpc/RpcRoutingToken.ts";
import { EchoRpcInterface, type FailureKind } from "#common/rpc/testing/EchoRpcInterface.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { startRpcBackend } from "#testing/startRpcBackend.ts";
import { CorvaneCloudRpcConfiguration, type CorvaneCloudRpcProtocol } from "./CorvaneCloudRpcProtocol.ts";

let backend: ChildProcess;
let origin: string;
let client: EchoRpcInterface;
let protocol: CorvaneCloudRpcProtocol;

beforeAll(async () => {
  let port: number;
  // The parentheses make this an assignment, so `backend` lands in the outer variable that
  // `afterAll` uses to kill the process.
  ({ backend, port } = await startRpcBackend());
  origin = `http://127.0.0.1:${port}`;
  RpcControlChannel.channels.length = 0; // Those of other tests lead nowhere.
  ({ protocol } = RpcManager.initialize(CorvaneCloudRpcConfiguration, [EchoRpcInterface]));
  protocol.pathPrefix = origin;
  client = EchoRpcInterface.getClientForRouting(RpcRoutingToken.generate("http"));
});

afterAll(async () => {
  backend.kill();
});

describe("RPC over HTTP", () => {
  const large = new Uint8Array(70_000).fill(7);

  // Each row is one parameter list, spread into `echo`. The rows hold what an encoding could
  // easily damage: characters outside ASCII, an `undefined` inside an array, which plain JSON
  // would turn into null, and a string with a line break and two hyphens, which are also the
  // pieces of a multipart boundary.
  test.each<[string, unknown[]]>([
    ["text", ["ä€😀", { list: [1, undefined] }, Uint8Array.of(1, 2)]],
    ["multipart", [{ large }, "ä\r\n--", { more: new Uint8Array(5000).fill(13) }]],
    ["binary", [large, "ä", Uint8Array.of(1)]],
    ["a model token", [{ key: "k", daxelId: "d/1", varnixId: "v", changeset: { id: "c", index: 3 } }]],
  ])("values arrive as they were sent: %s", async (_, values) => {
    expect(await client.echo(...values)).toEqual(values);
  });

  // `toMatchObject` compares just the listed properties, so an error may carry more. In the
  // "noJson" row the text comes from JSON itself, which refuses to write a BigInt.
  test.each<[FailureKind, object]>([
    ["status", { errorNumber: VarnixStatus.DuplicateName, name: "DuplicateName", message: "There is one already" }],
    ["identity", { daxelErrorId: { scope: "lamps", key: "broken" }, message: "It broke" }],
    ["noJson", { message: expect.stringContaining("BigInt") }],
    ["notFound", { errorNumber: VarnixStatus.NotFound, message: "The model is not open" }],
    ["noContent", { errorNumber: VarnixStatus.NoContent }],
  ])("the caller gets the backend's error: %s", async (kind, expected) => {
    await expect(client.fail(kind)).rejects.toMatchObject(expected);
  });

  test("a pending operation is asked again until it is done", async () => {
    const { policy } = RpcOperation.lookup(EchoRpcInterface, "fail");
    // Set on the policy of the operation itself, so the waits between the repeated askings stay
    // short.
    policy.retryInterval = () => 1;
    expect(await client.fail("pendingTwice")).toBe("done");
  });

  // The second column is the HTTP method expected for the value. The first row includes a question
  // mark, which would start the query of a URL if it were not escaped.
  test.each<[string, string, unknown]>([
    ["short parameters in the path", "get", "ä€?"],
    ["long ones in the body", "post", "x".repeat(2000)],
    ["bytes in the body", "post", Uint8Array.of(1)],
  ])("a response that may be cached: %s", async (_, method, value) => {
    const operation = RpcOperation.lookup(EchoRpcInterface, "echo");
    operation.policy.allowResponseCaching = () => RpcResponseCacheControl.Immutable;
    const response = client.echo(value);
    // Taken right after the call and before any await, while this call is still the client's
    // current request.
    const request = RpcRequest.current(client);
    expect(await response).toEqual([value]);
    expect(request?.method).toBe(method);
    // A fresh policy drops the caching override, so later `echo` calls do not inherit it.
    operation.policy = new RpcOperationPolicy();
  });

  test("the model in the path counts, not the one among the parameters", async () => {
    // The path says "other" and the body says "v". The echoed token comes back with "other", so
    // the path has replaced what the parameters named.
    const path = "/mode/0/daxel/d/varnix/other/EchoRpcInterface-1.0.0-echo";
    const body = JSON.stringify([{ key: "k", daxelId: "d", varnixId: "v" }]);
    const response = await fetch(origin + path, { method: "POST", body });
    expect(await response.json()).toEqual([{ key: "k", daxelId: "d", varnixId: "other" }]);
  });

  test("a call that names two different models is logged, or refused where that is asked for", async () => {
    class EchoRpcImpl extends EchoRpcInterface {
      override echo = async (...values: unknown[]) => values;
    }
    // With an implementation registered in this process, `protocol.fulfill` can serve the request
    // right here, and the logger and configuration set in this test apply to it.
    RpcRegistry.instance.registerImpl(EchoRpcInterface, EchoRpcImpl);
    const warnings: string[] = [];
    Logger.initialize(undefined, (_, message) => warnings.push(message));
    // A real call supplies the request to serialize. Its own answer from the backend is awaited at
    // the end, so that no promise is left open.
    const result = client.echo({ key: "k", daxelId: "d", varnixId: "v" });
    const request = RpcRequest.current(client);
    if (!request) throw new Error("There is no request");
    const serialized = await protocol.serialize(request);
    const call = async (varnixId: string) => {
      const path = `/mode/0/daxel/d/varnix/${varnixId}/EchoRpcInterface-1.2.0-echo`;
      // Just the path varies: the serialized parameters keep naming "v", so "v" agrees with them
      // and "other" does not.
      return (await protocol.fulfill({ ...serialized, path })).status;
    };
    expect([await call("v"), warnings]).toEqual([200, []]);
    // Both checks look at the same array. It was empty after the first call, so its single entry
    // stems from this one.
    expect([await call("other"), warnings]).toEqual([200, [expect.stringContaining("mismatch")]]);
    RpcConfiguration.throwOnTokenMismatch = true;
    expect([await call("v"), await call("other")]).toEqual([200, 400]);
    RpcConfiguration.throwOnTokenMismatch = false;
    // The logger, the flag and the registry are shared by the whole process, so each is put back
    // before the test ends.
    Logger.initialize();
    RpcRegistry.instance.unregisterImpl(EchoRpcInterface);
    await result;
  });

  test("the backend tells what it serves", async () => {
    const { interfaceName, interfaceVersion } = EchoRpcInterface;
    const served = await RpcManager.describeAvailableEndpoints();
    expect(served).toContainEqual({ interfaceName, interfaceVersion, compatible: true });
  });

  test("what is too large or malformed is an error to its caller alone", async () => {
    await expect(client.echo(new Uint8Array(50_000_000))).rejects.toThrow("too large");
    // These are GET requests that fail before an operation runs: two name none, and in the third
    // `%25` decodes to a lone percent sign as the parameters. Broken JSON in a body, below, gives
    // 500 instead.
    for (const path of ["/", "/noOperation", "/EchoRpcInterface-1.0.0-echo?parameters=%25"])
      expect((await fetch(origin + path)).status).toBe(400);
    const broken = await fetch(`${origin}/EchoRpcInterface-1.0.0-echo`, { method: "POST", body: "{" });
    expect([broken.status, await broken.text()]).toEqual([500, expect.stringContaining("Invalid JSON: ")]);
    // An ordinary call still succeeds, which shows that the failures above did not stop the
    // backend.
    expect(await client.echo(1)).toEqual([1]);
  });

  test("the answer to a cancelled sending is ignored, and the request can be sent again", async () => {
    const server = createServer();
    // Port 0 lets the system pick a free port, which is read from the server's address afterwards.
    await once(server.listen(0, "127.0.0.1"), "listening");
    protocol.pathPrefix = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const result = client.echo();
    const request = RpcRequest.current(client);
    // The event brings the request and its response. Holding on to the response lets the test
    // decide when the first sending is answered.
    const [, late] = await once(server, "request");
    request?.cancel();
    late.end("[1]");
    // Added after the first request has arrived, so it answers later ones and leaves the held one
    // alone.
    server.on("request", (_request, response) => response.end("[2]"));
    expect(await client.echo()).toEqual([2]);
    await request?.submit();
    // The promise of the first call is still open after the cancelling. It settles with the answer
    // to the second sending, [2], and not with the late [1].
    expect(await result).toEqual([2]);
    // Connections that are kept alive would otherwise hold up the callback of `close`.
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
    protocol.pathPrefix = origin;
  });

  test("a server that is busy is asked again, one that stays so or is gone fails the call", async () => {
    // Used up in order. The first call takes three entries: a wait given in seconds, one given as
    // a date long past, then success. The second call takes the 503 without a `Retry-After`, the
    // third the 403.
    const answers: [number, Record<string, string>][] = [
      [503, { "Retry-After": "0.001" }],
      [429, { "Retry-After": new Date(0).toUTCString() }],
      [200, {}],
      [503, {}],
      [403, {}],
    ];
    // Access tokens run out meanwhile.
    const { serialize } = RpcConfiguration.requestContext;
    let tokenCount = 0;
    // Counts how often the context is serialized. Three different tokens for one call show that
    // each retry asks for a new one instead of repeating the old header.
    RpcConfiguration.requestContext.serialize = async (request) => ({
      ...(await serialize(request)),
      authorization: `token ${++tokenCount}`,
    });
    const tokens: unknown[] = [];
    const server = createServer(({ headers: { authorization } }, response) => {
      tokens.push(authorization);
      const [status, headers] = answers.shift() ?? [500, {}];
      response.writeHead(status, headers).end("[1]");
    });
    await once(server.listen(0, "127.0.0.1"), "listening");
    protocol.pathPrefix = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    // With a limit of 0, a 503 without `Retry-After` fails the call at once, while the two answers
    // that do name a time are still retried.
    protocol.configuration.transientFaultLimit = 0;
    expect(await client.echo(1)).toEqual([1]);
    RpcConfiguration.requestContext.serialize = serialize;
    expect(tokens).toEqual(["token 1", "token 2", "token 3"]);
    await expect(client.echo(1)).rejects.toThrow("Exceeded transient fault limit.");
    await expect(client.echo(1)).rejects.toThrow("unexpected status 403");
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
    // Nothing listens on the port any more, so the call fails without an HTTP status and gets -1.
    await expect(client.echo(1)).rejects.toMatchObject({ errorNumber: -1 });
    protocol.pathPrefix = origin;
  });
});
