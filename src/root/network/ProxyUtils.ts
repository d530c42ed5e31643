import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Opens every log line about proxies. */
export const networkingLogTag = "PolyfillNetworking";

export const proxyVariables = ["HTTP_PROXY", "HTTPS_PROXY", "ALL_PROXY", "http_proxy", "https_proxy", "all_proxy"];

/** Warns when a proxy variable lacks its protocol, which some programs need. */
export function warnIfInvalidEnvVar(name: string, env: NodeJS.ProcessEnv): void {
  const value = env[name];
  if (!value || value.includes("://")) return;
  const message = `The "${name}" environment variable is set without a protocol. Please add the protocol`;
  const example = '(for example "http://proxy.example.com:8080", not "proxy.example.com:8080")';
  Logger.logWarning(LogCategory.RootConnectivity, `${networkingLogTag}: ${message} ${example}`);
}

/** The URL without the user name and password in it. */
export function sanitizeUrlForLogging(url: string | undefined): string {
  if (!url) return "";
  const parsed = URL.parse(url);
  if (!parsed) return "<invalid-url>";
  if (parsed.username) parsed.username = "****";
  if (parsed.password) parsed.password = "****";
  return parsed.href;
}

/** Hides user names and passwords of proxies that an error text names, as in "PROXY user:password@host:8080; DIRECT". */
export function sanitizeProxyCredentialsForLogging(value: string): string {
  return value.replace(/\b(PROXY|HTTPS?|SOCKS\d?)\s+([^\s;]+)/g, (text, type: string, address: string) => {
    const scheme = type === "HTTPS" ? "https" : type.startsWith("SOCKS") ? "socks" : "http";
    const url = URL.parse(`${scheme}://${address}`);
    // A "/", "#" or "?" in a password ends the address too early: what follows would show a part of it.
    if (!url || (address.includes("@") && !url.username && !url.password)) return `${type} <invalid-proxy>`;
    // Without credentials it may be no address at all, as in "HTTP 404".
    if (!address.includes("@")) return text;
    return `${type} ${sanitizeUrlForLogging(url.href).slice(`${scheme}://`.length).replace(/\/$/, "")}`;
  });
}
