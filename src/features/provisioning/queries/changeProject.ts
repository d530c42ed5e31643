/*
 * Sends changes to the services and then brings the query cache in line with them. Changes of the
 * project record go through a helper that has the project and the lists read again, even after a
 * failure. The boundary and the coordinate system are written into the cache directly, under the
 * keys that the reading hooks use. Errors reach the caller, which can show or collect them.
 */
import type { ProjectUpdate, ProvisionStarted, SelectedCrs } from "#clients/provisioning/provisioningRecords.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import type { ProvisioningServices } from "./ProvisioningServices.ts";
import { DaxelsApiKeys, MapServiceApiKeys, ProvisionApiKeys, PssApiKeys } from "./queryKeys.ts";

/** Each of these changes something at a service, and keeps the answers that are cached true. */
export type Change<Argument> = (services: ProvisioningServices, argument: Argument) => Promise<void>;

export const updateProject: Change<{ readonly id: string; readonly project: ProjectUpdate }> = (
  services,
  { id, project },
) => refreshAfter(services, id, services.projects.updateProject(id, project));

export const uploadImage: Change<{ readonly daxelId: string; readonly image: Blob }> = (services, { daxelId, image }) =>
  refreshAfter(services, daxelId, services.projects.uploadDaxelImage(daxelId, image));

export const deleteImage: Change<string> = (services, daxelId) =>
  refreshAfter(services, daxelId, services.projects.deleteDaxelImage(daxelId));

export const setMediaIndexing: Change<{ readonly daxelId: string; readonly isEnabled: boolean }> = (services, change) =>
  refreshAfter(services, change.daxelId, services.projects.setMediaIndexing(change));

export const deleteDaxel: Change<string> = async (services, id) => {
  await services.projects.deleteDaxel(id);
  // Removed rather than invalidated, because invalidating would make an open screen ask for a
  // project that is gone. When the deletion is refused, this isn't reached and the cache stays as
  // it was.
  services.queries.removeQueries({ queryKey: DaxelsApiKeys.daxel(id) });
  await refreshLists(services);
};

export const updateDaxelParent: Change<{ readonly instanceId: string; readonly parentId: string }> = async (
  services,
  { instanceId, parentId },
) => {
  await refreshAfter(services, instanceId, services.projects.updateDaxelParent(instanceId, parentId));
  // The line above covers the moved project and the lists; the record of its new parent has a key
  // of its own.
  await services.queries.invalidateQueries({ queryKey: DaxelsApiKeys.daxel(parentId) });
};

export const saveProjectBoundary: Change<{
  readonly daxelId: string;
  readonly projectBoundary: ProjectBoundary;
}> = async ({ site, queries }, { daxelId, projectBoundary }) => {
  const queryKey = MapServiceApiKeys.projectBoundary(daxelId);
  try {
    await site.setProjectBoundary(daxelId, ProjectBoundary.ToDto(projectBoundary));
    queries.setQueryData(queryKey, projectBoundary);
  } catch (error) {
    // The service may have saved it, although its answer got lost.
    void queries.invalidateQueries({ queryKey });
    // saveProject gathers this reason with others. The reload above isn't awaited, so it doesn't
    // hold the error up.
    throw error;
  }
};

export const deleteProjectBoundary: Change<{ readonly daxelId: string }> = async ({ site, queries }, { daxelId }) => {
  await site.deleteProjectBoundary(daxelId);
  // `null` is also what useProjectBoundary returns for a project without a boundary; `undefined`
  // would leave the cache unchanged.
  queries.setQueryData(MapServiceApiKeys.projectBoundary(daxelId), null);
};

/** `null` for none. */
export const saveSelectedCrs: Change<{ readonly daxelId: string; readonly selectedCrs: SelectedCrs | null }> = async (
  { projects, queries },
  { daxelId, selectedCrs },
) => {
  if (selectedCrs) await projects.saveSelectedCrs(daxelId, selectedCrs);
  else await projects.deleteSelectedCrs(daxelId);
  queries.setQueryData(PssApiKeys.selectedCrs(daxelId), selectedCrs);
};

/** The last state is read at once. */
export const terminateProvision: Change<ProvisionStarted> = async (services, started) => {
  try {
    await services.provisioning.terminateProvision(started);
  } finally {
    // The key has to be the one that followProvision observes. Its observer then asks at once
    // instead of waiting for the next poll.
    const queryKey = ProvisionApiKeys.provisionStatus(started.projectId, started.provisionId);
    await services.queries.invalidateQueries({ queryKey });
  }
};

/** Reloads the lists of projects and templates. */
export async function refreshLists({ queries }: ProvisioningServices): Promise<void> {
  // Keys match by their beginning: ["daxels"] also reaches ["daxels", subClass, parentId], but not
  // ["daxel", id]. Templates that come with the service are left alone.
  const keys = [DaxelsApiKeys.daxels(), ProvisionApiKeys.templates("organisation")];
  await Promise.all(keys.map((queryKey) => queries.invalidateQueries({ queryKey })));
}

/** Also after a failure: the service may have made the change, although its answer got lost. */
async function refreshAfter(services: ProvisioningServices, daxelId: string, change: Promise<unknown>): Promise<void> {
  // The request is already under way when it gets here. Its error goes on to the caller after the
  // reload, since a failed reload doesn't throw by itself.
  try {
    await change;
  } finally {
    await services.queries.invalidateQueries({ queryKey: DaxelsApiKeys.daxel(daxelId) });
    await refreshLists(services);
  }
}
