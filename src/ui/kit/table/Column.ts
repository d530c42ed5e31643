import type { CSSProperties, ReactNode } from "react";
import type { ColumnFilter, FilterType } from "./filtering.ts";
import type { TableRow } from "./rows.ts";

/** A cell with what can be done to its row. */
export interface CellProps<Data> {
  readonly value: unknown;
  readonly row: TableRow<Data>;
  readonly column: Column<Data>;
  readonly isExpanded: boolean;
  readonly isSelected: boolean;
  /** Whether something below the row is selected, but not the row itself. */
  readonly isSomeSelected: boolean;
  readonly isDisabled: boolean;
  readonly toggleRowExpanded: () => void;
  readonly toggleRowSelected: () => void;
}

export interface FilterFormProps<Data> {
  readonly column: ShownColumn<Data>;
  readonly setFilter: (value: unknown) => void;
  readonly clearFilter: () => void;
  readonly translatedLabels?: Partial<FilterTexts>;
}

export interface FilterTexts {
  readonly filter: string;
  readonly clear: string;
  readonly from: string;
  readonly to: string;
}

/** What a table shows of its rows. Keep the list of columns the same between renders. */
export interface Column<Data> {
  readonly id: string;
  /** Absent for columns that hold only buttons. */
  readonly header?: ReactNode;
  /** Reads the value of a row: that of the property named as the column when absent. */
  readonly accessor?: (data: Data) => unknown;
  readonly cell?: (props: CellProps<Data>) => ReactNode;
  /** A number of pixels, or a length of the style sheets. */
  readonly width?: number | string;
  readonly minWidth?: number;
  readonly maxWidth?: number;
  readonly disableResizing?: boolean;
  readonly disableReordering?: boolean;
  readonly disableSorting?: boolean;
  readonly disableGroupBy?: boolean;
  readonly sticky?: "left" | "right" | "none";
  /** Asks what to filter by. Without it the column isn't filtered. */
  readonly filterForm?: (props: FilterFormProps<Data>) => ReactNode;
  /** Which rows a filter keeps: "text", those whose text contains the filter's, when absent. */
  readonly filter?: FilterType | ColumnFilter;
  /** The kind of the values, for the owner of the table: "text" when absent. */
  readonly fieldType?: string;
  readonly columnClassName?: string;
  readonly cellClassName?: string;
}

/** A column as it is drawn now. */
export interface ShownColumn<Data> extends Column<Data> {
  /** The width that somebody gave it by dragging. */
  readonly resizeWidth?: number;
  readonly stickySide?: "left" | "right";
  /** What somebody filters the column by; `undefined` for nothing. */
  readonly filterValue?: unknown;
}

export function getValue<Data>({ id, accessor }: Column<Data>, data: Data): unknown {
  return accessor ? accessor(data) : (data as Readonly<Record<string, unknown>>)[id];
}

/** Returns the style that gives a cell its width. While the table is resized, columns of a width share what is free. */
export function getCellStyle<Data>(column: ShownColumn<Data>, isTableResizing = false): CSSProperties {
  const { minWidth, maxWidth, resizeWidth, disableResizing } = column;
  const width = resizeWidth ?? column.width;
  const limits = { minWidth, maxWidth };
  if (width === undefined) return { flex: "1 1 145px", ...limits };
  const length = typeof width === "number" ? `${width}px` : width;
  const share = isTableResizing && !disableResizing ? Number.parseFloat(length) : 0;
  return { width: length, flex: `${share} ${share} ${length}`, ...limits };
}

/**
 * Decides which columns stay in sight while the others scroll. Those before a left one are left too, and those behind
 * a right one right.
 */
export function resolveSticky<Data>(columns: readonly ShownColumn<Data>[]): ShownColumn<Data>[] {
  const lastLeft = columns.findLastIndex(({ sticky }) => sticky === "left");
  const firstRight = columns.findIndex(({ sticky }) => sticky === "right");
  return columns.map((column, index) => {
    const isRight = firstRight >= 0 && index >= firstRight;
    return { ...column, stickySide: isRight ? "right" : index <= lastLeft ? "left" : undefined };
  });
}

/** Returns how far a sticky column stays from its side; `undefined` for others. */
export function getStickyStyle<Data>(
  column: ShownColumn<Data>,
  columns: readonly ShownColumn<Data>[],
): CSSProperties | undefined {
  const index = columns.findIndex(({ id }) => id === column.id);
  const sumWidths = (others: readonly ShownColumn<Data>[]) =>
    others.reduce((sum, { width, resizeWidth }) => sum + (Number(resizeWidth ?? width) || 0), 0);
  if (column.stickySide === "left")
    return { "--dxu-table-sticky-left": `${sumWidths(columns.slice(0, index))}px` } as CSSProperties;
  if (column.stickySide === "right")
    return { "--dxu-table-sticky-right": `${sumWidths(columns.slice(index + 1))}px` } as CSSProperties;
  return undefined;
}

export type Density = "default" | "condensed" | "extra-condensed";

const densities: Readonly<Record<Density, readonly [start: number, expanderMargin: number]>> = {
  default: [16, 8],
  condensed: [12, 4],
  "extra-condensed": [8, 4],
};
const expanderWidth = 26;

/** Returns how far the first cell of a sub-row stands in. */
export function getSubRowStyle({ density = "default" as Density, depth = 1 }): { readonly paddingInlineStart: number } {
  const [start, expanderMargin] = densities[density];
  return { paddingInlineStart: start + depth * (expanderWidth + expanderMargin) };
}

export type ColumnWidths = Readonly<Record<string, number>>;

/** Whether each new width lies within the limits of its column. */
export function isNewColumnWidthsValid<Data>(widths: ColumnWidths, columns: readonly Column<Data>[]): boolean {
  return Object.entries(widths).every(([id, width]) => {
    const { minWidth = 0, maxWidth = Number.POSITIVE_INFINITY } = columns.find((column) => column.id === id) ?? {};
    return width > 1 && width >= minWidth && width <= maxWidth;
  });
}

/** Whether the columns still fill the table. In "fit" mode they always do, since the next one takes what one gives. */
export function isNewTableWidthValid(
  newWidths: ColumnWidths,
  presentWidths: ColumnWidths,
  tableWidth: number,
  mode: "fit" | "expand",
): boolean {
  if (mode === "fit") return true;
  const widths = Object.values({ ...presentWidths, ...newWidths });
  return Math.round(widths.reduce((sum, width) => sum + width, 0)) >= Math.round(tableWidth);
}
