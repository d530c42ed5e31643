/*
 * Creates the access token client on first use and connects it to the root's calls and events.
 * From then on, each token change is logged and copied to the authorization state, where other
 * code can read it without asking the client.
 */
import { LogCategory } from "#common/host/LogCategory.ts";
import { obfuscateStringForLogging } from "#common/host/obfuscateStringForLogging.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { DesktopRendererAuthorization } from "./DesktopRendererAuthorization.ts";

let client: DesktopRendererAuthorization | undefined;

/** The page's one client for access tokens. */
export function getAuthorizationClient(): DesktopRendererAuthorization {
  if (client) return client;
  client = new DesktopRendererAuthorization(LumaroIpcApp.callRoot, LumaroIpcApp.rootProcessEvents);
  // Added before the client is handed out, so the first token isn't missed. Signing out stores "",
  // which counts as no token.
  client.onAccessTokenChanged.addListener((accessToken) => {
    const message = `onAccessTokenChanged to ${accessToken ? obfuscateStringForLogging(accessToken) : "BLANK"}`;
    Logger.logTrace(LogCategory.Frontend, message);
    useAuthorizationState.setState({ accessToken });
  });
  return client;
}
