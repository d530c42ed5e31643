import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import type { ValueRenderers } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { PropertyRenderer } from "./rows/PropertyRows.tsx";

export interface NonPrimitivePropertyRendererProps {
  /** Unique among the properties that are drawn beside it. */
  readonly uniqueKey: string;
  readonly propertyRecord: PropertyRecord;
  readonly orientation: Orientation;
  readonly propertyValueRendererManager?: ValueRenderers;
}

/** An array or a struct, with what is in it below. */
export function NonPrimitivePropertyRenderer({
  uniqueKey,
  propertyValueRendererManager = PropertyValueRendererManager.defaultManager,
  ...props
}: NonPrimitivePropertyRendererProps) {
  return <PropertyRenderer key={uniqueKey} {...props} valueRenderers={propertyValueRendererManager} />;
}
