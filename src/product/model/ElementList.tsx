/*
 * Shows the elements of one model in a list that reads only the rows it draws. `VirtualList`
 * reports the drawn range, `PagedRows` fetches what is wanted and each change of it causes a
 * redraw. A chosen row goes to `onSelect` at once if it has been read; otherwise it is kept as
 * `awaited` and selected when it arrives. A range is read from the model as a whole, since its
 * rows may never have been in view. What is selected isn't kept here: it comes back through
 * `reached` and `contents.selection`.
 */
import { useCallback, useEffect, useReducer, useRef, useState } from "react";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import type { SelectedIds } from "./ElementSelection.ts";
import type { ElementPlace, ElementSummary, ModelContents, ModelSummary } from "./ModelContents.ts";
import { PagedRows } from "./PagedRows.ts";
import type { SelectedElement } from "./useSelectedElement.ts";
import { type RowSelection, VirtualList } from "./VirtualList.tsx";
import "./ElementList.css";

export interface ElementListProps {
  readonly contents: ModelContents;
  readonly model: ModelSummary;
  /** The place that the selection has reached, in this model or in another one. */
  readonly reached: ElementPlace | undefined;
  readonly onSelect: SelectedElement["select"];
}

/** The elements of one model, read as they come into view. */
export function ElementList({ contents, model, reached, onSelect }: ElementListProps) {
  // Made once, when the list is mounted, with the model and contents of that moment. Whoever shows
  // another model has to mount a new list, for instance with another `key`.
  const [rows] = useState(
    () => new PagedRows<ElementSummary>((offset, count) => contents.readElements(model.id, offset, count)),
  );
  // `PagedRows` changes outside React's state, so a counter that nobody reads makes the list draw
  // again.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => rows.onChanged.addListener(redraw), [rows]);
  // `onChanged` is optional. Where there is one, what `addListener` returns serves as the cleanup
  // of the effect.
  useEffect(() => contents.onChanged?.addListener(() => rows.refresh()), [contents, rows]);
  const onDraw = useCallback((first: number, end: number) => rows.want(first, end), [rows]);
  /** A row that the keyboard has reached before it was read. */
  const [awaited, setAwaited] = useState<number>();
  // The awaited row goes first, so that the keyboard's place doesn't jump back while the row is
  // read. A place in another model gives -1, no row at all.
  const active = awaited ?? (reached?.model === model.id ? reached.index : -1);
  /** The row from which people extend the selection, for as long as it is where they have left it. */
  const start = useRef<{ readonly index: number; readonly place: ElementPlace | undefined }>(undefined);

  // The place is noted as the same object that `onSelect` gets. `selectUpTo` compares it with
  // `reached` by identity, so it has to come back uncopied.
  const selectAt = (index: number, place: ElementPlace, change?: (selection: SelectedIds) => void) => {
    start.current = { index, place };
    onSelect(place, change);
  };
  // Selects from the start to `last`, in either direction. From 7 to 3 it reads 5 elements at
  // offset 3, and the one reached is `elements[0]`; from 2 to 6 it reads 5 at offset 2, and it is
  // `elements[4]`. If the selection has moved since the start was noted, the active row is the
  // start, or row 0 without one.
  const selectUpTo = async (last: number) => {
    const index = start.current && start.current.place === reached ? start.current.index : Math.max(active, 0);
    const request = { index, place: reached };
    // Also marks this request as the latest. Any later selection through `selectAt` or another
    // range replaces the object, and the answer is then dropped.
    start.current = request;
    const offset = Math.min(index, last);
    const elements = await contents.readElements(model.id, offset, Math.abs(last - index) + 1);
    const element = elements[last - offset];
    // Something else may have been selected meanwhile.
    if (!element || start.current !== request) return;
    const ids = elements.map(({ id }) => id);
    // The start stays at `index` and doesn't move to `last`, so that the next range can grow or
    // shrink from the same row.
    selectAt(index, { element, model: model.id, index: last }, (selection) => selection.replace(ids));
  };
  const selectRow = (index: number, how: RowSelection) => {
    if (how === "range") {
      selectUpTo(index).catch(reportFailure);
      return;
    }
    const element = rows.get(index);
    // A row that has been read also clears one still awaited, which would otherwise take the
    // selection when it arrives.
    setAwaited(element ? undefined : index);
    if (!element) return;
    const invert = (selection: SelectedIds) => selection.invert(element.id);
    selectAt(index, { element, model: model.id, index }, how === "toggle" ? invert : undefined);
  };
  const awaitedElement = awaited === undefined ? undefined : rows.get(awaited);
  // Runs when a redraw finds the awaited row read. It clears `awaited` first, so that the row is
  // selected only once.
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
        active={active}
        isSelected={(index) => index === awaited || contents.selection.has(rows.get(index)?.id)}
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
