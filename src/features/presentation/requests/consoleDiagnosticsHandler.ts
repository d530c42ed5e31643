/*
 * Walks the tree of diagnostic logs depth first and writes each message behind the scopes around
 * it, as in `outer (5 ms) > inner > text`.
 */
import type {
  ClientDiagnostics,
  DiagnosticsLog,
  DiagnosticsMessage,
  DiagnosticsScope,
  DiagnosticsSeverity,
} from "#common/presentation/PresentationDiagnostics.ts";

/** Writes how requests were answered to the developer console. */
export function consoleDiagnosticsHandler({ backendVersion, logs = [] }: ClientDiagnostics): void {
  if (backendVersion) console.info(`Backend version: ${backendVersion}`);
  handleDiagnosticLogs(logs, (message, scopes) => {
    const text = [...scopes.map(describeScope), message.message].join(" > ");
    const { editor, dev } = message.severity;
    // A message with both severities is written twice, and one with neither isn't written at all.
    if (editor) write(editor, text);
    if (dev) write(dev, text);
  });
}

/** Calls the handler for each message, with the scopes that it is in. */
export function handleDiagnosticLogs(
  logs: readonly DiagnosticsLog[],
  handle: (message: DiagnosticsMessage, scopes: readonly DiagnosticsScope[]) => void,
  scopes: readonly DiagnosticsScope[] = [],
): void {
  for (const log of logs) {
    // The scopes are copied on the way down, so logs beside this one don't see its scope.
    if ("message" in log) handle(log, scopes);
    else handleDiagnosticLogs(log.logs ?? [], handle, [...scopes, log]);
  }
}

function describeScope({ scope, duration }: DiagnosticsScope): string {
  // A duration of 0 is still written, as `(0 ms)`.
  return duration === undefined ? scope : `${scope} (${duration} ms)`;
}

function write(severity: DiagnosticsSeverity, text: string): void {
  // `trace` goes to `debug`, since `console.trace` would add a stack trace.
  const method = ({ error: "error", warning: "warn", info: "info", debug: "debug", trace: "debug" } as const)[severity];
  console[method](text);
}
