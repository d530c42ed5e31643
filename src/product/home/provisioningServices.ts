/*
 * Keeps one set of provisioning services for the person signed in, and loads the texts that
 * project screens need. Nothing here listens for a change of person or rights: it is noticed at
 * the next call, which then replaces the whole set.
 */
import { expectDefined } from "#core/expectDefined.ts";
import { provisioningTexts } from "#features/provisioning/provisioningTexts.ts";
import { isRuvAdmin } from "#features/provisioning/queries/isRuvAdmin.ts";
import { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";

let services: ProvisioningServices | undefined;

/** The services of the signed-in person. Somebody else begins without what was cached. */
export function getProvisioningServices(): ProvisioningServices {
  const { user, orgPermissions } = useAppState.getState();
  const id = user?.id ?? "";
  const { accessToken } = useAuthorizationState.getState();
  // Either source is enough. If the result changes while the same person stays signed in, the set
  // is rebuilt too.
  const isAdministrator = orgPermissions.includes("daxels_modify") || isRuvAdmin(accessToken);
  // On the first call `undefined` differs from the id, which is always a string, so the right side
  // never reads `user` of a missing set.
  if (services?.user.id !== id || services.user.isAdministrator !== isAdministrator)
    services = new ProvisioningServices(
      expectDefined(getCloudClients(), "This build has no cloud services").send,
      { id, isAdministrator },
      () => LumaroIpcApp.ipcCall.getCoordinateReferenceSystems(),
    );
  return services;
}

/** Call it before a screen about projects is drawn. Without its texts it speaks English. */
export async function loadProvisioningTexts(): Promise<void> {
  const localization = DaxelLumaroLocalization.instance;
  // A failure is reported and not thrown, so the screen that waits for this still opens.
  if (localization && !provisioningTexts.initialized)
    await provisioningTexts.initialize(localization).catch(reportFailure);
}
