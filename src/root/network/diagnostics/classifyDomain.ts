import type { DomainProbes, NetworkIssue } from "./NetworkDiagnosticsReport.ts";

/** What a code of the shell's network stack holds, in the order in which it counts. */
const shellStackIssues: readonly (readonly [RegExp, NetworkIssue | undefined])[] = [
  // The host is there: it only wants a certificate that a probe can't show.
  [/SSL_CLIENT_AUTH_CERT_NEEDED/, undefined],
  [/NAME_NOT_RESOLVED|NAME_RESOLUTION_FAILED/, "dnsFailed"],
  [/INTERNET_DISCONNECTED/, "offline"],
  [/PROXY_AUTH/, "proxyAuth"],
  [/TUNNEL_CONNECTION_FAILED/, "proxyRefused"],
  [/PROXY/, "proxyUnreachable"],
  [/CERT_/, "tlsUntrusted"],
  [/TIMED_OUT|^timeout$/, "timeout"],
  [/CONNECTION_|ADDRESS_UNREACHABLE|ACCESS_DENIED|BLOCKED_BY|EMPTY_RESPONSE|SSL_PROTOCOL_ERROR/, "connectionBlocked"],
];

export function classifyShellStackError(code: string): NetworkIssue | undefined {
  const match = shellStackIssues.find(([pattern]) => pattern.test(code));
  return match ? match[1] : "unknown";
}

/** Behind a proxy the runtime resolves and connects to nothing but the proxy. */
export function classifyRuntimeStackError(code: string, usesProxy: boolean): NetworkIssue {
  if (code === "PROXY_AUTH_REQUIRED") return "proxyAuth";
  if (code.startsWith("PROXY_REFUSED")) return "proxyRefused";
  switch (code) {
    case "ENOTFOUND":
    case "EAI_AGAIN":
    case "EAI_FAIL":
      return usesProxy ? "proxyUnreachable" : "dnsFailed";
    case "ECONNREFUSED":
      return usesProxy ? "proxyUnreachable" : "connectionBlocked";
    case "ENETUNREACH":
    case "ENETDOWN":
      return "offline";
    case "ETIMEDOUT":
    case "timeout":
      return "timeout";
    case "ECONNRESET":
    case "ECONNABORTED":
    case "EHOSTUNREACH":
    case "EPIPE":
    case "EPROTO":
      return "connectionBlocked";
  }
  return /CERT|SELF_SIGNED|UNABLE_TO/.test(code) ? "tlsUntrusted" : "unknown";
}

/** Whether both network stacks reach the host, and if not, the most telling issue. */
export function classifyDomain(probes: DomainProbes): { status: "ok" | "error"; issue?: NetworkIssue } {
  const issue = findIssue(probes);
  return issue ? { status: "error", issue } : { status: "ok" };
}

function findIssue({ proxy, shell, runtime, certificate }: DomainProbes): NetworkIssue | undefined {
  const usesProxy = !proxy.startsWith("DIRECT");
  const shellIssue = shell.ok ? undefined : classifyShellStackError(shell.error);
  let runtimeIssue = runtime.ok ? undefined : classifyRuntimeStackError(runtime.error, usesProxy);
  if (certificate?.trusted === false) runtimeIssue = "tlsUntrusted";
  if (shellIssue === "tlsUntrusted" || runtimeIssue === "tlsUntrusted") return "tlsUntrusted";
  if (shellIssue && runtimeIssue) return shellIssue === "unknown" ? runtimeIssue : shellIssue;
  return shellIssue || runtimeIssue ? "partiallyReachable" : undefined;
}
