/*
 * Chooses a renderer for each record and leaves the drawing to it. Merged primitive values are
 * taken out first, before any registered renderer is asked. The array and struct renderers receive
 * the manager itself, so that what is nested in a value goes through the same choice, including
 * renderers registered later.
 */
import type { ReactNode } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { MergedPropertyValueRenderer } from "./MergedPropertyValueRenderer.tsx";
import { MultilineTextPropertyValueRenderer } from "./MultilineTextPropertyValueRenderer.tsx";
import { ArrayPropertyValueRenderer, StructPropertyValueRenderer } from "./nonPrimitiveRenderers.tsx";
import { PrimitivePropertyValueRenderer, UrlPropertyValueRenderer } from "./PrimitivePropertyValueRenderer.tsx";
import type { PropertyValueRenderer, PropertyValueRendererContext, ValueRenderers } from "./PropertyValueRenderer.ts";

/**
 * Draws the values of records. Of the renderers that can draw a record, that one counts which the record asks for by
 * name, then the one that was registered last, then the usual ones.
 */
export class PropertyValueRendererManager implements ValueRenderers {
  static readonly defaultManager: PropertyValueRendererManager = new PropertyValueRendererManager();

  private readonly registered = new Map<string, PropertyValueRenderer>();
  /**
   * The first match wins here, so order matters: the last renderer accepts every primitive value
   * and would hide the two before it if it came earlier.
   */
  private readonly standard: readonly PropertyValueRenderer[] = [
    new ArrayPropertyValueRenderer(this),
    new StructPropertyValueRenderer(this),
    new MultilineTextPropertyValueRenderer(),
    new UrlPropertyValueRenderer(),
    new PrimitivePropertyValueRenderer(),
  ];
  private readonly merged = new MergedPropertyValueRenderer();

  registerRenderer(name: string, renderer: PropertyValueRenderer): void {
    // A map keeps the place of a key that is set again. Deleting it first moves the renderer to
    // the end, where `findLast` looks first.
    this.registered.delete(name);
    this.registered.set(name, renderer);
  }

  unregisterRenderer(name: string): void {
    this.registered.delete(name);
  }

  render(record: PropertyRecord, context?: PropertyValueRendererContext): ReactNode {
    return this.findRenderer(record, context)?.render(record, context) ?? "";
  }

  private findRenderer(
    record: PropertyRecord,
    context?: PropertyValueRendererContext,
  ): PropertyValueRenderer | undefined {
    // Values that differ have nothing that others could draw.
    if (this.merged.canRender(record)) return this.merged;
    const canRender = (renderer: PropertyValueRenderer) => renderer.canRender(record, context);
    const wanted = this.registered.get(record.property.renderer?.name ?? "");
    // A renderer asked for by name may still refuse the record; the search then goes on below.
    if (wanted && canRender(wanted)) return wanted;
    return [...this.registered.values()].findLast(canRender) ?? this.standard.find(canRender);
  }
}
