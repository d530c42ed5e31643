import { useCallback, useEffect, useReducer, useState } from "react";
import { ElementProperties } from "./ElementProperties.tsx";
import type { ElementSummary, ModelContents, ModelSummary } from "./ModelContents.ts";
import { PagedRows } from "./PagedRows.ts";
import { VirtualList } from "./VirtualList.tsx";
import "./ElementBrowser.css";

export interface ElementBrowserProps {
  readonly contents: ModelContents;
  readonly model: ModelSummary;
}

/** The elements of one model, and the properties of the one that is chosen. */
export function ElementBrowser({ contents, model }: ElementBrowserProps) {
  const [element, setElement] = useState<ElementSummary>();
  return (
    <>
      <ElementList key={model.id} contents={contents} model={model} onSelect={setElement} />
      {model.elementCount > 0 && <ElementProperties contents={contents} element={element} />}
    </>
  );
}

interface ElementListProps extends ElementBrowserProps {
  /** Hears of the chosen element as soon as it is read; the first one is chosen by itself. */
  readonly onSelect: (element: ElementSummary) => void;
}

function ElementList({ contents, model, onSelect }: ElementListProps) {
  const [rows] = useState(
    () => new PagedRows<ElementSummary>((offset, count) => contents.readElements(model.id, offset, count)),
  );
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => rows.onChanged.addListener(redraw), [rows]);
  const [selected, select] = useState(0);
  const onDraw = useCallback((first: number, end: number) => rows.want(first, end), [rows]);
  const element = rows.get(selected);
  useEffect(() => element && onSelect(element), [element, onSelect]);

  return (
    <section className="elements" aria-labelledby="elements-title">
      <header>
        <h2 id="elements-title">{model.name}</h2>
        <p>{countElements(model.elementCount)}</p>
      </header>
      {rows.failure !== undefined && <p role="alert">The elements can’t be read: {rows.failure}</p>}
      <VirtualList
        label={`Elements of ${model.name}`}
        count={model.elementCount}
        selected={selected}
        onSelect={select}
        onDraw={onDraw}
      >
        {(index) => {
          const row = rows.get(index);
          return row ? (
            <>
              <span>{row.name}</span> <span className="pale">{row.className}</span>
            </>
          ) : (
            <span className="awaited">…</span>
          );
        }}
      </VirtualList>
    </section>
  );
}

function countElements(count: number): string {
  return count === 1 ? "1 element" : `${count === 0 ? "No" : count.toLocaleString("en")} elements`;
}
