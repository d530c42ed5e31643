import { lookup } from "node:dns/promises";
import https from "node:https";
import { TLSSocket } from "node:tls";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { sanitizeProxyCredentialsForLogging } from "#root/network/ProxyUtils.ts";
import type { Session } from "#shell/Session.ts";
import type { CertificateSummary, DnsProbe, RuntimeStackProbe, ShellStackProbe } from "./NetworkDiagnosticsReport.ts";
import { summarizeCertificateChain } from "./summarizeCertificateChain.ts";

/** For the look-up of the services and for each probe. */
export const probeTimeoutMs = 10_000;

/** The addresses that the system's resolver gives for the host. */
export async function probeDns(host: string): Promise<DnsProbe> {
  const failed = (error: unknown): DnsProbe => ({ ok: false, error: getErrorCode(error) });
  const found = lookup(host, { all: true }).then(
    (addresses): DnsProbe => ({ ok: true, addresses: addresses.map(({ address }) => address) }),
    failed,
  );
  return timeoutResolve(found, probeTimeoutMs, { ok: false, error: "timeout" });
}

/** Any HTTP response counts as reached. */
export async function probeShellStack(
  host: string,
  session: Pick<Session, "fetch" | "resolveProxy">,
): Promise<ShellStackProbe> {
  const url = `https://${host}/`;
  try {
    const response = await session.fetch(url, {
      method: "HEAD",
      cache: "no-store",
      credentials: "omit",
      redirect: "manual",
      signal: AbortSignal.timeout(probeTimeoutMs),
    });
    return { ok: true, httpStatus: response.status };
  } catch (error) {
    return { ok: false, error: getShellStackCode(error, !session.resolveProxy(url).startsWith("DIRECT")) };
  }
}

/** Goes on without trust in the host, to see its certificates; the request carries nothing. */
export async function probeRuntimeStack(
  host: string,
): Promise<{ result: RuntimeStackProbe; certificate?: CertificateSummary }> {
  const request = https.request(`https://${host}/`, {
    method: "HEAD",
    rejectUnauthorized: false,
    signal: AbortSignal.timeout(probeTimeoutMs),
  });
  const result = await new Promise<RuntimeStackProbe>((resolve) => {
    request.on("response", () => resolve({ ok: true }));
    request.on("error", (error) => resolve({ ok: false, error: getRuntimeStackCode(error) }));
    request.end();
  });
  const certificate = request.socket instanceof TLSSocket ? readCertificate(request.socket) : undefined;
  request.destroy();
  return certificate ? { result, certificate } : { result };
}

/** A short text that tells what went wrong. */
export function getErrorCode(error: unknown): string {
  if (error instanceof Error && (error.name === "TimeoutError" || error.name === "AbortError")) return "timeout";
  const message = error instanceof Error ? error.message : CorvaneError.getErrorMessage(error);
  const shellStackCode = /net::ERR_[A-Z0-9_]+/.exec(message)?.[0];
  if (shellStackCode) return shellStackCode;
  const code = getCode(error);
  return typeof code === "string" ? code : sanitizeProxyCredentialsForLogging(message || String(error));
}

/** What the shell's `fetch` fails with, by the names that the browser has for it. */
const shellStackCodes: readonly (readonly [RegExp, string])[] = [
  [/^(ENOTFOUND|EAI_)/, "net::ERR_NAME_NOT_RESOLVED"],
  [/^(ENETUNREACH|ENETDOWN)$/, "net::ERR_INTERNET_DISCONNECTED"],
  [/^EHOSTUNREACH$/, "net::ERR_ADDRESS_UNREACHABLE"],
  [/^ECONNREFUSED$/, "net::ERR_CONNECTION_REFUSED"],
  [/^(ECONNRESET|ECONNABORTED|EPIPE|UND_ERR_SOCKET)$/, "net::ERR_CONNECTION_RESET"],
  [/^(ETIMEDOUT|UND_ERR_\w+_TIMEOUT)$/, "net::ERR_TIMED_OUT"],
  [/CERT|SELF_SIGNED|UNABLE_TO/, "net::ERR_CERT_INVALID"],
  [/^EPROTO$|SSL/, "net::ERR_SSL_PROTOCOL_ERROR"],
];

/** The true reason lies below the outermost error, which only says that fetching failed. */
function getShellStackCode(error: unknown, usesProxy: boolean): string {
  let reason = error;
  while (reason instanceof Error && reason.cause) reason = reason.cause;
  const proxyStatus = /^Proxy response \((\d+)\)/.exec(reason instanceof Error ? reason.message : "")?.[1];
  if (proxyStatus) return proxyStatus === "407" ? "net::ERR_PROXY_AUTH_REQUESTED" : "net::ERR_TUNNEL_CONNECTION_FAILED";
  const code = getErrorCode(reason);
  // The proxy is then the only host that is looked up and connected to.
  if (usesProxy && /^(ENOTFOUND|EAI_|ECONNREFUSED)/.test(code)) return "net::ERR_PROXY_CONNECTION_FAILED";
  return shellStackCodes.find(([pattern]) => pattern.test(code))?.[1] ?? code;
}

function getRuntimeStackCode(error: Error): string {
  if (getCode(error) !== "ERR_PROXY_TUNNEL") return getErrorCode(error);
  const status = "statusCode" in error ? error.statusCode : undefined;
  if (status === 407) return "PROXY_AUTH_REQUIRED";
  return status ? `PROXY_REFUSED_${status}` : "PROXY_REFUSED";
}

function readCertificate(socket: TLSSocket): CertificateSummary | undefined {
  // A socket that is closed already has none.
  const peer = socket.getPeerCertificate(true);
  return peer ? summarizeCertificateChain(peer, socket.authorized, socket.authorizationError) : undefined;
}

function getCode(error: unknown): unknown {
  return error instanceof Error && "code" in error ? error.code : undefined;
}
