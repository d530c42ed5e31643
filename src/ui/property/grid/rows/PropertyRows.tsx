/*
 * Draws property records as nested rows by mutual recursion: the list draws one renderer per
 * record, and an open array or struct draws another list below its own row, indented one step
 * more. Whether a record is open is React state in its renderer, not part of the data. The naming
 * of array items is shared with the factory of the grid model, so both give an item the same name.
 */
import { type ReactNode, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { PropertyContainerType, type ValueRenderers } from "#ui/property/render/PropertyValueRenderer.ts";
import { getLabelOffset } from "./getLabelOffset.ts";
import { NonPrimitivePropertyLabelRenderer, PrimitivePropertyLabelRenderer } from "./labels.tsx";
import { PropertyView, type PropertyViewProps } from "./PropertyView.tsx";

export interface PropertyRowsProps extends Pick<PropertyViewProps, "orientation" | "actionButtonRenderers"> {
  readonly properties: readonly PropertyRecord[];
  readonly valueRenderers: ValueRenderers;
  /** How deep the rows are nested. */
  readonly indentation?: number;
}

/** Properties one below the other. Those with members or items open in their place. */
export function PropertyRows({ properties, ...shared }: PropertyRowsProps) {
  const direction = shared.orientation === Orientation.Horizontal ? "horizontal" : "vertical";
  // The name is the React key, so siblings need different names. A record that comes back under
  // the same name keeps its row open or closed.
  return (
    <div className={`components-property-list--${direction}`}>
      {properties.map((propertyRecord) => (
        <PropertyRenderer {...shared} key={propertyRecord.property.name} propertyRecord={propertyRecord} />
      ))}
    </div>
  );
}

export interface PropertyRendererProps extends Omit<PropertyRowsProps, "properties"> {
  readonly propertyRecord: PropertyRecord;
}

/** One property, with all that is in it. */
export function PropertyRenderer({ valueRenderers, indentation = 0, ...view }: PropertyRendererProps) {
  const { propertyRecord, orientation } = view;
  const { value, property, autoExpand = false } = propertyRecord;
  // autoExpand counts only when the row is first mounted; a later change of it does nothing. The
  // hook stands before the return for primitives because React needs the same hooks in each
  // render, even if the value's format changes.
  const [isExpanded, setExpanded] = useState(autoExpand);
  const offset = getLabelOffset(indentation, orientation);
  if (value.valueFormat === PropertyValueFormat.Primitive) {
    const label = (
      <PrimitivePropertyLabelRenderer offset={offset} renderColon={orientation === Orientation.Horizontal}>
        {property.displayLabel}
      </PrimitivePropertyLabelRenderer>
    );
    const context = { containerType: PropertyContainerType.PropertyPane, orientation };
    return (
      <PropertyView {...view} labelElement={label} valueElement={valueRenderers.render(propertyRecord, context)} />
    );
  }
  const label = (
    <NonPrimitivePropertyLabelRenderer
      isExpanded={isExpanded}
      onExpand={() => setExpanded(true)}
      onCollapse={() => setExpanded(false)}
      offset={offset}
    >
      {getNonPrimitiveLabel(propertyRecord)}
    </NonPrimitivePropertyLabelRenderer>
  );
  // Without a valueElement the row has no value cell. Closing unmounts the nested rows, so they
  // forget what was open in them and start from autoExpand again next time.
  return (
    <div className={joinClasses("components-nonprimitive-property", isExpanded && "components-expanded")}>
      <PropertyView {...view} labelElement={label} />
      {isExpanded && (
        <PropertyRows
          orientation={orientation}
          actionButtonRenderers={view.actionButtonRenderers}
          properties={getNestedRecords(propertyRecord)}
          valueRenderers={valueRenderers}
          indentation={indentation + 1}
        />
      )}
    </div>
  );
}

/** An array says how many items it has. */
export function getNonPrimitiveLabel({ value, property }: PropertyRecord): ReactNode {
  // An array labelled `Points` with three items reads `Points (3)`.
  return value.valueFormat === PropertyValueFormat.Array
    ? `${property.displayLabel} (${value.items.length})`
    : property.displayLabel;
}

/** Returns the members of a struct or the items of an array, which are named after it and have numbers as labels. */
export function getNestedRecords({ value, property }: PropertyRecord): readonly PropertyRecord[] {
  if (value.valueFormat === PropertyValueFormat.Struct) return Object.values(value.members);
  if (value.valueFormat === PropertyValueFormat.Primitive) return [];
  // Items get their names from their position, because their own may be equal and would clash as
  // keys. The spread leaves each item's own property object as it was.
  return value.items.map((item, index) => {
    const { name, displayLabel } = getArrayItemNames(property.name, index);
    return item.copyWithNewValue(item.value, { ...item.property, name, displayLabel });
  });
}

export function getArrayItemNames(arrayName: string, index: number) {
  // The name counts from 0 and the label from 1: index 0 of `points` gives `points_0` and `[1]`.
  // The grid model builds selection keys from these names, so another format would also change the
  // keys under which it remembers opened items.
  return { name: `${arrayName}_${index}`, displayLabel: `[${index + 1}]` };
}
