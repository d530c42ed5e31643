import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { hostServices } from "#root/HostServices.ts";
import { openWithSystem } from "#shell/openWithSystem.ts";

/** Nobody clicks more links in this many milliseconds. */
const linkLimit = { count: 10, milliseconds: 10_000 };
let opened: number[] = [];

/** Opens what the page may not show itself, with the system's program for it. Never fails. */
export async function openLink(url: string, pageOrigin: string, initOptions: BackendInitOptions): Promise<void> {
  const now = performance.now();
  opened = opened.filter((time) => now - time < linkLimit.milliseconds);
  try {
    if (opened.length >= linkLimit.count) throw new Error("The page opens too many links at once");
    opened.push(now);
    await openWithSystem(resolveLink(url, pageOrigin, initOptions));
  } catch (error) {
    const details = { url, error: CorvaneError.getErrorMessage(error) };
    Logger.logWarning(LogCategory.Root, "A link could not be opened", details);
  }
}

function resolveLink(url: string, pageOrigin: string, initOptions: BackendInitOptions): string {
  if (url.startsWith("lumaro-app:")) {
    if (!hostServices.apps) throw new Error("There are no apps");
    return hostServices.apps.resolveLumaroAppUrl(url, initOptions);
  }
  // The page's server handles no other requests.
  if (url === `${pageOrigin}/eula.pdf`) return pathToFileURL(join(getProductFolder(), "public", "eula.pdf")).href;
  // The link may stand in anybody's model: a file that it names could be a program.
  if (!/^(https?|mailto):/i.test(url)) throw new Error("A page may only have web and mail addresses opened");
  return url;
}
