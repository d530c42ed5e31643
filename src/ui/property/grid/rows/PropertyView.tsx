import { type MouseEvent, type ReactNode, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { ActionButtonList, type ActionButtonRenderer } from "./ActionButtonList.tsx";
import "./rows.css";

export interface PropertyViewProps {
  readonly propertyRecord: PropertyRecord;
  /** Horizontal puts the value beside the label, vertical below it. */
  readonly orientation: Orientation;
  readonly labelElement: ReactNode;
  readonly valueElement?: ReactNode;
  readonly isSelected?: boolean;
  /** Whether the row shows that something is below the pointer. */
  readonly isHoverable?: boolean;
  readonly onClick?: (property: PropertyRecord) => void;
  readonly onContextMenu?: (property: PropertyRecord, event: MouseEvent) => void;
  readonly actionButtonRenderers?: readonly ActionButtonRenderer[];
  readonly className?: string;
}

/** A row with a property: its label, its value, and what can be done with it. */
export function PropertyView({
  propertyRecord,
  orientation,
  labelElement,
  valueElement,
  isSelected = false,
  isHoverable = false,
  onClick,
  onContextMenu,
  actionButtonRenderers = [],
  className,
}: PropertyViewProps) {
  const [isHovered, setHovered] = useState(false);
  const hasButtons = actionButtonRenderers.length > 0;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the grid around handles the keys
    <div
      className={joinClasses(
        orientation === Orientation.Horizontal
          ? "components-property-record--horizontal"
          : "components-property-record--vertical",
        isSelected && "components--selected",
        onClick && "components--clickable",
        isHoverable && "components--hoverable",
        className,
      )}
      onClick={onClick && (() => onClick(propertyRecord))}
      onContextMenu={onContextMenu && ((event) => onContextMenu(propertyRecord, event))}
      // Only buttons change with the pointer: all else is left to the styles.
      onPointerEnter={hasButtons ? () => setHovered(true) : undefined}
      onPointerLeave={hasButtons ? () => setHovered(false) : undefined}
    >
      <div className="components-property-record-label">{labelElement}</div>
      {valueElement !== undefined && <div className="components-property-record-value">{valueElement}</div>}
      {hasButtons && (
        <ActionButtonList
          orientation={orientation}
          property={propertyRecord}
          isPropertyHovered={isHovered}
          actionButtonRenderers={actionButtonRenderers}
        />
      )}
    </div>
  );
}
