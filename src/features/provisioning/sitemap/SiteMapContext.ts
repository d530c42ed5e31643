import { createContext, useContext } from "react";
import { useStore } from "zustand";
import { expectDefined } from "#core/expectDefined.ts";
import type { SiteMap } from "./SiteMap.ts";
import type { SiteMapState } from "./store/SiteMapState.ts";

/** The map that the controls around it belong to. */
export const SiteMapContext = createContext<SiteMap | undefined>(undefined);

export function useSiteMap(): SiteMap {
  return expectDefined(useContext(SiteMapContext), "The controls of a map need one");
}

/** Reads from the state of the map, and draws again when that part changes. */
export function useMapSelector<T>(select: (state: SiteMapState) => T): T {
  return useStore(useSiteMap().store, select);
}
