/*
 * Turns clicks, toggles and rows coming into view into new table states and calls to the owner's
 * callbacks. The real handlers are made anew on each render, around its state and props, and go
 * into a ref; the returned object merely forwards to whatever the ref holds when it is called.
 */
import { useMemo } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import type { RowActions } from "./RowView.tsx";
import { onShiftSelectHandler, onSingleSelectHandler, onToggleSelectHandler } from "./selection.ts";
import type { TableProps } from "./Table.tsx";
import type { TableInstance, TableState } from "./TableState.ts";

interface RowActionsOptions<Data> {
  readonly state: TableState;
  readonly setState: (state: TableState) => void;
  readonly instance: TableInstance<Data>;
  /** Whether several rows can be selected. */
  readonly isMultiple: boolean;
}

/** Returns what people do with rows. It stays the same object, so that rows are only drawn again when they change. */
export function useRowActions<Data>(
  { isRowDisabled, isSelectable = false, onSelect, onRowClick, onRowInViewport, onBottomReached }: TableProps<Data>,
  { state, setState, instance, isMultiple }: RowActionsOptions<Data>,
): RowActions<Data> {
  const latest = useLatestRef<RowActions<Data>>({
    toggleExpanded: ({ id }) => setState({ ...state, expanded: { ...state.expanded, [id]: !state.expanded[id] } }),
    toggleSelected: ({ id }) => setState(onToggleSelectHandler(state, { id }, instance, onSelect, isRowDisabled)),
    press: (event, row) => {
      onRowClick?.(event, row);
      // The owner's `onRowClick` runs first, so it can keep a click from selecting by calling
      // `preventDefault`.
      if (!isSelectable || event.defaultPrevented) return;
      const { id } = row;
      const ctrlPressed = event.ctrlKey || event.metaKey;
      // Shift is tested before Ctrl, so both together extend a range and keep the other rows.
      if (isMultiple && event.shiftKey)
        setState(onShiftSelectHandler(state, { id, ctrlPressed }, instance, onSelect, isRowDisabled));
      else {
        const select = isMultiple && ctrlPressed ? onToggleSelectHandler : onSingleSelectHandler;
        setState(select(state, { id }, instance, onSelect, isRowDisabled));
      }
    },
    see: (row, isLast) => {
      onRowInViewport?.(row.original);
      if (isLast) onBottomReached?.();
    },
  });
  return useMemo<RowActions<Data>>(
    () => ({
      // `latest.current` must be read inside the call. Passing on the function itself would tie
      // the memoized object to the state of the first render.
      toggleExpanded: (row) => latest.current.toggleExpanded(row),
      toggleSelected: (row) => latest.current.toggleSelected(row),
      press: (event, row) => latest.current.press(event, row),
      see: (row, isLast) => latest.current.see(row, isLast),
    }),
    [latest],
  );
}
