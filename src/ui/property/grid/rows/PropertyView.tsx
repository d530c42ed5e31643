import { type ComponentPropsWithoutRef, type MouseEvent, type ReactNode, useState } from "react";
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
export function PropertyView(props: PropertyViewProps) {
  const { actionButtonRenderers = [] } = props;
  return actionButtonRenderers.length > 0 ? (
    <ViewWithButtons {...props} actionButtonRenderers={actionButtonRenderers} />
  ) : (
    drawView(props)
  );
}

/** Buttons hear whether the pointer is on their row. All else that changes with the pointer is left to the styles. */
function ViewWithButtons(props: PropertyViewProps & Required<Pick<PropertyViewProps, "actionButtonRenderers">>) {
  const [isHovered, setHovered] = useState(false);
  return drawView(props, {
    onPointerEnter: () => setHovered(true),
    onPointerLeave: () => setHovered(false),
    children: (
      <ActionButtonList
        orientation={props.orientation}
        property={props.propertyRecord}
        isPropertyHovered={isHovered}
        actionButtonRenderers={props.actionButtonRenderers}
      />
    ),
  });
}

function drawView(
  {
    propertyRecord,
    orientation,
    labelElement,
    valueElement,
    isSelected = false,
    isHoverable = false,
    onClick,
    onContextMenu,
    className,
  }: PropertyViewProps,
  { children, ...hoverHandlers }: ComponentPropsWithoutRef<"div"> = {},
) {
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
      {...hoverHandlers}
    >
      <div className="components-property-record-label">{labelElement}</div>
      {valueElement !== undefined && <div className="components-property-record-value">{valueElement}</div>}
      {children}
    </div>
  );
}
