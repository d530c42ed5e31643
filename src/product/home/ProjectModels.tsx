/*
 * Shows the chosen project with its actions, and below it the project's models with search and
 * order. An effect points the shared varnixList at the chosen project, and both the header and the
 * model part read that list, so they agree on whether it is loading, empty or failed. Permissions
 * from the app state decide about the button for new models, which stands either in the header or
 * in the empty list. A project that the service no longer finds is left through a dialog module
 * that is loaded on demand.
 */
import { useEffect } from "react";
import type { Daxel } from "#clients/projects/DaxelRecord.ts";
import { isNotFound } from "#clients/request/CorvaneRequestError.ts";
import { usePagedList } from "#features/provisioning/browser/PagedList.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { describeFailure, reportFailure } from "#product/logging/reportFailure.ts";
import { dismissAnnouncement, useAnnouncements } from "#product/state/useAnnouncements.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Banner } from "#ui/kit/frame/Banner.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { SvgAdd, SvgLocation, SvgWindowSettings } from "#ui/kit/icons/icons.tsx";
import { Button, type ButtonProps } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { DropdownButton } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { FavoriteButton } from "./FavoriteButton.tsx";
import { useLoadedFavorites } from "./favorites.ts";
import { SvgRefresh, SvgUsers } from "./icons.tsx";
import { type VarnixOrder, varnixList, varnixOrders } from "./lists.ts";
import { ModelGrid } from "./ModelGrid.tsx";
import { Nothing } from "./Nothing.tsx";
import { loadDialogs } from "./ProjectRuns.tsx";
import { newModelFrontstageId, showHome, siteMapFrontstageId } from "./showHome.ts";
import { text } from "./texts.ts";
import "#ui/kit/progress/Skeleton.css";

/** The models of the chosen project. */
export function ProjectModels() {
  const daxel = useAppState((state) => state.daxel);
  // Permissions come from the app state and may be empty for a while after a project is chosen;
  // the code below treats having neither as not known yet.
  const canWrite = useAppState(({ daxelPermissions }) => daxelPermissions.includes("varnixs_write"));
  const canRead = useAppState(({ daxelPermissions }) => daxelPermissions.includes("varnixs_read"));
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  const isSignedIn = useAppState(({ user }) => user !== undefined);
  const announcements = useAnnouncements((state) => state.announcements);
  const list = usePagedList(varnixList);
  const daxelId = daxel?.daxelId;
  // Runs when another project is chosen and when the screen is mounted again. It depends on the id
  // alone, so a changed project object with the same id doesn't fetch anew.
  useEffect(() => {
    if (daxelId === undefined) return;
    // Back on the same project, the query with its search and order stays and the list is only
    // refreshed. For another project the search text is emptied, since it was meant for the former
    // models, while the order is kept.
    if (varnixList.state.query.daxelId === daxelId) void varnixList.refresh();
    else varnixList.setQuery({ ...varnixList.state.query, daxelId, searchText: "" });
    varnixList.start();
  }, [daxelId]);
  useLoadedFavorites("varnixs", daxelId);
  // Has to stay below the hooks, which must run in the same order in each render, with or without
  // a project.
  if (!daxel) return <section className="home-main" />;
  // The right to write goes before the right to read, so somebody with both is told that they can
  // edit.
  const right = canWrite ? "canEdit" : canRead ? "canRead" : undefined;
  // With items at hand a fetch is for more of them or a refresh, and the header needn't wait for
  // it.
  const isLoading = list.status === PagedListStatus.Fetching && list.items.length === 0;
  // Until it is known whether people get the button for new models, its place is kept: the others would move.
  const isUndecided = isSignedIn && !isOffline && (!right || isLoading);
  return (
    <section className="home-main" aria-labelledby="project">
      {announcements.map((announcement) => (
        <Banner
          key={announcement.id}
          className="announcement"
          tone="accent"
          label={announcement.label}
          message={announcement.message}
          onDismiss={() => dismissAnnouncement(announcement)}
        />
      ))}
      <div className="home-title">
        <h2 id="project">{daxel.name}</h2>
        <FavoriteButton kind="daxels" id={daxel.daxelId} name={daxel.name} transparent />
        <div className="home-actions">
          <Button styleType="borderless" startIcon={<SvgLocation />} onClick={() => showHome(siteMapFrontstageId)}>
            {text("siteMap.title")}
          </Button>
          <Button
            startIcon={<SvgWindowSettings />}
            aria-disabled={!isSignedIn || undefined}
            title={isSignedIn ? undefined : text("needsSignIn")}
            onClick={() =>
              isSignedIn && loadDialogs().then(({ openProjectSettings }) => openProjectSettings(daxel), reportFailure)
            }
          >
            {text("projects.settings")}
          </Button>
          {isUndecided ? (
            <NewModelButton style={{ visibility: "hidden" }} />
          ) : (
            // Where there is no model, the list has the button.
            canWrite && !isWithoutModels(list) && <NewModelButton />
          )}
        </div>
      </div>
      <p className="facts">
        {daxel.number && <span>{daxel.number}</span>}
        {daxel.geographicLocation && (
          <span>
            <SvgLocation />
            {daxel.geographicLocation}
          </span>
        )}
        {right && (
          <span>
            <SvgUsers />
            {text(right)}
          </span>
        )}
      </p>
      {isOffline && <Alert className="offline">{text("offlineHint")}</Alert>}
      <ModelsOfProject key={daxel.daxelId} daxel={daxel} canWrite={canWrite} />
    </section>
  );
}

