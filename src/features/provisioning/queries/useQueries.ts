import { type QueryKey, QueryObserver, type QueryObserverOptions, useQuery } from "@tanstack/react-query";
import { createContext } from "react";
import {
  finalStates,
  isProvisionComplete,
  type Owner,
  type ProjectRecord,
  type ProvisionStarted,
  type ProvisionStatus,
  type SelectedCrs,
  type Template,
} from "#clients/provisioning/provisioningRecords.ts";
import type { CoordinateDto, PlaceRecord } from "#clients/site/siteRecords.ts";
import { calculateCoordinateBoundingBox } from "#features/provisioning/geo/BoundingBox.ts";
import { findOptimalZoom } from "#features/provisioning/geo/camera.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import type { ProvisioningServices } from "./ProvisioningServices.ts";
import { DaxelsApiKeys, MapServiceApiKeys, ProvisionApiKeys, PssApiKeys, type TemplateType } from "./queryKeys.ts";

/** Gives screens the services of the signed-in person. */
export const ProvisioningContext = createContext<ProvisioningServices | undefined>(undefined);
ProvisioningContext.displayName = "ProvisioningContext";

export const useProvisioning = (): ProvisioningServices => useSafeContext(ProvisioningContext);

/** How often to check whether a new project is ready. */
const pollingMilliseconds = 1000;

function useServiceQuery<T>(
  queryKey: QueryKey,
  request: (services: ProvisioningServices, signal: AbortSignal) => Promise<T>,
  enabled = true,
) {
  const services = useProvisioning();
  return useQuery({ queryKey, queryFn: ({ signal }) => request(services, signal), enabled }, services.queries);
}

export function useDaxel(projectId: string) {
  const key = DaxelsApiKeys.daxel(projectId);
  return useServiceQuery<ProjectRecord>(key, ({ projects }, signal) => projects.getDaxel(projectId, signal));
}

/** All projects of a subclass that the person may see. */
export function useDaxels(subClass: string) {
  return useServiceQuery<readonly ProjectRecord[]>(DaxelsApiKeys.daxels(subClass), ({ projects }, signal) =>
    projects.getDaxels(subClass, { top: 100, skip: 0 }, signal),
  );
}

/** The projects that belong to an organisation or to another project. Nothing is asked without a parent. */
export function useChildDaxels(parentId = "", subClass = "") {
  return useServiceQuery<readonly ProjectRecord[]>(
    DaxelsApiKeys.childDaxels(parentId, subClass),
    ({ projects }, signal) => projects.getChildDaxels(parentId, subClass, signal),
    parentId !== "",
  );
}

/** `null` for a project without one. */
export function useProjectBoundary(projectId: string) {
  return useServiceQuery(MapServiceApiKeys.projectBoundary(projectId), async ({ site }, signal) => {
    const boundary = await site.getProjectBoundary(projectId, signal);
    return boundary?.coordinates.length ? ProjectBoundary.FromDto(boundary) : null;
  });
}

/** A picture of the map with all these places; `null` without any. */
export function useLocationSnapshotBlob(coordinates: readonly CoordinateDto[] | undefined) {
  return useServiceQuery(MapServiceApiKeys.locationSnapshot(coordinates), async ({ site }, signal) => {
    if (!coordinates?.length) return null;
    const box = calculateCoordinateBoundingBox(coordinates);
    const size = { width: 1200, height: 400 };
    const options = { ...size, zoom: findOptimalZoom(box, size), pinScale: 1 };
    return site.getLocationSnapshot(box.GetCenter(), options, signal);
  });
}

/** `null` when none was chosen. */
export function useSelectedCrs(projectId: string) {
  return useServiceQuery<SelectedCrs | null>(
    PssApiKeys.selectedCrs(projectId),
    async ({ projects }, signal) => (await projects.getSelectedCrs(projectId, signal)) ?? null,
  );
}

/** Returns the coordinate systems that models can be surveyed in. They stay the same while the program runs. */
export function useCoordinateSystems() {
  const services = useProvisioning();
  const options = { queryKey: ["coordinateSystems"], queryFn: services.getCoordinateSystems };
  return useQuery({ ...options, staleTime: Number.POSITIVE_INFINITY }, services.queries);
}

