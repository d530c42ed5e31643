import type { ComponentType } from "react";
import type { MutableGridCategory } from "./model/GridItem.ts";
import type { PropertyGridContext } from "./PropertyGridContext.ts";

export interface PropertyCategoryRendererProps {
  readonly categoryItem: MutableGridCategory;
  readonly gridContext: PropertyGridContext;
  /** To be called when the content gets higher or lower by itself. */
  readonly onHeightChanged: (height: number) => void;
}

/** Returns the component that draws the content of a category, or nothing. */
export type PropertyCategoryRenderer = (
  categoryItem: MutableGridCategory,
) => ComponentType<PropertyCategoryRendererProps> | undefined;

/** Draws categories that have another content than their properties. */
export class PropertyCategoryRendererManager {
  static readonly defaultManager: PropertyCategoryRendererManager = new PropertyCategoryRendererManager();
  private readonly renderers = new Map<string, PropertyCategoryRenderer>();

  getCategoryComponent(categoryItem: MutableGridCategory): ComponentType<PropertyCategoryRendererProps> | undefined {
    const { renderer } = categoryItem.derivedCategory;
    return renderer && this.renderers.get(renderer.name)?.(categoryItem);
  }

  addRenderer(rendererName: string, categoryRenderer: PropertyCategoryRenderer, override = false): void {
    if (!override && this.renderers.has(rendererName))
      throw new Error(
        `${this.constructor.name}.${this.addRenderer.name} error: renderer '${rendererName}' has already been added. Did you mean to override it?`,
      );
    this.renderers.set(rendererName, categoryRenderer);
  }

  removeRenderer(rendererName: string): void {
    this.renderers.delete(rendererName);
  }
}
