import { useState } from "react";
import { HostLog } from "./host/HostLog.tsx";
import { HostState } from "./host/HostState.tsx";
import type { HostView } from "./host/useHost.ts";
import { ElementBrowser } from "./model/ElementBrowser.tsx";
import type { ModelView } from "./model/useModel.ts";
import { VirtualList } from "./model/VirtualList.tsx";
import "./MainScreen.css";

export interface MainScreenProps {
  readonly host: HostView;
  readonly model: ModelView;
  readonly onReload: () => void;
}

/** The open model, with what it is divided into at its side; below that, how the host is. */
export function MainScreen({ host, model: { fileName, contents, failure, onRetry }, onReload }: MainScreenProps) {
  const [selected, select] = useState(0);
  const [isLogOpen, setLogOpen] = useState(false);
  const silent = getSilentPart(host);
  const model = contents?.models[selected];
  return (
    <main className="screen">
      <div className="failures">
        {silent && (
          <div role="alert">
            {silent} doesn’t answer.
            <button type="button" onClick={onReload}>
              Reload
            </button>
          </div>
        )}
        {failure !== undefined && !silent && (
          <div role="alert">
            “{fileName}” can’t be opened: {failure}
            <button type="button" onClick={onRetry}>
              Try again
            </button>
          </div>
        )}
      </div>
      <div className="side">
        <header>
          <ProductMark />
          <h1>{host.root?.title ?? document.title}</h1>
        </header>
        {contents && (
          <section className="models" aria-labelledby="model-title">
            <h2 id="model-title">{contents.name}</h2>
            <p>{contents.description}</p>
            <VirtualList label="Models" count={contents.models.length} selected={selected} onSelect={select}>
              {(index) => (
                <>
                  <span>{contents.models[index].name}</span>{" "}
                  <span className="pale">{contents.models[index].elementCount.toLocaleString("en")}</span>
                </>
              )}
            </VirtualList>
          </section>
        )}
        <HostState host={host} isLogOpen={isLogOpen} onToggleLog={() => setLogOpen(!isLogOpen)} />
      </div>
      <div className="main">
        <div className="contents">
          {model && <ElementBrowser contents={contents} model={model} />}
          {!model && failure === undefined && (
            <p role="status" className="hint">
              {contents ? "The model is empty." : "Opening the model …"}
            </p>
          )}
        </div>
        {isLogOpen && <HostLog host={host} />}
      </div>
    </main>
  );
}

function getSilentPart({ rootFailure, backendFailure }: HostView): string | undefined {
  if (rootFailure !== undefined) return backendFailure === undefined ? "The root process" : "Lumaro";
  return backendFailure === undefined ? undefined : "The backend";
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
