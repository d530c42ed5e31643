import { useEffect } from "react";
import { usePagedList } from "#features/provisioning/browser/PagedList.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { isUnanswered } from "#product/logging/reportFailure.ts";
import { refreshLocalModels } from "#product/models/refreshLocalModels.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { daxelList, varnixList } from "./lists.ts";
import { ProjectList } from "./ProjectList.tsx";
import { ProjectModels } from "./ProjectModels.tsx";
import { useIsWelcome } from "./useIsWelcome.ts";
import { Welcome } from "./Welcome.tsx";
import "./home.css";

/** The projects, and the models of the chosen one. */
export function ProjectsScreen() {
  const isWelcome = useIsWelcome();
  const isUserKnown = useAppState((state) => state.isUserKnown);
  if (!isUserKnown) return null;
  return isWelcome ? <Welcome /> : <Projects />;
}

function Projects() {
  const isKnown = useLocalModels((local) => local.isKnown);
  useEffect(() => void refreshLocalModels(), []);
  useLists(isKnown);
  useServiceTrouble();
  return (
    <div className="home">
      <ProjectList />
      <ProjectModels />
    </div>
  );
}

/** How often lists are asked for again that didn't come. */
const retryMs = 30_000;

/**
 * Loads the lists as soon as they can be, and again when people sign in, or the network comes or goes. What others have
 * shared meanwhile is there when people come back to the window.
 */
function useLists(areLocalModelsKnown: boolean): void {
  const userId = useAppState(({ user }) => user?.id);
  const hasToken = useAuthorizationState(({ accessToken }) => accessToken !== "");
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes what the lists have
  useEffect(() => {
    if (!areLocalModelsKnown) return;
    for (const list of [daxelList, varnixList])
      if (list.state.status === PagedListStatus.Complete) void list.refresh();
      else if (list.state.status === PagedListStatus.FetchFailed || (list.state.status && isOffline)) list.refetch();
    daxelList.start();
  }, [areLocalModelsKnown, userId, hasToken, isOffline]);
  useEffect(() => {
    const retry = () => {
      for (const list of [daxelList, varnixList])
        if (list.state.status === PagedListStatus.FetchFailed && isUnanswered(list.state.error)) list.refetch();
    };
    const refresh = () => {
      retry();
      for (const list of [daxelList, varnixList]) void list.refresh();
    };
    const timer = setInterval(retry, retryMs);
    addEventListener("focus", refresh);
    return () => {
      clearInterval(timer);
      removeEventListener("focus", refresh);
    };
  }, []);
}

/** How long people wait for a list until they read that the services are slow. */
const slowMs = 5_000;

/** Notes while this screen is shown whether its lists are late, or don't come. */
function useServiceTrouble(): void {
  const lists = [usePagedList(daxelList), usePagedList(varnixList)];
  const isWaiting = lists.some(({ pendingRequest }) => pendingRequest !== undefined);
  const isSilent = lists.some(({ status, error }) => status === PagedListStatus.FetchFailed && isUnanswered(error));
  useEffect(() => {
    if (isSilent) useConnectivityStatus.setState({ trouble: "silent" });
    else if (!isWaiting) useConnectivityStatus.setState({ trouble: undefined });
    else {
      // While they are asked again they stay silent.
      const timer = setTimeout(() => useConnectivityStatus.setState(({ trouble = "slow" }) => ({ trouble })), slowMs);
      return () => clearTimeout(timer);
    }
    return undefined;
  }, [isWaiting, isSilent]);
  useEffect(() => () => useConnectivityStatus.setState({ trouble: undefined }), []);
}
