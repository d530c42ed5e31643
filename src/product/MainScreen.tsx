import { useEffect, useState } from "react";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { ViewSpec } from "#frontend/connection/ConnectionViews.ts";
import { Breadcrumbs, HeaderBreadcrumbs } from "#ui/kit/frame/Breadcrumbs.tsx";
import type { IconComponent } from "#ui/kit/icons/createIcon.tsx";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SvgDrawing, SvgItem, SvgSheet, SvgStatusError } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { HostLog } from "./host/HostLog.tsx";
import type { HostView } from "./host/useHost.ts";
import { reportFailure } from "./logging/reportFailure.ts";
import { ElementList } from "./model/ElementList.tsx";
import { ElementProperties } from "./model/ElementProperties.tsx";
import type { ModelContents } from "./model/ModelContents.ts";
import { ModelList, sortModels } from "./model/ModelList.tsx";
import type { ModelView } from "./model/useModel.ts";
import { useSelectedElement } from "./model/useSelectedElement.ts";
import { PanelBorder } from "./PanelBorder.tsx";
import { StatusBar } from "./StatusBar.tsx";
import { text } from "./texts.ts";
import { useViewport } from "./view/useViewport.ts";
import { ViewPanel } from "./view/ViewPanel.tsx";
import "./MainScreen.css";

export interface MainScreenProps {
  readonly host: HostView;
  readonly model: ModelView;
  readonly onReload: () => void;
}

/** The picture of the open model, with what is in it on the left and what is known of the selected element on the right. */
export function MainScreen({ host, model: { fileName, contents, failure, onRetry }, onReload }: MainScreenProps) {
  const [isLogOpen, setLogOpen] = useState(false);
  const { place, reached, count, select } = useSelectedElement(contents);
  const { views, viewId, setViewId } = useSavedViews(contents);
  const viewport = useViewport(contents?.connection, viewId);
  const [shownModel, showModel] = useState<Id64String>();
  // The lists go where the selection is.
  useEffect(() => reached && showModel(reached.model), [reached]);
  const model = contents?.models.find(({ id }) => id === shownModel) ?? sortModels(contents?.models ?? [])[0];
  const silent = getSilentPart(host);

  return (
    <div className="screen">
      <header className="title">
        <ProductMark />
        <HeaderBreadcrumbs
          aria-label={text("place")}
          items={[
            <h1 key="product" className="dxu-breadcrumbs-content">
              {host.root?.title ?? document.title}
            </h1>,
            ...(contents
              ? [
                  <Breadcrumbs.Item key="model" aria-current="page" title={contents.description}>
                    {contents.name}
                  </Breadcrumbs.Item>,
                ]
              : []),
          ]}
        />
      </header>
      <div className="failures">
        {silent && <Failure message={text(`silent.${silent}`)} action={text("reload")} onClick={onReload} />}
        {failure !== undefined && !silent && (
          <Failure
            message={text("cantOpen", { name: fileName, reason: failure })}
            action={text("retry")}
            onClick={onRetry}
          />
        )}
      </div>
      {contents && model ? (
        <main className="work">
          <div className="side">
            <ModelList contents={contents} shown={model} onShow={showModel} viewport={viewport.viewport} />
            <ElementList key={model.id} contents={contents} model={model} reached={reached} onSelect={select} />
            {views.length > 0 && (
              <ViewList
                views={views}
                shown={viewport.isAtEarlierView ? undefined : viewId}
                onShow={(id) => (id === viewId ? viewport.showAgain() : setViewId(id))}
              />
            )}
          </div>
          <PanelBorder side="left" name={text("models")} />
          <ViewPanel {...viewport} />
          <PanelBorder side="right" name={text("properties.title")} />
          <ElementProperties contents={contents} element={place?.element} count={count} />
        </main>
      ) : (
        <main className="waiting">
          {failure === undefined && !contents && <ProgressRadial aria-hidden />}
          <p role="status" className="hint">
            {failure === undefined && text(contents ? "empty" : "opening")}
          </p>
        </main>
      )}
      {isLogOpen && <HostLog host={host} />}
      <StatusBar host={host} selectedCount={count} isLogOpen={isLogOpen} onToggleLog={() => setLogOpen(!isLogOpen)} />
    </div>
  );
}

interface FailureProps {
  readonly message: string;
  /** What can be done about it. */
  readonly action: string;
  readonly onClick: () => void;
}

function Failure({ message, action, onClick }: FailureProps) {
  return (
    <div role="alert">
      <Icon fill="negative">
        <SvgStatusError />
      </Icon>
      <span>{message}</span>
      <Button onClick={onClick}>{action}</Button>
    </div>
  );
}

interface ViewListProps {
  readonly views: readonly ViewSpec[];
  readonly shown: Id64String | undefined;
  readonly onShow: (view: Id64String) => void;
}

/** The saved views of the model. */
function ViewList({ views, shown, onShow }: ViewListProps) {
  return (
    <section className="views" aria-labelledby="views-title">
      <div className="panel-title">
        <h2 id="views-title">{text("views")}</h2>
      </div>
      <ul className="rows">
        {views.map(({ id, name, className }) => {
          const ViewIcon = getViewIcon(className);
          return (
            <li key={id}>
              <button type="button" className="row" aria-current={id === shown} onClick={() => onShow(id)}>
                <ViewIcon />
                <span className="name">{name}</span>
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

/** The saved views of a model, and the one that is shown: at first its default view. The invalid id when it has none. */
function useSavedViews(contents: ModelContents | undefined) {
  const [views, setViews] = useState<readonly ViewSpec[]>([]);
  const [viewId, setViewId] = useState<Id64String>();
  const connection = contents?.connection;
  useEffect(() => {
    setViews([]);
    setViewId(undefined);
    if (!connection) return;
    let isWanted = true;
    const read = async () => {
      const [list, defaultId] = await Promise.all([
        connection.views.getViewList(),
        connection.views.queryDefaultViewId(),
      ]);
      if (!isWanted) return;
      setViews(list);
      setViewId(list.some(({ id }) => id === defaultId) ? defaultId : (list[0]?.id ?? Id64.invalid));
    };
    read().catch(reportFailure);
    return () => {
      isWanted = false;
    };
  }, [connection]);
  return { views, viewId, setViewId };
}

function getViewIcon(className: string): IconComponent {
  if (className.endsWith("SheetViewDefinition")) return SvgSheet;
  return className.endsWith("DrawingViewDefinition") ? SvgDrawing : SvgItem;
}

function getSilentPart({ rootFailure, backendFailure }: HostView): "root" | "backend" | "both" | undefined {
  if (rootFailure !== undefined) return backendFailure === undefined ? "root" : "both";
  return backendFailure === undefined ? undefined : "backend";
}

/** The product's icon. */
function ProductMark() {
  return (
    <svg className="mark" viewBox="0 0 24 24" aria-hidden="true">
      <path d="M12 2 22 7.2 12 12.4 2 7.2Z" fill="var(--mark-top)" />
      <path d="M2 9 11.2 13.8V23L2 18Z" fill="var(--mark-left)" />
      <path d="M22 9 12.8 13.8V23L22 18Z" fill="var(--mark-right)" />
    </svg>
  );
}
