import type { ProjectUpdate } from "#clients/provisioning/provisioningRecords.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import {
  deleteImage,
  deleteProjectBoundary,
  saveProjectBoundary,
  saveSelectedCrs,
  updateDaxelParent,
  updateProject,
  uploadImage,
} from "#features/provisioning/queries/changeProject.ts";
import type { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { getReason } from "./describeRefusal.ts";
import { areFormProjectFieldsEdited, daxelToForm, type ProjectForm, toUpdateProject } from "./projectForm.ts";

/**
 * Saves what people have changed of a project, and nothing else. The project itself comes first: when it is refused, nothing
 * is saved. Throws when any of the rest fails, after trying all of it.
 */
export async function saveProject(
  services: ProvisioningServices,
  daxelId: string,
  before: ProjectForm,
  after: ProjectForm,
): Promise<void> {
  if (areFormProjectFieldsEdited(before, after)) {
    const location = after.location || (await findPlaceName(services, after));
    const changed = findChanges(toUpdateProject(before), toUpdateProject({ ...after, location }));
    // Others may have changed the rest since the form was opened.
    const project = await services.projects.getDaxel(daxelId);
    const latest = toUpdateProject(daxelToForm({ project, boundary: null, selectedCrs: null }));
    await updateProject(services, { id: daxelId, project: { ...latest, ...changed } });
  }

  const changes: Promise<void>[] = [];
  const { image, boundary, selectedCrs, parentId } = after;
  if (parentId && parentId !== before.parentId)
    changes.push(updateDaxelParent(services, { instanceId: daxelId, parentId }));
  if (image?.file) changes.push(uploadImage(services, { daxelId, image: image.file }));
  else if (!image && before.image) changes.push(deleteImage(services, daxelId));
  if (!ProjectBoundary.AreEqual(before.boundary, boundary))
    changes.push(
      boundary
        ? saveProjectBoundary(services, { daxelId, projectBoundary: boundary })
        : deleteProjectBoundary(services, { daxelId }),
    );
  if (before.selectedCrs?.id !== selectedCrs?.id)
    changes.push(saveSelectedCrs(services, { daxelId, selectedCrs: selectedCrs ?? null }));
  const failures = (await Promise.allSettled(changes)).filter(({ status }) => status === "rejected");
  const reasons = failures.map((failure) => getReason((failure as PromiseRejectedResult).reason));
  if (reasons.length > 0) throw new Error(reasons.join(" "));
}

function findChanges(before: ProjectUpdate, after: ProjectUpdate): Partial<ProjectUpdate> {
  const isChanged = ([member, value]: [string, unknown]) => value !== before[member as keyof ProjectUpdate];
  return Object.fromEntries(Object.entries(after).filter(isChanged));
}

/** Names the place of people who have typed only where it is. */
async function findPlaceName({ site }: ProvisioningServices, { latitude, longitude }: ProjectForm): Promise<string> {
  if (latitude === undefined || longitude === undefined) return "";
  return site.getAddress({ latitude, longitude }).catch(() => "");
}
