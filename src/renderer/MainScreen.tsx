/*
 * Lays out the main window and decides which of its parts can be shown. Host and model state come
 * in as props; the selection, the saved views and the viewport come from hooks that follow the
 * open model's contents. The selected place decides which model the lists show, and the chosen
 * view goes to the viewport. Failures stand above the work area, which appears once there are
 * contents with at least one model.
 */
import { useEffect, useState } from "react";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ViewSpec } from "#frontend/connection/ConnectionViews.ts";
import { HostLog } from "./host/HostLog.tsx";
import type { HostView } from "./host/useHost.ts";
import { reportFailure } from "./logging/reportFailure.ts";
import { ElementList } from "./model/ElementList.tsx";
import { ElementProperties } from "./model/ElementProperties.tsx";
import type { ModelContents } from "./model/ModelContents.ts";
import { ModelList } from "./model/ModelList.tsx";
import type { ModelView } from "./model/useModel.ts";
import { useSelectedElement } from "./model/useSelectedElement.ts";
import { text } from "./texts.ts";
import { ToolPrompt } from "./view/ToolPrompt.tsx";
import { useViewport } from "./view/useViewport.ts";
import { ViewPanel } from "./view/ViewPanel.tsx";
import "./MainScreen.css";

export interface MainScreenProps {
  readonly host: HostView;
  readonly model: ModelView;
  /**
   * Answers a silent process; a model that failed to open is tried again through the `onRetry` of
   * `model` instead.
   */
  readonly onReload: () => void;
}

/** The picture of the open model, with what is in it on the left and what is known of the selected element on the right. */
export function MainScreen({ host, model: { fileName, contents, failure, onRetry }, onReload }: MainScreenProps) {
  const [isLogOpen, setLogOpen] = useState(false);
  const { place, count, select } = useSelectedElement(contents);
  const { views, viewId, setViewId } = useSavedViews(contents);
  // Both arguments are undefined at first: the connection until a model is open, the view until
  // the saved views have been read.
  const viewport = useViewport(contents?.connection, viewId);
  // This id outlives a change of contents, so it may name a model that the new contents do not
  // have.
  const [shownModel, showModel] = useState<Id64String>();
  // The lists go where the selection is.
  useEffect(() => place && showModel(place.model), [place]);
  // Falls back to the first model when nothing was chosen or the chosen id is not found. It stays
  // undefined for contents without models, which then show the "empty" hint.
  const model = contents?.models.find(({ id }) => id === shownModel) ?? contents?.models[0];
  const silent = getSilentPart(host);

  // A silent process hides the model's own failure, so there is one alert at a time. The key on
  // `ElementList` mounts it anew for another model, so that no state of the previous list carries
  // over.
  return (
    <main className="screen">
      <header className="title">
        <ProductMark />
        <h1>{host.root?.title ?? document.title}</h1>
        {contents && (
          <p title={contents.description}>
            <span className="pale">›</span> {contents.name}
          </p>
        )}
      </header>
      <div className="failures">
        {silent && (
          <div role="alert">
            {text(`silent.${silent}`)}
            <button type="button" onClick={onReload}>
              {text("reload")}
            </button>
          </div>
        )}
        {failure !== undefined && !silent && (
          <div role="alert">
            {text("cantOpen", { name: fileName, reason: failure })}
            <button type="button" onClick={onRetry}>
              {text("retry")}
            </button>
          </div>
        )}
      </div>
      {contents && model ? (
        <div className="work">
          <div className="side">
            <ModelList contents={contents} shown={model} onShow={showModel} viewport={viewport.viewport} />
            <ElementList key={model.id} contents={contents} model={model} selected={place} onSelect={select} />
            {views.length > 0 && (
              <section className="views" aria-labelledby="views-title">
                <h2 id="views-title">{text("views")}</h2>
                <ul>
                  {views.map(({ id, name }) => (
                    <li key={id}>
                      <button type="button" aria-current={id === viewId} onClick={() => setViewId(id)}>
                        {name}
                      </button>
                    </li>
                  ))}
                </ul>
              </section>
            )}
          </div>
          <ViewPanel {...viewport} />
          <ElementProperties contents={contents} element={place?.element} count={count} />
        </div>
      ) : (
        <p role="status" className="hint">
          {failure === undefined && text(contents ? "empty" : "opening")}
        </p>
      )}
      {isLogOpen && <HostLog host={host} />}
      <StatusBar host={host} selectedCount={count} isLogOpen={isLogOpen} onToggleLog={() => setLogOpen(!isLogOpen)} />
    </main>
  );
}

