import { describe, expect, test } from "vitest";
import { classifyDomain, classifyRuntimeStackError, classifyShellStackError } from "./classifyDomain.ts";
import type { CertificateSummary } from "./NetworkDiagnosticsReport.ts";

test.each([
  ["net::ERR_SSL_CLIENT_AUTH_CERT_NEEDED", undefined],
  ["net::ERR_PROXY_AUTH_UNSUPPORTED", "proxyAuth"],
  ["net::ERR_TUNNEL_CONNECTION_FAILED", "proxyRefused"],
  ["net::ERR_PROXY_CONNECTION_FAILED", "proxyUnreachable"],
  ["net::ERR_PROXY_CERTIFICATE_INVALID", "proxyUnreachable"],
  ["net::ERR_CONNECTION_TIMED_OUT", "timeout"],
  ["net::ERR_CONNECTION_RESET", "connectionBlocked"],
  ["my timeout", "unknown"],
])("the shell's %s means %s", (code, issue) => {
  expect(classifyShellStackError(code)).toBe(issue);
});

test.each([
  ["ENOTFOUND", "dnsFailed", "proxyUnreachable"],
  ["ECONNREFUSED", "connectionBlocked", "proxyUnreachable"],
  ["PROXY_REFUSED_403", "proxyRefused", "proxyRefused"],
  ["DEPTH_ZERO_SELF_SIGNED_CERT", "tlsUntrusted", "tlsUntrusted"],
])("the runtime's %s means %s, and behind a proxy %s", (code, direct, behindProxy) => {
  expect([classifyRuntimeStackError(code, false), classifyRuntimeStackError(code, true)]).toEqual([
    direct,
    behindProxy,
  ]);
});

describe("classifyDomain", () => {
  const untrusted: CertificateSummary = { issuer: "", root: "", isPublicRoot: false, trusted: false };
  test.each([
    ["", "", undefined, undefined],
    ["", "", untrusted, "tlsUntrusted"],
    ["what?", "timeout", undefined, "timeout"],
    ["net::ERR_TIMED_OUT", "EPIPE", undefined, "timeout"],
    ["net::ERR_TIMED_OUT", "", undefined, "partiallyReachable"],
    ["net::ERR_CERT_DATE_INVALID", "", undefined, "tlsUntrusted"],
    ["net::ERR_SSL_CLIENT_AUTH_CERT_NEEDED", "", undefined, undefined],
  ])("shell %j, runtime %j, certificate %j: %s", (shell, runtime, certificate, issue) => {
    const probes = {
      proxy: "unknown",
      shell: shell ? { ok: false as const, error: shell } : { ok: true as const, httpStatus: 404 },
      runtime: runtime ? { ok: false as const, error: runtime } : { ok: true as const },
      certificate,
    };
    expect(classifyDomain(probes)).toEqual(issue ? { status: "error", issue } : { status: "ok" });
  });
});
