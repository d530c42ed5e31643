/** What keeps a host from being reached. */
export type NetworkIssue =
  /** The name doesn't resolve. */
  | "dnsFailed"
  /** The machine has no network. */
  | "offline"
  /** The proxy demands a login. */
  | "proxyAuth"
  /** The proxy refuses to connect to the host. */
  | "proxyRefused"
  | "proxyUnreachable"
  /** The host's certificate isn't trusted. */
  | "tlsUntrusted"
  | "timeout"
  /** Refused, reset, blocked, or answered with nothing. */
  | "connectionBlocked"
  /** One network stack gets through, the other doesn't. */
  | "partiallyReachable"
  | "unknown";

export type DnsProbe =
  { readonly ok: true; readonly addresses: readonly string[] } | { readonly ok: false; readonly error: string };

/** A probe of the shell's network stack, which the page uses too. */
export type ShellStackProbe =
  { readonly ok: true; readonly httpStatus: number } | { readonly ok: false; readonly error: string };

/** A probe of the runtime's own HTTPS client. */
export type RuntimeStackProbe = { readonly ok: true } | { readonly ok: false; readonly error: string };

export interface CertificateSummary {
  /** Who signed the host's certificate. */
  readonly issuer: string;
  /** Who signed the last certificate of the chain. */
  readonly root: string;
  /** False when the chain ends at a company's own root, as it does behind a proxy that reads along. */
  readonly isPublicRoot: boolean;
  readonly trusted: boolean;
  readonly trustError?: string;
}

export interface DomainProbes {
  /** "DIRECT", the proxy in force, or "unknown". */
  readonly proxy: string;
  readonly shell: ShellStackProbe;
  readonly runtime: RuntimeStackProbe;
  readonly certificate?: CertificateSummary;
}

export interface DomainReport extends DomainProbes {
  readonly host: string;
  readonly dns: DnsProbe;
  readonly status: "ok" | "error";
  readonly issue?: NetworkIssue;
}

export interface NetworkDiagnosticsReport {
  /** ISO 8601. */
  readonly generatedAt: string;
  readonly lumaroVersion: string;
  /** Operating system and processor, as in "linux x64". */
  readonly platform: string;
  readonly durationMs: number;
  /** Why the product's services couldn't be looked up. */
  readonly rovaLookupError?: string;
  readonly domains: readonly DomainReport[];
}
