/*
 * Merges what two audiences want to know about requests into one set of options with one handler.
 * Without a handler there is nobody to tell, so the result is undefined.
 */
import type { ClientDiagnostics, DiagnosticsOptions } from "#common/presentation/PresentationDiagnostics.ts";
import type { RequestDiagnosticsOptions } from "#features/presentation/requests/RpcRequestsHandler.ts";

type DiagnosticsHandler = (diagnostics: ClientDiagnostics) => void;

export interface DiagnosticsProps {
  /** What those who write rulesets want to know. */
  readonly ruleDiagnostics?: { readonly severity?: DiagnosticsOptions["editor"]; readonly handler: DiagnosticsHandler };
  /** What developers want to know. */
  readonly devDiagnostics?: Pick<DiagnosticsOptions, "perf" | "backendVersion"> & {
    readonly severity?: DiagnosticsOptions["dev"];
    readonly handler: DiagnosticsHandler;
  };
}

/** The diagnostics that a component asks for with its requests. */
export function createDiagnosticsOptions({
  ruleDiagnostics,
  devDiagnostics,
}: DiagnosticsProps): RequestDiagnosticsOptions | undefined {
  // A set, so that one function given for both purposes is called once and not twice for the same
  // diagnostics.
  const handlers = new Set(
    [devDiagnostics?.handler, ruleDiagnostics?.handler].filter((handler) => handler !== undefined),
  );
  const [first] = handlers;
  if (!first) return undefined;
  const tellAll: DiagnosticsHandler = (diagnostics) => {
    for (const handler of handlers) handler(diagnostics);
  };
  // Values are compared with undefined and not tested for truth, so false is passed on: `perf:
  // false` stays in the options, while a missing `perf` leaves no key.
  return {
    ...(devDiagnostics?.perf !== undefined && { perf: devDiagnostics.perf }),
    ...(devDiagnostics?.severity !== undefined && { dev: devDiagnostics.severity }),
    ...(ruleDiagnostics?.severity !== undefined && { editor: ruleDiagnostics.severity }),
    ...(devDiagnostics?.backendVersion !== undefined && { backendVersion: devDiagnostics.backendVersion }),
    handler: handlers.size === 1 ? first : tellAll,
  };
}
