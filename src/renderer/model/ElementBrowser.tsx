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

/** The elements of one model, and the properties of the one that is chosen. Give it the model's id as its key. */
export function ElementBrowser({ contents, model }: ElementBrowserProps) {
  const [rows] = useState(
    () => new PagedRows<ElementSummary>((offset, count) => contents.readElements(model.id, offset, count)),
  );
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => rows.onChanged.addListener(redraw), [rows]);
  const [selected, select] = useState(0);
  const onDraw = useCallback((first: number, end: number) => rows.want(first, end), [rows]);

  return (
    <>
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
            const element = rows.get(index);
            return element ? (
              <>
                <span>{element.name}</span> <span className="pale">{element.className}</span>
              </>
            ) : (
              <span className="pale">…</span>
            );
          }}
        </VirtualList>
      </section>
      <ElementProperties contents={contents} element={rows.get(selected)} />
    </>
  );
}

function countElements(count: number): string {
  return count === 1 ? "1 element" : `${count === 0 ? "No" : count.toLocaleString("en")} elements`;
}
