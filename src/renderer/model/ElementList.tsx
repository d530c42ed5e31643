import { useCallback, useEffect, useReducer, useState } from "react";
import { text } from "#renderer/texts.ts";
import type { ElementPlace, ElementSummary, ModelContents, ModelSummary } from "./ModelContents.ts";
import { PagedRows } from "./PagedRows.ts";
import { VirtualList } from "./VirtualList.tsx";
import "./ElementList.css";

export interface ElementListProps {
  readonly contents: ModelContents;
  readonly model: ModelSummary;
  /** Where the selected element stands, in this model or in another one. */
  readonly selected: ElementPlace | undefined;
  readonly onSelect: (place: ElementPlace) => void;
}

/** The elements of one model, read as they come into view. */
export function ElementList({ contents, model, selected, onSelect }: ElementListProps) {
  const [rows] = useState(
    () => new PagedRows<ElementSummary>((offset, count) => contents.readElements(model.id, offset, count)),
  );
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => rows.onChanged.addListener(redraw), [rows]);
  const onDraw = useCallback((first: number, end: number) => rows.want(first, end), [rows]);
  /** A row that the keyboard has reached before it was read. */
  const [awaited, setAwaited] = useState<number>();
  const selectRow = (index: number) => {
    const element = rows.get(index);
    setAwaited(element ? undefined : index);
    if (element) onSelect({ element, model: model.id, index });
  };
  const awaitedElement = awaited === undefined ? undefined : rows.get(awaited);
  useEffect(() => {
    if (awaited === undefined || !awaitedElement) return;
    setAwaited(undefined);
    onSelect({ element: awaitedElement, model: model.id, index: awaited });
  }, [awaited, awaitedElement, model, onSelect]);

  return (
    <section className="elements" aria-labelledby="elements-title">
      <div className="panel-title">
        <h2 id="elements-title">{model.name}</h2>
        <p>{text("elementCount", { count: model.elementCount })}</p>
      </div>
      {rows.failure !== undefined && <p role="alert">{text("elementsFailed", { reason: rows.failure })}</p>}
      <VirtualList
        label={text("elementsOf", { name: model.name })}
        count={model.elementCount}
        selected={awaited ?? (selected?.model === model.id ? selected.index : -1)}
        onSelect={selectRow}
        onDraw={onDraw}
      >
        {(index) => {
          const row = rows.get(index);
          return row ? (
            <>
              <span>{row.name}</span> <span className="kind">{row.className}</span>
            </>
          ) : (
            <span className="awaited">…</span>
          );
        }}
      </VirtualList>
    </section>
  );
}
