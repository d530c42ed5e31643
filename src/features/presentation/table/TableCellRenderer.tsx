import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyContainerType } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";

export interface TableCellRendererProps {
  readonly record: PropertyRecord;
}

/** A value in a cell. Lists and structs are links that open what is in them. */
export function TableCellRenderer({ record }: TableCellRendererProps) {
  return PropertyValueRendererManager.defaultManager.render(record, { containerType: PropertyContainerType.Table });
}
