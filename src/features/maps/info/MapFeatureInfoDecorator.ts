/*
 * Draws what a click on a map has found: lines and areas as one cached graphic, points as pin
 * markers. `setData` replaces the former result and makes the pins at once, while the graphic
 * waits for the next `decorate`, because its builder comes from the decorate context. `clear`
 * drops the data, the pins and the graphic, but keeps the pin image. That image loads
 * asynchronously when pins first need it, and is then handed to the pins already there.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { MarkerImage } from "#frontend/decorations/Marker.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { GraphicPrimitive } from "#frontend/render/GraphicPrimitive.ts";
import { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
import { imageElementFromUrl } from "#frontend/services/images.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { MapFeatureInfoToolData } from "./MapFeatureInfoTool.ts";
import { PinMarker, PinMarkerSet } from "./PinMarker.ts";
import { readGraphics } from "./readSubLayerInfos.ts";

/** Shows the features that a click on a map has found: lines and areas in one colour, points as pins. */
export class MapFeatureInfoDecorator implements ViewDecorator {
  highlightColor = ColorDef.from(0, 174, 239);
  lineWidth = 4;
  markerSize = { x: 22, y: 22 };
  /**
   * Used when the graphic is built and again when it is added, so a change applies cleanly only
   * from the next `setData` on.
   */
  graphicType: typeof GraphicType.WorldOverlay | typeof GraphicType.WorldDecoration = GraphicType.WorldOverlay;
  hidden = true;
  /** Further places to mark. */
  extraMarkers: readonly Point3d[] | undefined;

  private data: MapFeatureInfoToolData | undefined;
  private readonly markers = new PinMarkerSet();
  /**
   * Outlives `clear`. The colour is drawn into the image, so `highlightColor` has to be set before
   * the first pins are shown.
   */
  private markerImage: MarkerImage | undefined;
  /**
   * Kept from frame to frame, and released in `clear`.
   */
  private graphic: RenderGraphicOwner | undefined;

  /** Shows other features. */
  setData(data: MapFeatureInfoToolData): void {
    // Must come first: it drops the old graphic, which `decorate` would otherwise go on showing,
    // since it builds one only when none is cached. It also hides the decorator, which is undone
    // below.
    this.clear();
    this.data = data;
    this.hidden = false;
    const points = data.mapInfo ? readGraphics(data.mapInfo).flatMap(getPoints) : [];
    for (const point of [...points, ...(this.extraMarkers ?? [])])
      this.markers.markers.add(new PinMarker(point, this.markerSize, this.markerImage));
    if (this.markers.markers.size > 0 && !this.markerImage) void this.loadMarkerImage();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  clear(): void {
    this.hidden = true;
    this.data = undefined;
    this.markers.markers.clear();
    this.graphic?.disposeGraphic();
    this.graphic = undefined;
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  decorate(context: DecorateContext): void {
    // Other models have other coordinates.
    if (this.hidden || context.viewport.varnix !== this.data?.hit.varnix) return;
    // When a result has only points this stays undefined and is tried again with each call, but
    // `renderGraphics` then returns before it creates a builder.
    this.graphic ??= this.renderGraphics(context);
    if (this.graphic) context.addDecoration(this.graphicType, this.graphic);
    this.markers.addDecoration(context);
  }

  /** Returns the lines and areas as one graphic; `undefined` when there are none. */
  renderGraphics(context: DecorateContext): RenderGraphicOwner | undefined {
    // Point strings are left out because `setData` has already turned them into pins.
    const shapes = this.data?.mapInfo
      ? readGraphics(this.data.mapInfo).filter(({ type }) => type !== "pointstring")
      : [];
    const builder = shapes.length > 0 ? context.createGraphicBuilder(this.graphicType) : undefined;
    if (!builder) return undefined;
    // The outline gets the full colour and the fill a transparent one, so that the map stays
    // visible under areas.
    builder.setSymbology(this.highlightColor, this.highlightColor.withTransparency(170), this.lineWidth);
    for (const shape of shapes) builder.addPrimitive(shape);
    const graphic = builder.finish();
    return graphic && new RenderGraphicOwner(graphic);
  }

  private async loadMarkerImage(): Promise<void> {
    const svg = createMarkerSvg(this.highlightColor);
    // `btoa` throws on characters beyond Latin-1, so the SVG text has to stay within that range.
    this.markerImage = await imageElementFromUrl(`data:image/svg+xml;base64,${btoa(svg)}`);
    // Pins made before the image arrived have none yet. The loop goes over the current set, so it
    // also reaches pins of a newer `setData` that came during the load.
    for (const marker of this.markers.markers) marker.image = this.markerImage;
    this.markers.markDirty();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }
}

function getPoints(graphic: GraphicPrimitive): readonly Point3d[] {
  return graphic.type === "pointstring" ? graphic.points : [];
}

/** A black pin with a coloured one in it, which has a round hole. */
function createMarkerSvg(color: ColorDef): string {
  // Draws the outline with an inset of x. With 0 the tip is at y 22 and the head has radius 7,
  // from x 4 to 18; with 1 the tip is at y 20 and the radius is 6, from 5 to 17. The difference is
  // the black rim.
  const pin = (x: number) =>
    `M11 ${22 - x * 2}C9 ${17 - x} ${4 + x} 12 ${4 + x} 7a${7 - x} ${7 - x} 0 0 1 ${14 - 2 * x} 0C${18 - x} 12 13 ${17 - x} 11 ${22 - x * 2}Z`;
  // The `evenodd` rule cuts the circle out of the inner pin, so the black one shows through. The
  // arc ends .01 beside its start because SVG leaves out an arc whose two ends coincide.
  return (
    '<svg xmlns="http://www.w3.org/2000/svg" width="22" height="22" viewBox="0 0 22 22">' +
    `<path d="${pin(0)}"/><path fill="${color.toRgbString()}" fill-rule="evenodd" d="${pin(1)}M11 4a3 3 0 1 0 .01 0Z"/></svg>`
  );
}
