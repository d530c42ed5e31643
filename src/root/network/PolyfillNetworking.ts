import http from "node:http";
import https from "node:https";
import { syncBuiltinESMExports } from "node:module";
import tls from "node:tls";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { postTelemetry } from "#root/telemetry/TelemetrySink.ts";
import { type ProxyAgentParams, ProxyAgents, type ProxyResolveEvent, type ProxyResolver } from "./ProxyAgents.ts";
import { networkingLogTag, proxyVariables, warnIfInvalidEnvVar } from "./ProxyUtils.ts";

type Request = typeof http.request;
type Callback = (response: http.IncomingMessage) => void;

let activity = "root";
let restore: (() => void) | undefined;
const installed = Promise.withResolvers<void>();

/**
 * Makes the runtime's HTTP and HTTPS requests and the global `fetch` follow proxies, each request the one that the
 * resolver names for it, and trust the certificates that the operating system trusts.
 * A request with an agent, a dispatcher or a local socket of its own is left alone.
 */
export function polyfillNetworkingModules(
  context: string,
  params: ProxyAgentParams,
  proxyResolver: ProxyResolver,
): void {
  Logger.logTrace(LogCategory.RootConnectivity, `${networkingLogTag} context=${context} polyfillNetworkingModules`);
  restoreNetworking();
  activity = context === "root" ? "root" : "backend";
  for (const name of proxyVariables) warnIfInvalidEnvVar(name, params.env ?? process.env);

  const agents = new ProxyAgents(proxyResolver, { log: logAgent, onProxyResolved: proxyResolveTelemetry, ...params });
  const saved = {
    http: { request: http.request, get: http.get },
    https: { request: https.request, get: https.get },
    fetch: globalThis.fetch,
  };
  const certificates = new SystemCertificates();

  const choose = (url: URL, method = "GET") => {
    if (url.protocol === "https:") certificates.trust();
    return agents.choose(url, method);
  };

  const replace = (module: typeof http | typeof https, protocol: "http:" | "https:", original: Request) => {
    const request: Request = (...args: unknown[]) => {
      const { url, options, callback } = readArguments(args);
      if (!options.socketPath && (!options.agent || options.agent === module.globalAgent)) {
        const target = getTarget(url, options, protocol);
        const set = choose(target, options.method);
        if (set) options.agent = target.protocol === "https:" ? set.https : set.http;
      }
      return url ? original(url, options, callback) : original(options, callback);
    };
    const get: Request = (...args: unknown[]) => {
      const started = Reflect.apply(request, undefined, args);
      started.end();
      return started;
    };
    Object.assign(module, { request, get });
  };
  replace(http, "http:", saved.http.request);
  replace(https, "https:", saved.https.request);
  syncBuiltinESMExports();

  globalThis.fetch = async (input, init) => {
    const url = URL.parse(input instanceof Request ? input.url : String(input));
    if (!url || !/^https?:$/.test(url.protocol)) return saved.fetch(input, init);
    const method = init?.method ?? (input instanceof Request ? input.method : "GET");
    const dispatcher = await choose(url, method)?.getDispatcher();
    try {
      return await saved.fetch(input, dispatcher ? { dispatcher, ...init } : init);
    } catch (error) {
      throw nameReason(error, url.host);
    }
  };

  restore = () => {
    Object.assign(http, saved.http);
    Object.assign(https, saved.https);
    syncBuiltinESMExports();
    globalThis.fetch = saved.fetch;
    certificates.restore();
    agents.close();
  };
  installed.resolve();
}

/** Settles when requests follow proxies. */
export function getPolyfillPromise(): Promise<void> {
  return installed.promise;
}

/** Puts back what `polyfillNetworkingModules` replaced. */
export function restoreNetworking(): void {
  restore?.();
  restore = undefined;
}

/** Records how a proxy was found. */
export function proxyResolveTelemetry(event: ProxyResolveEvent): void {
  Logger.logTrace(LogCategory.RootConnectivity, `${networkingLogTag} proxyResolveTelemetry`, event);
  postTelemetry({ eventName: "DaxelLumaro.ProxyMetrics", additionalProperties: event }, activity);
}

/** Lines with one of these texts, in lower case, would drown the others: most requests need no proxy. */
const excludedLogTexts = ["proxyresolver#direct"];

/** The log line for a message of the proxy agents; `undefined` for one that isn't worth a line. */
export function formatProxyAgentLogs(message: string, ...args: unknown[]): string | undefined {
  const lowerCaseMessage = message.toLowerCase();
  if (excludedLogTexts.some((text) => lowerCaseMessage.includes(text))) return undefined;
  try {
    if (message.includes("ProxyResolver#tls.connect") || message.includes("ProxyResolver#net.connect")) {
      const [{ method, host, port }] = JSON.parse(String(args[0]));
      return `${networkingLogTag}: ${message} ${method} ${host} ${port}`.trim();
    }
    return `${networkingLogTag}: ${message} ${args.join(" ")}`.trim();
  } catch (error) {
    const reason = CorvaneError.getErrorMessage(error);
    const text = `${networkingLogTag}: Failed to format proxy agent log message: ${reason} ${message}`;
    Logger.logError(LogCategory.RootConnectivity, text);
    return `${networkingLogTag}: ${message}`;
  }
}

function logAgent(message: string, ...args: unknown[]): void {
  if (!Logger.isEnabled(LogCategory.RootConnectivity, LogLevel.Trace)) return;
  const line = formatProxyAgentLogs(message, ...args);
  if (line) Logger.logTrace(LogCategory.RootConnectivity, line);
}

/** `fetch` only says that it failed, and hides the reason in the error's cause: people and logs get the message alone. */
function nameReason(error: unknown, host: string): unknown {
  if (!(error instanceof TypeError) || !(error.cause instanceof Error)) return error;
  const { message, code } = error.cause as NodeJS.ErrnoException;
  // A host with several addresses has a failure for each, and no message of its own.
  error.message += `: ${host}: ${message || code}`;
  return error;
}

/** The arguments of a request: a URL, options, or both, then perhaps a callback. */
function readArguments(args: unknown[]): { url?: URL; options: https.RequestOptions; callback?: Callback } {
  const [first, ...others] = args;
  const url = typeof first === "string" || first instanceof URL ? new URL(first) : undefined;
  const options = url ? others[0] : first;
  return {
    url,
    options: typeof options === "object" ? { ...options } : {},
    callback: others.find((value): value is Callback => typeof value === "function"),
  };
}

function getTarget(url: URL | undefined, options: https.RequestOptions, defaultProtocol: string): URL {
  const protocol = options.protocol ?? url?.protocol ?? defaultProtocol;
  const host = options.hostname ?? options.host ?? url?.hostname ?? "localhost";
  const port = options.port ?? url?.port;
  const isBareIpv6 = host.includes(":") && !host.startsWith("[");
  return new URL(`${protocol}//${isBareIpv6 ? `[${host}]` : host}${port ? `:${port}` : ""}`);
}

/** Adds the certificates of the operating system to those that the runtime trusts. */
class SystemCertificates {
  private previous: string[] | undefined;

  /** Reading them takes some 50 ms: not before the first secure request. */
  trust(): void {
    if (this.previous) return;
    this.previous = tls.getCACertificates("default");
    tls.setDefaultCACertificates([...new Set([...this.previous, ...tls.getCACertificates("system")])]);
  }

  restore(): void {
    if (this.previous) tls.setDefaultCACertificates(this.previous);
  }
}
