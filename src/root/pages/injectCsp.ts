import { join } from "node:path";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import type { PageServer } from "#shell/PageServer.ts";
import { getHashSource, injectCspHeader } from "./contentSecurityPolicy.ts";
import { mapServerRoute } from "./MapServerRoute.ts";
import { registerHttpProtocol, registerPageProtocol } from "./registerPageProtocol.ts";

/** Serves the page of a profile, each document with its policy. */
export function injectCsp(profileName: string, server: PageServer): void {
  if (!ProfilesHandler.profileBasedInvocation)
    throw new Error(RootLocalization.translate("errors.profileNotFound", { profileName }));
  const { services } = ProfilesHandler.profileBasedInvocation.initOptions;
  // Services elsewhere are allowed by "https:".
  const local = services?.api.startsWith("http:") ? [new URL(services.api).origin] : [];
  const sources = { "connect-src": local, "img-src": local };
  mapServerRoute.addTo(server);
  const devServerUrl = isPackaged() ? undefined : process.env.LUMARO_DEV_SERVER;
  if (devServerUrl)
    registerHttpProtocol(server, devServerUrl, (html) => injectDevelopmentCsp(html, devServerUrl, sources));
  else registerPageProtocol(server, join(getProductFolder(), "dist", "page"), (html) => injectCspHeader(html, sources));
}

/** The development server puts scripts of its own into the page, and tells it over a web socket what has changed. */
function injectDevelopmentCsp(
  html: string,
  devServerUrl: string,
  sources: Record<"connect-src" | "img-src", string[]>,
): string {
  const scripts = html.matchAll(/<script\b[^>]*>(.+?)<\/script>/gs);
  return injectCspHeader(html, {
    ...sources,
    "script-src": Array.from(scripts, ([, content]) => getHashSource(content)),
    "connect-src": [...sources["connect-src"], devServerUrl.replace("http", "ws")],
  });
}
