import { useEffect } from "react";
import { create } from "zustand";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";

type Kind = "daxels" | "varnixs";

/** The favourite projects, and the favourite models of the chosen one, by their ids. */
export const useFavorites = create<Readonly<Record<Kind, ReadonlySet<string>>>>(() => ({
  daxels: new Set(),
  varnixs: new Set(),
}));

const getMarks = (kind: Kind) => getCloudClients()?.[kind === "daxels" ? "projectMarks" : "modelMarks"];

/** Loads them when people come here, sign in or are online again; with models, those of one project. */
export function useLoadedFavorites(kind: Kind, daxelId?: string): void {
  const canLoad = useAuthorizationState(({ accessToken }) => accessToken !== "");
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  const isWanted = canLoad && !isOffline && (kind === "daxels" || daxelId !== undefined);
  useEffect(() => {
    if (isWanted) void loadFavorites(kind, daxelId);
  }, [isWanted, kind, daxelId]);
}

async function loadFavorites(kind: Kind, daxelId: string | undefined): Promise<void> {
  try {
    const ids = await getMarks(kind)?.listFavorites(daxelId);
    if (ids) useFavorites.setState({ [kind]: new Set(ids) });
  } catch (error) {
    reportFailure(error);
  }
}

export async function setFavorite(kind: Kind, id: string, isFavorite: boolean): Promise<void> {
  const marks = getMarks(kind);
  await (isFavorite ? marks?.addFavorite(id) : marks?.removeFavorite(id));
  useFavorites.setState((state) => {
    const ids = new Set(state[kind]);
    if (isFavorite) ids.add(id);
    else ids.delete(id);
    return { [kind]: ids };
  });
}

/** Notes that people have opened a project or a model. That never keeps them from going on. */
export function addToRecents(kind: Kind, id: string): void {
  getMarks(kind)?.addRecent(id).catch(reportFailure);
}
