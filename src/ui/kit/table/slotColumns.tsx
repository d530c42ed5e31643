import type { ReactNode } from "react";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import type { CellProps, Column } from "./Column.ts";
import type { TableRow } from "./rows.ts";
import { RowExpander } from "./SubRowExpander.tsx";

const slot = {
  width: 48,
  minWidth: 48,
  maxWidth: 48,
  disableResizing: true,
  disableReordering: true,
  disableGroupBy: true,
  disableSorting: true,
  columnClassName: "dxu-slot",
  cellClassName: "dxu-slot",
} as const;

/** Whether a column holds only a control for its rows. */
export function isSlotColumn<Data>({ id }: Column<Data>): boolean {
  return id === expanderColumnId || id === selectionColumnId;
}

const expanderColumnId = "dxu-table-expander";
export const selectionColumnId = "dxu-table-selection";

export interface ExpanderColumnOptions<Data> {
  /** Makes what a row shows below it when it is expanded; `undefined` for rows without any. */
  readonly subComponent: (row: TableRow<Data>) => ReactNode;
  readonly isDisabled?: (data: Data) => boolean;
}

/** Returns the column that expands what belongs to each row. A table with a `subComponent` has one by itself. */
export function ExpanderColumn<Data>({ subComponent, isDisabled }: ExpanderColumnOptions<Data>): Column<Data> {
  return {
    ...slot,
    id: expanderColumnId,
    cell: ({ row, isExpanded, toggleRowExpanded }) =>
      subComponent(row) ? (
        <ContentExpander
          isExpanded={isExpanded}
          isDisabled={isDisabled?.(row.original) ?? false}
          onToggle={toggleRowExpanded}
        />
      ) : null,
  };
}

interface ContentExpanderProps {
  readonly isExpanded: boolean;
  readonly isDisabled: boolean;
  readonly onToggle: () => void;
}

function ContentExpander({ isExpanded, isDisabled, onToggle }: ContentExpanderProps) {
  const { translate } = useTranslation();
  return (
    <RowExpander
      aria-label={translate("table.toggleContent")}
      isExpanded={isExpanded}
      onToggle={onToggle}
      disabled={isDisabled}
    />
  );
}

/** Returns the column with a box for each row by which it is selected in addition to others. */
export function createSelectionColumn<Data>(label: string): Column<Data> {
  return {
    ...slot,
    id: selectionColumnId,
    cell: ({ isSelected, isSomeSelected, isDisabled, toggleRowSelected }: CellProps<Data>) => (
      <Checkbox
        aria-label={label}
        checked={isSelected}
        indeterminate={isSomeSelected}
        disabled={isDisabled}
        onClick={(event) => event.stopPropagation()}
        onChange={toggleRowSelected}
      />
    ),
  };
}
