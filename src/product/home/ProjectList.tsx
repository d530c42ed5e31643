/*
 * Lists projects by scope and search text, loads further pages as people scroll, and makes the
 * clicked one the chosen project. Query and items live in the shared daxelList: the controls
 * replace its query, and each component that uses usePagedList redraws from the result. The chosen
 * project lives in the app state, which is set through DaxelService. When the first result is
 * complete, a hook may widen an empty scope and choose a project for somebody who has none.
 */
import { useEffect, useRef, useState } from "react";
import { type DaxelRecord, toDaxel } from "#clients/projects/DaxelRecord.ts";
import { usePagedList } from "#features/provisioning/browser/PagedList.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { useAction } from "#product/page/keybindings.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { useIntersection } from "#ui/kit/foundation/elementHooks.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { SvgAdd, SvgFolder } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { useAllowsDaxelCreation } from "./daxelProvisioning.ts";
import { addToRecents, useLoadedFavorites } from "./favorites.ts";
import { SvgAlert } from "./icons.tsx";
import { daxelList, filterDaxels } from "./lists.ts";
import { loadDialogs, ProjectRuns } from "./ProjectRuns.tsx";
import { ScopeToggle } from "./ScopeToggle.tsx";
import { text } from "./texts.ts";
import "#ui/kit/progress/Skeleton.css";
import "./ProjectList.css";

/**
 * Doesn't wait for the change of project; the list marks the option as chosen when the app state
 * says so.
 */
const chooseDaxel = (daxel: DaxelRecord) => {
  void DaxelService.setDaxel(toDaxel(daxel));
  addToRecents("daxels", daxel.id);
};

/** The projects of which people can choose one. */
export function ProjectList() {
  const { query, status, items, hasMore } = usePagedList(daxelList);
  const isCreationAllowed = useAllowsDaxelCreation();
  // Compares with false because the state may not be known yet, and unknown must not count as
  // offline.
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  const chosenId = useAppState(({ daxel }) => daxel?.daxelId);
  // Within a scope such as "recents" the text is matched here against the items at hand. Without a
  // scope the items are taken as the list gives them.
  const daxels = query.requestType ? filterDaxels(items, query.filterText) : items;
  // Once people have picked a scope themselves, an empty one stays and is not swapped for all
  // projects.
  const [isScopeChosen, setScopeChosen] = useState(false);
  useFirstChoice(isScopeChosen);
  const section = useRef<HTMLElement>(null);
  useAction("find", () => section.current?.querySelector("input")?.focus());
  const list = useRef<HTMLDivElement>(null);
  // Before the first fetch there is no status, which counts as loading too. Otherwise the space
  // would be blank for a moment.
  const isLoading = daxels.length === 0 && (!status || status === PagedListStatus.Fetching);
  // Only a complete result may be called empty; a failed one has its own message.
  const isEmpty = status === PagedListStatus.Complete && daxels.length === 0;
  return (
    <section ref={section} className="projects" aria-labelledby="projects">
      <div className="home-title">
        <h2 id="projects">{text("projects.title")}</h2>
        {isCreationAllowed && (
          <Button
            startIcon={<SvgAdd />}
            aria-disabled={isOffline || undefined}
            title={isOffline ? text("needsConnection") : undefined}
            onClick={() => !isOffline && loadDialogs().then(({ openNewProject }) => openNewProject(), reportFailure)}
          >
            {text("projects.new")}
          </Button>
        )}
      </div>
      <ScopeToggle
        scope={query.requestType}
        onChange={(requestType) => {
          // Has to be noted along with the query, or an empty "recents" that people asked for
          // would send them back to all.
          setScopeChosen(true);
          daxelList.setQuery({ ...query, requestType });
        }}
      />
      <DebouncedSearchBox
        label={text("projects.find")}
        initialText={query.filterText}
        onSearch={(filterText) => daxelList.setQuery({ ...daxelList.state.query, filterText })}
      />
      <ProjectRuns />
      <div
        ref={list}
        role="listbox"
        aria-labelledby="projects"
        tabIndex={daxels.length > 0 ? undefined : -1}
        onKeyDown={useRovingFocus(list, { orientation: "vertical", selector: "[role=option]" })}
      >
        {daxels.map((daxel) => (
          <ProjectOption key={daxel.id} daxel={daxel} isChosen={daxel.id === chosenId} />
        ))}
        {status === PagedListStatus.Complete && hasMore && <NextPage key={items.length} />}
      </div>
      {isLoading && <Outlines />}
      {isEmpty && (
        <p className="hint">
          {text(query.filterText ? "projects.notFound" : `projects.none.${query.requestType || "all"}`)}
        </p>
      )}
      {status === PagedListStatus.FetchFailed && (
        <p role="alert" className="failed">
          <SvgAlert fill="var(--dxu-negative)" />
          <span>{text(items.length > 0 ? "projects.othersFailed" : "projects.failed")}</span>
          <Anchor onClick={() => daxelList.fetchNextPage()}>{text("retry")}</Anchor>
        </p>
      )}
    </section>
  );
}

