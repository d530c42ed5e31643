import { arch, platform } from "node:process";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { mapWithConcurrency } from "#root/async/mapWithConcurrency.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { sanitizeProxyCredentialsForLogging } from "#root/network/ProxyUtils.ts";
import type { Translate } from "#root/Translate.ts";
import type { Session } from "#shell/Session.ts";
import { classifyDomain } from "./classifyDomain.ts";
import { createIssueDescriber, formatNetworkDiagnosticsReport } from "./formatNetworkDiagnosticsReport.ts";
import type { DomainReport, NetworkDiagnosticsReport } from "./NetworkDiagnosticsReport.ts";
import { probeDns, probeRuntimeStack, probeShellStack, probeTimeoutMs } from "./probes.ts";

const maxConcurrentHosts = 8;

export interface NetworkDiagnosticsOptions {
  readonly session: Pick<Session, "fetch" | "resolveProxy">;
  /** Hosts that are checked even when no services can be looked up. */
  readonly hosts: readonly string[];
  /** Looks up the addresses of the product's cloud services, by discovery key. */
  getRovaUrls?(options: { signal: AbortSignal }): Promise<Readonly<Record<string, string>>>;
  readonly translate: Translate;
}

/** Finds out which hosts of the product can't be reached and why, and writes a report for support. */
export async function runNetworkDiagnostics(options: NetworkDiagnosticsOptions): Promise<NetworkDiagnosticsReport> {
  const start = Date.now();
  const { hosts, error } = await lookupRovaHosts(options);
  const domains = await mapWithConcurrency(
    getDiagnosticHosts([...hosts, ...options.hosts]),
    maxConcurrentHosts,
    (host) => diagnoseHost(host, options.session),
  );
  const report: NetworkDiagnosticsReport = {
    generatedAt: new Date(start).toISOString(),
    lumaroVersion: getLumaroVersion(),
    platform: `${platform} ${arch}`,
    durationMs: Date.now() - start,
    rovaLookupError: error,
    domains,
  };
  Logger.logInfo(LogCategory.RootConnectivity, "Network diagnostics completed", {
    durationMs: report.durationMs,
    problems: domains
      .filter(({ status }) => status !== "ok")
      .map(({ host, issue, proxy, shell, runtime, certificate }) => ({
        host,
        issue,
        proxy,
        shell,
        runtime,
        certificate,
      })),
  });
  await writeNetworkDiagnosticsReport(report, options.translate);
  return report;
}

export async function diagnoseHost(host: string, session: NetworkDiagnosticsOptions["session"]): Promise<DomainReport> {
  const [dns, shell, { result: runtime, certificate }] = await Promise.all([
    probeDns(host),
    probeShellStack(host, session),
    probeRuntimeStack(host),
  ]);
  const probes = { proxy: resolveProxy(host, session), shell, runtime, certificate };
  return { host, dns, ...probes, ...classifyDomain(probes) };
}

/** The hosts of the product's cloud services. */
export async function lookupRovaHosts({
  getRovaUrls,
}: Pick<NetworkDiagnosticsOptions, "getRovaUrls">): Promise<{ hosts: string[]; error?: string }> {
  if (!getRovaUrls) return { hosts: [] };
  try {
    const urls = await getRovaUrls({ signal: AbortSignal.timeout(probeTimeoutMs) });
    return { hosts: Object.values(urls).flatMap((url) => URL.parse(url)?.hostname || []) };
  } catch (error) {
    const details = CorvaneError.getErrorProps(error);
    Logger.logWarning(LogCategory.RootConnectivity, "Network diagnostics: Rova lookup failed", details);
    return { hosts: [], error: sanitizeProxyCredentialsForLogging(details.message) };
  }
}

/** Writes the report as text to its known path. Never fails. */
export async function writeNetworkDiagnosticsReport(
  report: NetworkDiagnosticsReport,
  translate: Translate,
): Promise<void> {
  try {
    const text = formatNetworkDiagnosticsReport(report, createIssueDescriber(translate), { includeProxy: true });
    await FileHandlerIO.writeFile(knownPaths.networkDiagnosticsReportPath, `${text}\n`);
  } catch (error) {
    const details = CorvaneError.getErrorProps(error);
    Logger.logWarning(LogCategory.RootConnectivity, "Failed to write network diagnostics report", details);
  }
}

/** Each host once, in the order of its first mention. */
function getDiagnosticHosts(hosts: readonly string[]): string[] {
  return [...new Set(hosts.map((host) => host.toLowerCase()))];
}

function resolveProxy(host: string, session: NetworkDiagnosticsOptions["session"]): string {
  try {
    return session.resolveProxy(`https://${host}/`);
  } catch {
    return "unknown";
  }
}