/** Places whose name begins with a text. */
export function usePlaces(searched: string) {
  return useServiceQuery<readonly PlaceRecord[]>(
    ["places", searched],
    ({ site }, signal) => site.searchPlaces(searched, signal),
    searched !== "",
  );
}

/** The templates that come with the service. */
export function useCorvaneTemplates(projectType = "", subClasses = "") {
  return useServiceQuery<readonly Template[]>(
    ProvisionApiKeys.templates("corvane", projectType, subClasses),
    ({ provisioning }, signal) => provisioning.globalTemplates({ projectType, subClasses }, signal),
  );
}

/** The templates of the person's organisation. */
export function useOrganisationTemplates(projectType = "", subClasses = "") {
  return useServiceQuery<readonly Template[]>(
    ProvisionApiKeys.templates("organisation", projectType, subClasses),
    ({ provisioning }, signal) => provisioning.organisationTemplates({ projectType, subClasses }, signal),
  );
}

/** Who owns the project that a template is. Nobody has to for those of the service, nor for administrators. */
export function useDaxelOwners(id: string, templateType: TemplateType, isForEdit = false) {
  const { isAdministrator } = useProvisioning().user;
  const isAsked = !isAdministrator && (isForEdit || templateType !== "project-template");
  return useServiceQuery<readonly Owner[]>(
    DaxelsApiKeys.owners(id, templateType, isForEdit),
    async ({ projects }, signal) => (isAsked ? projects.daxelOwners(id, signal) : []),
    id !== "",
  );
}

/** The latest provision of a project in each of these states: a list for each, which is empty when there is none. */
export function useProvisionList(states: readonly string[], targetProjectId: string) {
  const key = ProvisionApiKeys.provisionList(targetProjectId, ...states);
  return useServiceQuery(key, ({ provisioning }, signal) =>
    Promise.all(
      states.map((state) => provisioning.provisionList({ targetProjectId, state, maxProvisions: 1 }, signal)),
    ),
  );
}

/** The provision that ended last, whatever its end was; `null` when there is none. */
export function useLatestProvision(projectId: string) {
  const { data: lists, status } = useProvisionList(finalStates, projectId);
  const getTime = ({ endTime = "" }: ProvisionStatus) => Date.parse(endTime) || 0;
  return { data: lists && (lists.flat().sort((a, b) => getTime(b) - getTime(a))[0] ?? null), status };
}

/** How far a provision is, read each second until it has ended. Nothing is asked while one of the ids is missing. */
export function useProvisionStatus(projectId = "", provisionId = "") {
  const services = useProvisioning();
  const areIdsKnown = projectId !== "" && provisionId !== "";
  return useQuery(
    {
      ...getStatusOptions(services, { projectId, provisionId }),
      enabled: ({ state: { data } }) => areIdsKnown && !(data && isProvisionComplete(data)),
    },
    services.queries,
  );
}

/** Calls `onStatus` each second with how far a provision is, or why that isn't known. Returns what stops that. */
export function followProvision(
  services: ProvisioningServices,
  started: ProvisionStarted,
  onStatus: (status: ProvisionStatus | undefined, error: Error | null) => void,
): () => void {
  const observer = new QueryObserver(services.queries, getStatusOptions(services, started));
  return observer.subscribe(({ data, error }) => onStatus(data, error));
}

function getStatusOptions(
  { provisioning }: ProvisioningServices,
  started: ProvisionStarted,
): QueryObserverOptions<ProvisionStatus> {
  return {
    queryKey: ProvisionApiKeys.provisionStatus(started.projectId, started.provisionId),
    queryFn: ({ signal }) => provisioning.provisionStatus(started, signal),
    refetchInterval: ({ state: { data } }) => (data && isProvisionComplete(data) ? false : pollingMilliseconds),
    // People look at other windows meanwhile.
    refetchIntervalInBackground: true,
  };
}