/** Leads a person without recent projects to all, and chooses the first one for somebody who has chosen none. */
function useFirstChoice(isScopeChosen: boolean): void {
  const { query, status, items } = usePagedList(daxelList);
  const [hasLooked, setLooked] = useState(false);
  useEffect(() => {
    // Nothing is decided on a list that is still loading or has failed.
    if (status !== PagedListStatus.Complete) return;
    // Without a network the recent ones are those that are on this computer: the service may know none later.
    if (items.length === 0 && query.requestType === "recents" && !query.filterText && !isScopeChosen) {
      // Returns without marking the look as done, so the wider result is examined as well. With no
      // recent projects and three in all, the second pass chooses the first of the three.
      daxelList.setQuery({ ...query, requestType: "" });
      return;
    }
    // One look is enough: later searches and scopes also end in a complete list and must not
    // choose a project.
    if (hasLooked) return;
    setLooked(true);
    // Asks the app state at this moment, so a project that was chosen while the list loaded is
    // kept.
    if (!useAppState.getState().daxel && items.length > 0) void DaxelService.setDaxel(toDaxel(items[0]));
  }, [hasLooked, isScopeChosen, query, status, items]);
  // When the chosen project is gone, the look is open again, and the effect above can choose
  // another one from the list.
  useEffect(() => DaxelService.onDaxelGone.addListener(() => setLooked(false)), []);
  useLoadedFavorites("daxels");
}

/** The shape of what comes. */
function Outlines() {
  return (
    <div className="outlines" role="status" aria-label={text("projects.loading")}>
      {Array.from({ length: 4 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <div key={index}>
          <span className="thumbnail dxu-skeleton" />
          <span className="line dxu-skeleton" />
        </div>
      ))}
    </div>
  );
}

/**
 * Stands after the last option and asks for the next page when it comes into view. Its key is the
 * number of items, so after a page has arrived, say from 20 to 40 items, a new element is
 * observed, and it fires even if the end is still in view.
 */
function NextPage() {
  return <div ref={useIntersection<HTMLDivElement>(() => daxelList.fetchNextPage())} className="next-page" />;
}

interface ProjectOptionProps {
  readonly daxel: DaxelRecord;
  readonly isChosen: boolean;
}

function ProjectOption({ daxel, isChosen }: ProjectOptionProps) {
  const { id, displayName, number, modelCount, image, imageName } = daxel;
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // Counts the models of this project that are on this computer. The selector gives a number, so
  // copies of other projects don't change its result.
  const copyCount = useLocalModels(
    ({ copies }) =>
      copies
        .values()
        .filter(({ daxelId }) => daxelId === id)
        .toArray().length,
  );
  // Offline and without a single local copy, there is nothing in the project to open.
  const isAway = isOffline && copyCount === 0;
  // Offline, with two copies, the count is 2 whatever the service said before. Online, a count of
  // 0 is shown, while an unknown count gives false and is dropped when the facts are joined.
  const models = isAway
    ? text("status.away")
    : isOffline
      ? text("projects.modelsHere", { count: copyCount })
      : modelCount !== undefined && text("projects.models", { count: modelCount });
  return (
    <button
      type="button"
      role="option"
      aria-selected={isChosen}
      data-away={isAway || undefined}
      onClick={() => chooseDaxel(daxel)}
    >
      <span className="thumbnail">{image ? <img src={image} alt={imageName ?? displayName} /> : <SvgFolder />}</span>
      <span className="text">
        <span className="name">{displayName}</span>
        <span className="facts">{[number, models].filter(Boolean).join(" · ")}</span>
      </span>
    </button>
  );
}