/** The saved views of a model, and the one that is shown: at first its default view. */
function useSavedViews(contents: ModelContents | undefined) {
  const [views, setViews] = useState<readonly ViewSpec[]>([]);
  const [viewId, setViewId] = useState<Id64String>();
  const connection = contents?.connection;
  useEffect(() => {
    // The old views go at once, since their ids belong to the previous connection.
    setViews([]);
    setViewId(undefined);
    if (!connection) return;
    // Each run of the effect has its own flag, which its cleanup lowers when the connection
    // changes or the screen goes away.
    let isWanted = true;
    const read = async () => {
      // The two queries run side by side, and nothing is set unless both succeed.
      const [list, defaultId] = await Promise.all([
        connection.views.getViewList(),
        connection.views.queryDefaultViewId(),
      ]);
      // An answer that comes after the cleanup must not put the views of a former model into the
      // list.
      if (!isWanted) return;
      setViews(list);
      // The default counts only if it is in the list. With views A and B and a default of C, A is
      // shown; with no views, the id stays undefined.
      setViewId(list.some(({ id }) => id === defaultId) ? defaultId : list[0]?.id);
    };
    // After a failure the list stays empty, and the section of views is not rendered.
    read().catch(reportFailure);
    return () => {
      isWanted = false;
    };
  }, [connection]);
  return { views, viewId, setViewId };
}

interface StatusBarProps {
  readonly host: HostView;
  readonly selectedCount: number;
  readonly isLogOpen: boolean;
  readonly onToggleLog: () => void;
}

function StatusBar({ host: { isOnline }, selectedCount, isLogOpen, onToggleLog }: StatusBarProps) {
  // Undefined means that the host has not told yet, which differs from being offline. The word
  // serves both as the class and as the end of the text's key.
  const network = isOnline === undefined ? "waiting" : isOnline ? "online" : "offline";
  return (
    <footer className="status">
      <ToolPrompt />
      {selectedCount > 0 && <span>{text("status.selected", { count: selectedCount })}</span>}
      <button type="button" aria-expanded={isLogOpen} aria-controls="host-log" onClick={onToggleLog}>
        {text("status.log")}
      </button>
      <span role="status" className={network}>
        {text(`status.${network}`)}
      </span>
    </footer>
  );
}

/**
 * Compares with undefined, so that a failure with an empty reason still counts. The result
 * completes a key such as "silent.both".
 */
function getSilentPart({ rootFailure, backendFailure }: HostView): "root" | "backend" | "both" | undefined {
  if (rootFailure !== undefined) return backendFailure === undefined ? "root" : "both";
  return backendFailure === undefined ? undefined : "backend";
}

/** The product's icon. */
function ProductMark() {
  // Hidden from screen readers, as the title stands beside it; its colours come from custom
  // properties of the page.
  return (
    <svg className="mark" viewBox="0 0 24 24" aria-hidden="true">
      <path d="M12 2 22 7.2 12 12.4 2 7.2Z" fill="var(--mark-top)" />
      <path d="M2 9 11.2 13.8V23L2 18Z" fill="var(--mark-left)" />
      <path d="M22 9 12.8 13.8V23L22 18Z" fill="var(--mark-right)" />
    </svg>
  );
}
