/*
 * Draws the chevron button that opens and closes a row. The plain button gets its state and its
 * toggle from outside; the one for sub-rows takes both from the cell, unless expanderCell draws
 * something else. Neither keeps state: a press calls the toggle, and the new isExpanded arrives
 * with the next drawing.
 */
import type { ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronRightSmall } from "#ui/kit/icons/icons.tsx";
import { IconButton, type IconButtonProps } from "#ui/kit/input/Button.tsx";
import type { CellProps, Density } from "./Column.ts";

interface RowExpanderProps extends IconButtonProps {
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
}

/** Shows and hides what belongs to a row. It doesn't select the row. */
export function RowExpander({ isExpanded, onToggle, className, ...button }: RowExpanderProps) {
  return (
    <IconButton
      styleType="borderless"
      size="small"
      {...button}
      aria-expanded={isExpanded}
      className={joinClasses("dxu-table-row-expander", className)}
      onClick={(event) => {
        // The row listens for clicks as well and would take this one as a press on itself.
        event.stopPropagation();
        onToggle();
      }}
    >
      <SvgChevronRightSmall />
    </IconButton>
  );
}

export interface SubRowExpanderProps<Data> extends IconButtonProps {
  readonly cell: Pick<CellProps<Data>, "isExpanded" | "toggleRowExpanded">;
  readonly isDisabled: boolean;
  /** What `expanderCell` is given. */
  readonly cellProps: CellProps<Data>;
  /** Draws something else. */
  readonly expanderCell?: (cellProps: CellProps<Data>) => ReactNode;
  readonly density?: Density;
}

/** The expander of a row with sub-rows, in its first cell. */
export function SubRowExpander<Data>({
  cell,
  isDisabled,
  cellProps,
  expanderCell,
  density = "default",
  style,
  ...button
}: SubRowExpanderProps<Data>) {
  const { translate } = useTranslation();
  // Comes after the hook, which must run at every drawing. The label, style and disabled state
  // aren't applied here; expanderCell finds isDisabled in its cellProps.
  if (expanderCell) return expanderCell(cellProps);
  return (
    <RowExpander
      aria-label={translate("table.toggleSubRows")}
      {...button}
      isExpanded={cell.isExpanded}
      onToggle={cell.toggleRowExpanded}
      disabled={isDisabled}
      style={{ marginInlineEnd: density === "default" ? 8 : 4, ...style }}
    />
  );
}
