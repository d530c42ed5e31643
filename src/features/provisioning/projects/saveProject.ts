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
import { areFormProjectFieldsEdited, type ProjectForm, toUpdateProject } from "./projectForm.ts";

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
    await updateProject(services, { id: daxelId, project: toUpdateProject({ ...after, location }) });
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
        : deleteProjectBoundary(services, daxelId),
    );
  if (before.selectedCrs?.id !== selectedCrs?.id)
    changes.push(saveSelectedCrs(services, { daxelId, selectedCrs: selectedCrs ?? null }));
  const failures = (await Promise.allSettled(changes)).filter(({ status }) => status === "rejected");
  const reasons = failures.map((failure) => getReason((failure as PromiseRejectedResult).reason));
  if (reasons.length > 0) throw new Error(reasons.join(" "));
}

/** Names the place of people who have typed only where it is. */
async function findPlaceName({ site }: ProvisioningServices, { latitude, longitude }: ProjectForm): Promise<string> {
  if (latitude === undefined || longitude === undefined) return "";
  return site.getAddress({ latitude, longitude }).catch(() => "");
}
