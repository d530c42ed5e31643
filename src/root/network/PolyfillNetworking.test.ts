/*
 * Runs the replaced `http`, `https` and `fetch` against a local test network and checks which
 * requests reached its proxy, then tests the log lines alone. The main test sets the telemetry
 * sink and certificates first, installs the replacements, sends requests in several argument forms
 * and compares the recorded list. Networking and certificates belong to the whole process, so they
 * are put back after each test, even when an expectation fails.
 */
import http, { get as getPlain } from "node:http";
import https from "node:https";
import tls from "node:tls";
import { afterEach, describe, expect, test } from "vitest";
import WebSocket from "ws";
import { installTelemetrySink } from "#root/telemetry/TelemetrySink.ts";
import { formatProxyAgentLogs, polyfillNetworkingModules, restoreNetworking } from "./PolyfillNetworking.ts";
import { startTestNetwork, testCertificate } from "./testing/startTestNetwork.ts";

const trusted = tls.getCACertificates("default");

afterEach(() => {
  // Comes first because it may put back the test's own certificate, which stood there at the first
  // secure request; the last line then restores the real ones.
  restoreNetworking();
  installTelemetrySink(undefined);
  tls.setDefaultCACertificates(trusted);
});

async function readBody(start: (callback: (response: http.IncomingMessage) => void) => http.ClientRequest) {
  const response = await new Promise<http.IncomingMessage>((resolve, reject) => start(resolve).on("error", reject));
  return (await response.toArray()).join("");
}

describe("polyfillNetworkingModules", () => {
  test("sends every kind of request through the proxy that is resolved for it, with its login", async () => {
    await using network = await startTestNetwork();
    const events: object[] = [];
    installTelemetrySink({
      postMetric() {},
      postTelemetry: async (event) => void events.push(event),
      trackAnalyticsEvent: async () => {},
    });
    tls.setDefaultCACertificates([testCertificate]);
    const original = http.request;
    // The resolver gives the proxy's address without a login, which has to come from
    // `HTTPS_PROXY`.
    polyfillNetworkingModules(
      "root",
      { env: { HTTPS_PROXY: network.proxyUrl } },
      {
        resolveProxyWithRequest: (url) =>
          url.includes(".test") ? `PROXY ${new URL(network.proxyUrl).host}; DIRECT` : "DIRECT",
      },
    );

    // The named import was bound before the replacement, and follows it only through
    // `syncBuiltinESMExports`.
    expect(await readBody((callback) => getPlain("http://plain.test/a", callback))).toBe("hello");
    expect(await readBody((callback) => http.get({ host: "plain.test", path: "/b" }, callback))).toBe("hello");
    expect(await readBody((callback) => https.get("https://secure.test/c", {}, callback))).toBe("hello");
    expect(await (await fetch("http://plain.test/d")).text()).toBe("hello");
    expect(await (await fetch(new Request("https://secure.test/e"))).text()).toBe("hello");
    const socket = new WebSocket("wss://secure.test/f");
    // A WebSocket needs status 101: the plain 200 shows that its handshake got an answer.
    expect(await new Promise((resolve) => socket.on("error", resolve))).toMatchObject({
      message: "Unexpected server response: 200",
    });
    // Has no `.test` in it, so the resolver says DIRECT, and a bare path is recorded in place of a
    // full URL.
    const direct = `http://${new URL(network.proxyUrl).host}/g`;
    expect(await readBody((callback) => http.get(direct, callback))).toBe("hello");

    expect(network.requests.filter((request) => !request.startsWith("CONNECT"))).toEqual([
      "GET http://plain.test/a",
      "GET http://plain.test/b",
      "GET http://plain.test/d",
      "GET /g",
    ]);
    // A set, as the number of tunnels depends on which clients reuse a connection.
    expect(new Set(network.requests.filter((request) => request.startsWith("CONNECT")))).toEqual(
      new Set(["CONNECT secure.test:443"]),
    );
    // One event for all the proxied requests, since they share the agents made for the first.
    expect(events).toHaveLength(1);

    restoreNetworking();
    expect(http.request).toBe(original);
  });
});

test.each([
  ["ProxyResolver#tls.connect", ['[{"method":"GET","host":"a.test","port":"443"}]'], "GET a.test 443"],
  ["ProxyResolver#tls.connect", ["no JSON"], ""],
  ["ready", ["a", 1], "a 1"],
  ["ready", [], ""],
])("formatProxyAgentLogs(%j, %j)", (message, args, end) => {
  expect(formatProxyAgentLogs(message, ...args)).toBe(`PolyfillNetworking: ${message} ${end}`.trim());
});
