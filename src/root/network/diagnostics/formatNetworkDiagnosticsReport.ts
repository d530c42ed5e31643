import type { Translate } from "#root/Translate.ts";
import type { DomainReport, NetworkDiagnosticsReport, NetworkIssue } from "./NetworkDiagnosticsReport.ts";

export type DescribeIssue = (issue: NetworkIssue, domain: DomainReport) => string;

export interface NetworkReportFormat {
  readonly includeProxy?: boolean;
  readonly includeCertificateRoots?: boolean;
  readonly includeLegend?: boolean;
}

const legend = `
A host is "ok" when both network stacks reach it: that of the window (shell) and that of the background processes
(runtime). A certificate root that isn't public belongs to a company or a program that reads encrypted traffic.`;

/** The report as text, a line or more for each host. */
export function formatNetworkDiagnosticsReport(
  report: NetworkDiagnosticsReport,
  describeIssue: DescribeIssue,
  { includeProxy = false, includeCertificateRoots = false, includeLegend = false }: NetworkReportFormat = {},
): string {
  const { generatedAt, lumaroVersion, platform, durationMs, rovaLookupError, domains } = report;
  const lines = [`Network diagnostics of ${generatedAt}`];
  lines.push(`Version ${lumaroVersion}, ${platform}, ${(durationMs / 1000).toFixed(1)} s`, "");
  if (rovaLookupError) lines.push(`The list of services is incomplete: ${rovaLookupError}`, "");
  for (const domain of domains) {
    const { host, proxy, certificate, issue } = domain;
    lines.push(`${domain.status === "ok" ? "ok   " : "ERROR"} ${host}`);
    if (issue) lines.push(`      ${describeIssue(issue, domain)}`);
    if (includeProxy) lines.push(`      Proxy: ${proxy}`);
    if (includeCertificateRoots && certificate) {
      lines.push(`      Certificate root: ${certificate.root}${certificate.isPublicRoot ? "" : " (not public)"}`);
    }
  }
  if (domains.length === 0) lines.push("No hosts to check.");
  if (includeLegend) lines.push(legend);
  return lines.join("\n");
}

/** Describes issues in English, the language that support reads. */
export function createIssueDescriber(translate: Translate): DescribeIssue {
  return (issue, domain) =>
    translate(`networkDiagnostics.issues.${issue}`, {
      lng: "en",
      issuer: domain.certificate?.root ?? translate("networkDiagnostics.unknownIssuer", { lng: "en" }),
      proxy: domain.proxy,
      failedStack: getFailedNetworkStacks(domain),
    });
}

/** "shell", "runtime", or both. */
export function getFailedNetworkStacks({ shell, runtime }: DomainReport): string {
  return [shell.ok ? "" : "shell", runtime.ok ? "" : "runtime"].filter(Boolean).join(", ");
}
