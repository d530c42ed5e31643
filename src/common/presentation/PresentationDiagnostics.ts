export type DiagnosticsSeverity = "error" | "warning" | "info" | "debug" | "trace";

/** What a request wants to know of how it was answered. */
export interface DiagnosticsOptions {
  /** Whether to take the time; with a number, only of what took longer, in ms. */
  readonly perf?: boolean | { readonly minimumDuration: number };
  /** The least severity of messages for developers; `true` means errors. */
  readonly dev?: boolean | DiagnosticsSeverity;
  /** The least severity of messages for those who write rulesets; `true` means errors. */
  readonly editor?: boolean | DiagnosticsSeverity;
  readonly backendVersion?: boolean;
}

export interface DiagnosticsMessage {
  readonly message: string;
  readonly severity: { readonly dev?: DiagnosticsSeverity; readonly editor?: DiagnosticsSeverity };
}

export interface DiagnosticsScope {
  readonly scope: string;
  /** In ms. */
  readonly duration?: number;
  readonly logs?: readonly DiagnosticsLog[];
}

export type DiagnosticsLog = DiagnosticsMessage | DiagnosticsScope;

export interface ClientDiagnostics {
  readonly backendVersion?: string;
  readonly logs?: readonly DiagnosticsLog[];
}