/**
 * The style lets the header draw the button hidden to hold its place. Offline it stays focusable
 * with a title that tells why it does nothing, and so the click handler has to check the
 * connection itself.
 */
function NewModelButton({ style }: Pick<ButtonProps, "style">) {
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  return (
    <Button
      style={style}
      styleType="high-visibility"
      startIcon={<SvgAdd />}
      aria-disabled={isOffline || undefined}
      title={isOffline ? text("needsConnection") : undefined}
      onClick={() => !isOffline && showHome(newModelFrontstageId)}
    >
      {text("createVarnix.title")}
    </Button>
  );
}

/** Whether the chosen project has no model, rather than none that people look for. */
function isWithoutModels({ query, status, items }: typeof varnixList.state): boolean {
  // A search of spaces counts as no search. With "  " and no items the project has no models; with
  // "roof" and no items it may have others. While the list is loading or after a failure, the
  // answer is no.
  return status === PagedListStatus.Complete && items.length === 0 && query.searchText.trim() === "";
}

interface ModelsOfProjectProps {
  readonly daxel: Daxel;
  /**
   * Decides whether an empty project offers the button for the first model or only a hint.
   */
  readonly canWrite: boolean;
}

/**
 * Picks one of three views: a failure with nothing to show, a project without models, or the bar
 * with the list below. The order counts, since the last one takes whatever the first two leave
 * over.
 */
function ModelsOfProject({ daxel, canWrite }: ModelsOfProjectProps) {
  const list = usePagedList(varnixList);
  const { query, status, items, totalCount, error } = list;
  // The list is shared and may still hold the failure of the former project until the effect above
  // has set the new query. Comparing the ids keeps that failure from being blamed on this project.
  const isGone = query.daxelId === daxel.daxelId && status === PagedListStatus.FetchFailed && isNotFound(error);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told once
  useEffect(() => {
    // Runs when the flag turns true, not on each render, so people are asked to leave once. A
    // failure to load the dialogs is reported.
    if (isGone) loadDialogs().then(({ leaveGoneProject }) => leaveGoneProject(daxel), reportFailure);
  }, [isGone]);
  // Only when no items are there. If a later page fails, the models already loaded stay, and the
  // grid ends with a line for trying again.
  if (status === PagedListStatus.FetchFailed && items.length === 0)
    return (
      <Nothing
        isFailure
        heading={text("models.failed")}
        description={describeFailure(error)}
        actions={
          <Button styleType="high-visibility" startIcon={<SvgRefresh />} onClick={() => varnixList.refetch()}>
            {text("retry")}
          </Button>
        }
      />
    );
  // Comes before the bar, because there is nothing to search or sort. A search without a result
  // goes on, so that the search box stays and the text can be changed.
  if (isWithoutModels(list))
    return (
      <Nothing
        heading={text("models.none")}
        description={text(canWrite ? "models.makeFirst" : "models.noneHint")}
        actions={canWrite && <NewModelButton />}
      />
    );
  // The number is shown once the list is complete: the total if the service gives one, else the
  // items loaded so far. The controls replace one part of the list's current query and leave the
  // rest, so a new order keeps the search and the project.
  return (
    <>
      <div className="models-bar">
        <h3>{text("models.title")}</h3>
        {status === PagedListStatus.Complete && (
          <span role="status">{text("number", { value: totalCount ?? items.length })}</span>
        )}
        <span className="gap" />
        <DebouncedSearchBox
          label={text("models.find")}
          initialText={query.searchText}
          onSearch={(searchText) => varnixList.setQuery({ ...varnixList.state.query, searchText })}
        />
        <div className="order">
          {text("models.order")}
          <DropdownButton
            styleType="borderless"
            aria-label={`${text("models.order")} ${text(`models.orders.${query.order}`)}`}
            menuItems={(Object.keys(varnixOrders) as VarnixOrder[]).map((order) => (
              <MenuItem
                key={order}
                isSelected={order === query.order}
                onClick={() => varnixList.setQuery({ ...varnixList.state.query, order })}
              >
                {text(`models.orders.${order}`)}
              </MenuItem>
            ))}
          >
            {text(`models.orders.${query.order}`)}
          </DropdownButton>
        </div>
      </div>
      {status === PagedListStatus.Fetching && items.length === 0 ? (
        <Outlines />
      ) : items.length === 0 ? (
        <p className="hint">{text("models.notFound", { text: query.searchText })}</p>
      ) : (
        <ModelGrid varnixs={items} label={text("models.title")} onEndReached={() => varnixList.fetchNextPage()}>
          {status === PagedListStatus.FetchFailed && (
            <p role="alert" className="hint">
              {text("models.othersFailed")} <Anchor onClick={() => varnixList.fetchNextPage()}>{text("retry")}</Anchor>
            </p>
          )}
        </ModelGrid>
      )}
    </>
  );
}

/** The shape of what comes. */
function Outlines() {
  // Uses the class of the real grid, so the six placeholders lie where models will appear.
  return (
    <div className="model-grid outlines" role="status" aria-label={text("models.loading")}>
      {Array.from({ length: 6 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <div key={index} className="dxu-skeleton" />
      ))}
    </div>
  );
}
