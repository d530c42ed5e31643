import { mkdtempDisposable, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import tls from "node:tls";
import { afterEach, expect, test, vi } from "vitest";
import { knownPaths } from "#root/files/knownPaths.ts";
import { polyfillNetworkingModules, restoreNetworking } from "#root/network/PolyfillNetworking.ts";
import { startTestNetwork, testCertificate } from "#root/network/testing/startTestNetwork.ts";
import { Session } from "#shell/Session.ts";
import { runNetworkDiagnostics } from "./runNetworkDiagnostics.ts";

const trusted = tls.getCACertificates("default");

afterEach(() => {
  restoreNetworking();
  tls.setDefaultCACertificates(trusted);
  vi.unstubAllEnvs();
});

test("tells for each host what keeps it from being reached behind a proxy", async () => {
  await using network = await startTestNetwork();
  await using folder = await mkdtempDisposable(`${tmpdir()}/lumaro-`);
  vi.stubEnv("HOME", folder.path);
  vi.stubEnv("XDG_STATE_HOME", folder.path);
  const run = async (proxy: string) => {
    const env = { HTTPS_PROXY: proxy };
    const session = new Session(env);
    polyfillNetworkingModules("root", { env }, { resolveProxyWithRequest: (url) => session.resolveProxy(url) });
    const report = await runNetworkDiagnostics({
      session,
      hosts: ["other.test", "SECURE.test"],
      getRovaUrls: async () => ({ a: "https://secure.test/path", b: "no URL" }),
      translate: (key) => `text of ${key}`,
    });
    restoreNetworking();
    return report.domains.map(({ host, issue }) => `${host}: ${issue ?? "ok"}`);
  };

  expect(await run(network.proxyUrl)).toEqual(["secure.test: tlsUntrusted", "other.test: proxyRefused"]);
  const text = await readFile(knownPaths.networkDiagnosticsReportPath, "utf8");
  expect(text).toContain("text of networkDiagnostics.issues.proxyRefused");
  expect(text).not.toContain("secret");

  tls.setDefaultCACertificates([testCertificate]);
  expect(await run(network.proxyUrl)).toEqual(["secure.test: ok", "other.test: proxyRefused"]);
  expect(await run(network.proxyUrl.replace("secret", "wrong"))).toEqual([
    "secure.test: proxyAuth",
    "other.test: proxyAuth",
  ]);
  expect(await run("http://127.0.0.1:1")).toEqual(["secure.test: proxyUnreachable", "other.test: proxyUnreachable"]);
});
