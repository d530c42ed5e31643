import type {
  ClientDiagnostics,
  DiagnosticsLog,
  DiagnosticsOptions,
  DiagnosticsSeverity,
} from "#common/presentation/PresentationDiagnostics.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";

/** From the gravest. */
const severities: readonly DiagnosticsSeverity[] = ["error", "warning", "info", "debug", "trace"];

/** Collects what a request wants to know of how it was answered. */
export class RequestLog {
  private readonly options: DiagnosticsOptions;
  private readonly logs: DiagnosticsLog[] = [];

  constructor(options: DiagnosticsOptions = {}) {
    this.options = options;
  }

  /** Adds a message for those who write rulesets, and for developers. */
  add(severity: DiagnosticsSeverity, createMessage: () => string): void {
    const isWanted = (least: boolean | DiagnosticsSeverity | undefined) =>
      least !== undefined && least !== false && severities.indexOf(severity) <= severities.indexOf(toSeverity(least));
    const dev = isWanted(this.options.dev);
    const editor = isWanted(this.options.editor);
    if (!dev && !editor) return;
    const severityOf = { ...(dev && { dev: severity }), ...(editor && { editor: severity }) };
    this.logs.push({ message: createMessage(), severity: severityOf });
  }

  /** Runs a step of the request, and notes how long it takes. */
  async time<T>(scope: string, run: () => Promise<T>): Promise<T> {
    const { perf } = this.options;
    if (perf === undefined || perf === false) return run();
    const start = performance.now();
    const result = await run();
    const duration = performance.now() - start;
    if (perf === true || duration >= perf.minimumDuration) this.logs.push({ scope, duration });
    return result;
  }

  /** `undefined` when nothing was asked for. */
  toDiagnostics(): ClientDiagnostics | undefined {
    const { backendVersion, perf, dev, editor } = this.options;
    if (!backendVersion && !perf && !dev && !editor) return undefined;
    return {
      ...(backendVersion && { backendVersion: PresentationRpcInterface.interfaceVersion }),
      ...(this.logs.length > 0 && { logs: this.logs }),
    };
  }
}

function toSeverity(least: true | DiagnosticsSeverity): DiagnosticsSeverity {
  return least === true ? "error" : least;
}
