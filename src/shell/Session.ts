import type { Agent, RequestInit as AgentRequestInit } from "undici";

/** How the app reaches the network, and what its pages may use. */
export class Session {
  /** Decides requests of the page, such as "geolocation" or "clipboard-read". All are refused without a handler. */
  permissionHandler: ((permission: string) => boolean | Promise<boolean>) | undefined;
  private readonly environment: NodeJS.ProcessEnv;
  private agent: Agent | undefined;

  constructor(environment: NodeJS.ProcessEnv = process.env) {
    this.environment = environment;
  }

  /** "DIRECT", "PROXY host:port" or "HTTPS host:port", from the environment's variables. */
  resolveProxy(url: string): string {
    const proxy = this.findProxy(new URL(url));
    return proxy ? `${proxy.protocol === "https:" ? "HTTPS" : "PROXY"} ${hostAndPort(proxy)}` : "DIRECT";
  }

  /** Fetches the way that `resolveProxy` names. */
  async fetch(input: string | URL, init?: RequestInit): Promise<Response> {
    // Loaded on first use: it takes longer than all the rest of the shell.
    const { Agent, Pool, ProxyAgent, fetch: fetchWithAgent } = await import("undici");
    this.agent ??= new Agent({
      factory: (origin, options) => {
        const proxy = this.findProxy(new URL(origin));
        return proxy ? new ProxyAgent(proxy.href) : new Pool(origin, options);
      },
    });
    const options = { ...init, dispatcher: this.agent } as AgentRequestInit;
    return (await fetchWithAgent(input, options)) as unknown as Response;
  }

  /** Makes the browser use the same proxies. Without any in the environment it follows the system's settings. */
  get browserSwitches(): string[] {
    const proxies = (["http", "https"] as const).flatMap((scheme) => {
      const proxy = this.proxyFor(scheme);
      return proxy ? [`${scheme}=${proxy.protocol}//${hostAndPort(proxy)}`] : [];
    });
    if (proxies.length === 0) return [];
    const exempt = this.exemptions().map((entry) => (entry.startsWith(".") ? `*${entry}` : entry));
    return [`--proxy-server=${proxies.join(";")}`, `--proxy-bypass-list=${exempt.join(";")}`];
  }

  /** Whether the page may use something. The caller sets it in the browser. */
  async isPermitted(permission: string): Promise<boolean> {
    return (await this.permissionHandler?.(permission)) === true;
  }

  private findProxy({ protocol, hostname, port }: URL): URL | undefined {
    const isSecure = protocol === "https:" || protocol === "wss:";
    if (this.isExempt(hostname, port || (isSecure ? "443" : "80"))) return undefined;
    return this.proxyFor(isSecure ? "https" : "http");
  }

  private variable(name: string): string | undefined {
    return this.environment[name] || this.environment[name.toUpperCase()] || undefined;
  }

  private proxyFor(scheme: "http" | "https"): URL | undefined {
    const value = this.variable(`${scheme}_proxy`) ?? this.variable("all_proxy");
    if (value === undefined) return undefined;
    const proxy = URL.parse(value.includes("://") ? value : `http://${value}`);
    return proxy && /^https?:$/.test(proxy.protocol) ? proxy : undefined;
  }

  private exemptions(): string[] {
    return (this.variable("no_proxy") ?? "").split(/[\s,]+/).filter(Boolean);
  }

  private isExempt(hostname: string, port: string): boolean {
    if (/^(localhost|.*\.localhost|127\..*|\[::1\])$/.test(hostname)) return true;
    return this.exemptions().some((entry) => {
      const [, name, onlyPort] = /^\*?\.?(.*?)(?::(\d+))?$/.exec(entry.toLowerCase()) ?? [];
      if (onlyPort !== undefined && onlyPort !== port) return false;
      return entry === "*" || hostname === name || hostname.endsWith(`.${name}`);
    });
  }
}

function hostAndPort({ hostname, port, protocol }: URL): string {
  return `${hostname}:${port || (protocol === "https:" ? "443" : "80")}`;
}
