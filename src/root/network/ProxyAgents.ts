import http from "node:http";
import https from "node:https";
import type { ProxyAgent } from "undici";
import { proxyVariables } from "./ProxyUtils.ts";

export interface ProxyResolver {
  /** "DIRECT", "PROXY host:port" or "HTTPS host:port" for a request to this URL. */
  resolveProxyWithRequest(url: string): string;
}

/** How long it took to find a proxy, told once for each. */
export interface ProxyResolveEvent {
  /** "PROXY" or "HTTPS". */
  readonly proxyType: string;
  readonly durationMs: number;
}

export interface ProxyAgentParams {
  /** Where the user names and passwords of proxies stand; the process's environment unless given. */
  readonly env?: NodeJS.ProcessEnv;
  readonly log?: (message: string, ...args: unknown[]) => void;
  readonly onProxyResolved?: (event: ProxyResolveEvent) => void;
}

/** What sends requests through one proxy: agents for the runtime's own clients, a dispatcher for `fetch`. */
export interface ProxyAgentSet {
  readonly http: http.Agent;
  readonly https: https.Agent;
  /** Loaded when it is first asked for: that takes a while, and many starts never need it. */
  getDispatcher(): Promise<ProxyAgent>;
  close(): void;
}

/** Keeps the agents of every proxy that the resolver has named. */
export class ProxyAgents {
  private readonly resolver: ProxyResolver;
  private readonly params: ProxyAgentParams;
  private readonly sets = new Map<string, ProxyAgentSet>();

  constructor(resolver: ProxyResolver, params: ProxyAgentParams) {
    this.resolver = resolver;
    this.params = params;
  }

  /** The agents for a request; `undefined` when it goes out directly. */
  choose(url: URL, method: string): ProxyAgentSet | undefined {
    const start = performance.now();
    const proxy = this.resolver.resolveProxyWithRequest(url.href);
    const [, type, address] = /^(PROXY|HTTPS?) ([^\s;]+)/.exec(proxy) ?? [];
    const isSecure = url.protocol === "https:";
    if (!type || !address) {
      this.params.log?.("ProxyResolver#direct", url.host);
      return undefined;
    }
    const connection = { method, host: url.hostname, port: url.port || (isSecure ? "443" : "80") };
    this.params.log?.(`ProxyResolver#${isSecure ? "tls" : "net"}.connect`, JSON.stringify([connection]));
    let set = this.sets.get(proxy);
    if (!set) {
      set = createAgentSet(this.addCredentials(new URL(`${type === "HTTPS" ? "https" : "http"}://${address}`)));
      this.sets.set(proxy, set);
      this.params.onProxyResolved?.({ proxyType: type, durationMs: performance.now() - start });
    }
    return set;
  }

  /** Ends all connections to proxies. */
  close(): void {
    for (const set of this.sets.values()) set.close();
    this.sets.clear();
  }

  /** A resolver names no credentials: they stand in the variable that names the same proxy. */
  private addCredentials(proxy: URL): URL {
    const { env = process.env } = this.params;
    for (const name of proxyVariables) {
      const value = env[name] ?? "";
      const candidate = URL.parse(value.includes("://") ? value : `http://${value}`);
      if (candidate?.host !== proxy.host || !candidate.username) continue;
      proxy.username = candidate.username;
      proxy.password = candidate.password;
      break;
    }
    return proxy;
  }
}

function createAgentSet({ href }: URL): ProxyAgentSet {
  const httpAgent = new http.Agent({ keepAlive: true, proxyEnv: { http_proxy: href } });
  const httpsAgent = new https.Agent({ keepAlive: true, proxyEnv: { https_proxy: href } });
  let dispatcher: Promise<ProxyAgent> | undefined;
  return {
    http: httpAgent,
    https: httpsAgent,
    getDispatcher() {
      dispatcher ??= import("undici").then((undici) => new undici.ProxyAgent({ uri: href, proxyTunnel: false }));
      return dispatcher;
    },
    close() {
      httpAgent.destroy();
      httpsAgent.destroy();
      dispatcher?.then((agent) => agent.destroy()).catch(() => {});
    },
  };
}
