import { isLumaroInE2E, isPackaged, isPrerelease } from "#root/files/getLumaroVersion.ts";
import { hostServices } from "#root/HostServices.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import type { ProfileInvocation } from "./ProfileInvocation.ts";

/** The title of the startup app, else of the product, and what kind of run this is. */
export async function getWindowTitle(invocation: ProfileInvocation | undefined): Promise<string> {
  if (!invocation) throw new Error(RootLocalization.translate("errors.noProfileInvocation"));
  const { initOptions } = invocation;
  const appId = initOptions.applicationConfig?.appId;
  const appTitle = appId && (await hostServices.apps?.resolveInstanceTitle(initOptions, appId));
  let title = appTitle || RootLocalization.translate("about.DaxelLumaro");
  if (!isPackaged()) title += ` ${RootLocalization.translate("devMode")}`;
  if (isLumaroInE2E()) title += ` (${RootLocalization.translate("header.title.e2e")})`;
  if (isPrerelease()) {
    const stage = process.env.VRNX_URL_PREFIX ? "qa" : "prod";
    title += ` (${RootLocalization.translate(`header.title.${stage}`)})`;
  }
  return title;
}
