// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import { type ComponentPropsWithRef, type CSSProperties, memo, type ReactNode, type Ref } from "react";
import { useIntersection } from "#ui/kit/foundation/elementHooks.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { SvgChevronRightSmall } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { type Density, getCellStyle, getStickyStyle, getSubRowStyle, getValue, type ShownColumn } from "./Column.ts";
import type { TableRow } from "./rows.ts";
import type { TableTexts } from "./Table.tsx";

/** What rows call. One object for all of them, which never changes. */
export interface RowActions<Data> {
  readonly toggleExpanded: (row: TableRow<Data>) => void;
  readonly toggleSelected: (row: TableRow<Data>) => void;
  readonly press: (event: React.MouseEvent, row: TableRow<Data>) => void;
  /** Called when the row comes into view. */
  readonly see: (row: TableRow<Data>, isLast: boolean) => void;
}

export interface RowViewProps<Data> {
  readonly row: TableRow<Data>;
  readonly index: number;
  readonly isLast: boolean;
  readonly columns: readonly ShownColumn<Data>[];
  readonly actions: RowActions<Data>;
  readonly density: Density;
  readonly isSelected: boolean;
  readonly isPartlySelected: boolean;
  readonly isExpanded: boolean;
  readonly isDisabled: boolean;
  readonly isResizing: boolean;
  readonly hasSelectionColumn: boolean;
  readonly isSelectable: boolean;
  readonly hasContentColumn: boolean;
  readonly hasContent: boolean;
  readonly hasAnySubRows: boolean;
  readonly isWatched: boolean;
  readonly intersectionMargin: number;
  readonly texts: TableTexts;
  readonly rowProps?: (row: TableRow<Data>) => ComponentPropsWithRef<"div">;
  readonly expanderCell?: (row: TableRow<Data>) => ReactNode;
  readonly measure?: Ref<HTMLDivElement>;
  readonly style?: CSSProperties;
}

function RowViewInner<Data>(props: RowViewProps<Data>) {
  const { row, index, isLast, columns, actions, density, isSelected, isExpanded, isDisabled, texts, measure } = props;
  const see = () => actions.see(row, isLast);
  const watch = useIntersection<HTMLDivElement>(see, { rootMargin: `${props.intersectionMargin}px` });
  const { className, style, onClick, ...attributes } = props.rowProps?.(row) ?? {};
  return (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the controls inside do the same by keys
    <div
      {...attributes}
      ref={useRefs(measure, props.isWatched ? watch : undefined)}
      role="row"
      aria-selected={props.isSelectable ? isSelected : undefined}
      aria-disabled={isDisabled || undefined}
      aria-rowindex={index + 2}
      data-dxu-index={index}
      className={joinClasses("dxu-table-row", className)}
      style={{ ...props.style, ...style }}
      onClick={(event) => {
        onClick?.(event);
        if (!isDisabled && !event.defaultPrevented) actions.press(event, row);
      }}
    >
      {props.hasSelectionColumn && (
        <div role="cell" className="dxu-table-cell dxu-slot">
          <Checkbox
            aria-label={texts.selectRow}
            checked={isSelected}
            indeterminate={props.isPartlySelected}
            disabled={isDisabled}
            onClick={(event) => event.stopPropagation()}
            onChange={() => actions.toggleSelected(row)}
          />
        </div>
      )}
      {props.hasContentColumn && (
        <div role="cell" className="dxu-table-cell dxu-slot">
          {props.hasContent && (
            <Expander
              label={texts.toggleContent}
              isExpanded={isExpanded}
              isDisabled={isDisabled}
              onToggle={() => actions.toggleExpanded(row)}
            />
          )}
        </div>
      )}
      {columns.map((column, columnIndex) => {
        const value = getValue(column, row.original);
        const isFirst = columnIndex === 0;
        const hasExpander = isFirst && !props.hasContentColumn && row.subRows.length > 0;
        // Rows without an expander stand where the text of the others does.
        const indentation =
          isFirst && props.hasAnySubRows && getSubRowStyle({ density, depth: row.depth + (hasExpander ? 0 : 1) });
        return (
          <div
            key={column.id}
            role="cell"
            className={joinClasses("dxu-table-cell", column.cellClassName)}
            data-dxu-sticky={column.stickySide}
            style={{ ...getCellStyle(column, props.isResizing), ...getStickyStyle(column, columns), ...indentation }}
          >
            {hasExpander &&
              (props.expanderCell?.(row) ?? (
                <Expander
                  label={texts.toggleSubRows}
                  isExpanded={isExpanded}
                  isDisabled={isDisabled}
                  onToggle={() => actions.toggleExpanded(row)}
                  style={{ marginInlineEnd: density === "default" ? 8 : 4 }}
                />
              ))}
            {column.cell?.({ value, row, column }) ?? <span className="dxu-cut">{formatValue(value)}</span>}
          </div>
        );
      })}
    </div>
  );
}

/** Drawn again only when something of the row itself has changed. */
export const RowView = memo(RowViewInner) as typeof RowViewInner;

function formatValue(value: unknown): string {
  if (value === undefined || value === null) return "";
  if (value instanceof Date) return value.toLocaleDateString();
  return typeof value === "number" ? value.toLocaleString() : String(value);
}

interface ExpanderProps {
  readonly label: string;
  readonly isExpanded: boolean;
  readonly isDisabled: boolean;
  readonly onToggle: () => void;
  readonly style?: CSSProperties;
}

function Expander({ label, isExpanded, isDisabled, onToggle, style }: ExpanderProps) {
  return (
    <IconButton
      styleType="borderless"
      size="small"
      aria-label={label}
      aria-expanded={isExpanded}
      className="dxu-table-row-expander"
      disabled={isDisabled}
      style={style}
      onClick={(event) => {
        // It would select the row.
        event.stopPropagation();
        onToggle();
      }}
    >
      <SvgChevronRightSmall />
    </IconButton>
  );
}
