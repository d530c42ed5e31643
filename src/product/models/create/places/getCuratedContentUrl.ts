import { getHostBridge } from "#common/host/HostBridge.ts";
import { expectDefined } from "#core/expectDefined.ts";

/** Returns where the cloud has maps and addresses of others. `urlPrefix` names another environment, such as "qa-". */
export function getCuratedContentUrl(urlPrefix = ""): string {
  const { services } = getHostBridge()._rootProcess.initOptions;
  const { api } = expectDefined(services, "This build has no cloud services");
  return `${api.replace("://", `://${urlPrefix}`)}/curated-content/google`;
}
