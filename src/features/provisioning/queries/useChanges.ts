/*
 * Wraps the changes of changeProject.ts in React hooks, so that components can show whether one is
 * pending or was refused. Each hook takes the services from the context and hands the argument of
 * `mutate` to its change.
 */
import { useMutation } from "@tanstack/react-query";
import {
  type Change,
  deleteDaxel,
  deleteImage,
  deleteProjectBoundary,
  saveProjectBoundary,
  saveSelectedCrs,
  terminateProvision,
  updateDaxelParent,
  updateProject,
  uploadImage,
} from "./changeProject.ts";
import { useProvisioning } from "./useQueries.ts";

/** Makes the hook of a change, for components that show how far it is. Its `mutate` makes the change. */
function toHook<Argument>(change: Change<Argument>) {
  return () => {
    const services = useProvisioning();
    const mutationFn = (argument: Argument) => change(services, argument);
    // The client's defaults cover only queries, so the network mode is repeated here; otherwise a
    // change would pause while the browser is offline.
    return useMutation({ mutationFn, networkMode: "always" }, services.queries);
  };
}

export const useUpdateProject = toHook(updateProject);
export const useUploadImage = toHook(uploadImage);
export const useDeleteImage = toHook(deleteImage);
export const useDeleteDaxel = toHook(deleteDaxel);
export const useUpdateDaxelParent = toHook(updateDaxelParent);
export const useSaveProjectBoundary = toHook(saveProjectBoundary);
export const useDeleteProjectBoundary = toHook(deleteProjectBoundary);
export const useSaveSelectedCrs = toHook(saveSelectedCrs);
export const useDeleteSelectedCrs = toHook<{ readonly daxelId: string }>((services, { daxelId }) =>
  saveSelectedCrs(services, { daxelId, selectedCrs: null }),
);
/**
 * Callers name the project `id`, whereas the change expects `projectId`.
 */
export const useTerminateProvision = toHook<{ readonly id: string; readonly provisionId: string }>(
  (services, { id, provisionId }) => terminateProvision(services, { projectId: id, provisionId }),
);
