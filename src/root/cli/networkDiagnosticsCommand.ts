/*
 * Runs the network diagnosis as a command: it gathers the hosts and service addresses, has them
 * tested through a new session, prints the report and turns its result into the exit code. An
 * exception on the way also ends with 1, so that code alone doesn't tell an unreachable host from
 * a failed diagnosis.
 */
import { knownPaths } from "#root/files/knownPaths.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import {
  createIssueDescriber,
  formatNetworkDiagnosticsReport,
} from "#root/network/diagnostics/formatNetworkDiagnosticsReport.ts";
import { getServiceUrls } from "#root/network/diagnostics/getServiceUrls.ts";
import { runNetworkDiagnostics } from "#root/network/diagnostics/runNetworkDiagnostics.ts";
import { internetTestUrls } from "#root/network/isInternetConnected.ts";
import { getPolyfillPromise } from "#root/network/PolyfillNetworking.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { readServiceAddresses } from "#root/settings/serviceAddresses.ts";
import { Session } from "#shell/Session.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";

/** Prints which hosts can't be reached and why. The exit code is 1 when there is such a host. */
export async function runNetworkDiagnosticsCommand(): Promise<void> {
  try {
    const session = new Session();
    await getPolyfillPromise();
    const translate = RootLocalization.translate;
    // The report is about hosts, so the test URLs are cut down to their host names.
    const hosts = internetTestUrls.map((url) => new URL(url).hostname);
    // The services of this machine need no network.
    const getRovaUrls = async () => getServiceUrls(readServiceAddresses(undefined));
    // The addresses are handed over as a function, so they are read when the diagnosis asks for
    // them and not before.
    const report = await runNetworkDiagnostics({ session, hosts, translate, getRovaUrls });
    logCLIMessage(formatNetworkDiagnosticsReport(report, createIssueDescriber(translate)));
    logCLIMessage(`\nReport file: ${knownPaths.networkDiagnosticsReportPath}`);
    // One domain with the status "error" is enough for 1; other statuses leave it at 0.
    QuitHandler.exitImmediately(report.domains.some(({ status }) => status === "error") ? 1 : 0);
  } catch (error) {
    logCLIException(error);
    QuitHandler.exitImmediately(1);
  }
}
