/*
 * Draws the records that property data holds under the favourites category, with no grid around
 * them. The component first waits for its own width and only then draws the rows. The class below
 * serves callers that work with plain elements: one method tells whether there is a favourites
 * entry, the other mounts the same component in a new element and hands that over.
 */
import { useState } from "react";
import { createRoot } from "react-dom/client";
import { ResizableContainerObserver } from "#ui/kit/foundation/ResizableContainerObserver.tsx";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import type { ValueRenderers } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { favoriteCategoryName, type PropertyData } from "./PropertyData.ts";
import { PropertyRows } from "./rows/PropertyRows.tsx";

export interface FavoritePropertyListProps {
  readonly propertyData: PropertyData;
  readonly propertyValueRendererManager?: ValueRenderers;
  readonly orientation?: Orientation;
}

/** The properties that people have marked as favourites, outside of a grid. */
export function FavoritePropertyList({
  propertyData,
  propertyValueRendererManager = PropertyValueRendererManager.defaultManager,
  orientation = Orientation.Horizontal,
}: FavoritePropertyListProps) {
  // Undefined until the observer reports a size, and the rows wait for that. The number itself
  // isn't passed on to them.
  const [width, setWidth] = useState<number>();
  const records = propertyData.records[favoriteCategoryName];
  // Only a missing entry draws nothing. An empty array still draws the container, and hasFavorites
  // counts it as present too.
  if (!records) return null;
  return (
    <div
      className="components-favorite-property-list"
      style={{ "--components-label-ratio": `${100 / 3}%` } as React.CSSProperties}
    >
      <ResizableContainerObserver onResize={setWidth} />
      {width !== undefined && (
        <PropertyRows properties={records} orientation={orientation} valueRenderers={propertyValueRendererManager} />
      )}
    </div>
  );
}

export class FavoritePropertiesRenderer {
  hasFavorites({ records }: PropertyData): boolean {
    return records[favoriteCategoryName] !== undefined;
  }

  /** Draws the favourites into an element for the caller to place, such as into a tooltip. */
  renderFavorites(propertyData: PropertyData, orientation?: Orientation): HTMLElement {
    const element = document.createElement("div");
    // React only schedules this work, so the element may still be empty when the caller gets it.
    createRoot(element).render(<FavoritePropertyList propertyData={propertyData} orientation={orientation} />);
    return element;
  }
}
