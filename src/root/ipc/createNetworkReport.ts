/*
 * Runs the network diagnostics in the session of the current desktop shell and turns the result
 * into two forms: a translated issue for each domain, and one text of the whole report. Both come
 * from the same run, so they can't disagree.
 */
import type { NetworkReport } from "#common/host/NetworkReport.ts";
import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import {
  createIssueDescriber,
  formatNetworkDiagnosticsReport,
  getFailedNetworkStacks,
} from "#root/network/diagnostics/formatNetworkDiagnosticsReport.ts";
import { getServiceUrls } from "#root/network/diagnostics/getServiceUrls.ts";
import { runNetworkDiagnostics } from "#root/network/diagnostics/runNetworkDiagnostics.ts";
import { internetTestUrls } from "#root/network/isInternetConnected.ts";

/** Finds out which hosts can't be reached, and why. */
export async function createNetworkReport(services: ServiceAddresses | undefined): Promise<NetworkReport> {
  if (!HostShell.current) throw new Error("There is no window whose network could be tested");
  const { session } = HostShell.current.app;
  const { translate } = RootLocalization;
  const report = await runNetworkDiagnostics({
    session,
    translate,
    hosts: internetTestUrls.map((url) => new URL(url).hostname),
    getRovaUrls: async () => getServiceUrls(services),
  });
  const domains = report.domains.map((domain) => ({
    host: domain.host,
    issue:
      domain.issue &&
      translate(`networkDiagnostics.issues.${domain.issue}`, {
        issuer: domain.certificate?.root ?? translate("networkDiagnostics.unknownIssuer"),
        proxy: domain.proxy,
        failedStack: getFailedNetworkStacks(domain),
      }),
  }));
  const text = formatNetworkDiagnosticsReport(report, createIssueDescriber(translate), {
    includeProxy: true,
    includeCertificateRoots: true,
    includeLegend: true,
  });
  return { generatedAt: report.generatedAt, domains, text };
}
