import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";

export function signIn(): void {
  LumaroIpcApp.callRoot.signIn().catch(reportFailure);
}
export function signOut(): void {
  LumaroIpcApp.callRoot.signOut().catch(reportFailure);
}
