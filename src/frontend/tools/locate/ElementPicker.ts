import { Id64, type Id64String } from "#core/ids/Id64.ts";
import {
  type PixelBuffer,
  type PixelData,
  PixelGeometryType,
  type PixelReceiver,
  PixelSelector,
} from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { HitDetail, type HitDetailProps, HitPriority, HitSource } from "#frontend/tools/input/HitDetail.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { getDecorationPoints } from "./getDecorationPoints.ts";
import { HitList } from "./HitList.ts";
import type { LocateOptions } from "./LocateOptions.ts";

/** What is nearest to the cursor of one element. */
interface Candidate {
  readonly x: number;
  readonly y: number;
  readonly pixel: PixelData;
  readonly feature: NonNullable<PixelData["feature"]>;
  /** From the cursor, in device pixels. */
  readonly distance: number;
}

/** Finds the elements and decorations that are to be seen near a point of a view. */
export class ElementPicker {
  private hitList = new HitList();

  /** Looks around a point in the world. `radius` is in CSS pixels. Returns how many hits there are. */
  doPick(viewport: ScreenViewport, point: XYAndZ, radius: number, options: LocateOptions): number {
    this.hitList = new HitList();
    const area = getArea(viewport, point, radius, options);
    if (!area) return 0;
    const receiver: PixelReceiver = (pixels) => {
      if (pixels) this.collectHits(viewport, pixels, area.rect, area.center, radius, options);
    };
    viewport.readPixels({ ...area, receiver });
    return this.hitList.length;
  }

  /** Like `doPick`, but the page needn't wait for the graphics card. There are no hits if the view moves meanwhile. */
  async doPickLater(viewport: ScreenViewport, point: XYAndZ, radius: number, options: LocateOptions): Promise<number> {
    this.hitList = new HitList();
    const area = getArea(viewport, point, radius, options);
    if (!area) return 0;
    const { viewingSpace } = viewport;
    const pixels = await viewport.readPixelsLater(area);
    this.hitList = new HitList();
    if (pixels && !viewport.isDisposed && viewport.viewingSpace === viewingSpace)
      this.collectHits(viewport, pixels, area.rect, area.center, radius, options);
    return this.hitList.length;
  }

  /** Returns the hits of the last search. With `takeOwnership` the picker forgets them. */
  getHitList(takeOwnership: boolean): HitList {
    const list = this.hitList;
    if (takeOwnership) this.hitList = new HitList();
    return list;
  }

  /** Whether the element of a hit is still near a point. */
  testHit(hit: HitDetail, viewport: ScreenViewport, point: XYAndZ, radius: number, options: LocateOptions): boolean {
    if (this.doPick(viewport, point, radius, options) === 0) return false;
    return this.hitList.hits.some((other) => other?.isSameHit(hit));
  }

  private collectHits(
    viewport: ScreenViewport,
    pixels: PixelBuffer,
    rect: ViewRect,
    center: XAndY,
    radius: number,
    options: LocateOptions,
  ): void {
    const toDevice = (cssPixels: number) => viewport.cssPixelsToDevicePixels(cssPixels);
    const [centerX, centerY, limit] = [toDevice(center.x), toDevice(center.y), Math.max(1, toDevice(radius))];
    const nearest = new Map<Id64String, Candidate>();
    for (let y = toDevice(rect.top); y < toDevice(rect.bottom); y++)
      for (let x = toDevice(rect.left); x < toDevice(rect.right); x++) {
        const distance = Math.hypot(x - centerX, y - centerY);
        if (distance > limit) continue;
        const pixel = pixels.getPixel(x, y);
        const { feature } = pixel;
        if (!feature || pixel.distanceFraction <= 0 || Id64.isInvalid(feature.elementId)) continue;
        const known = nearest.get(feature.elementId);
        if (!known || distance < known.distance) nearest.set(feature.elementId, { x, y, pixel, feature, distance });
      }
    const models = collectRealityModels(viewport);
    const maps = new Set(viewport.mapTileTreeRefs.map(({ treeOwner }) => treeOwner.tileTree?.modelId));
    const ratio = viewport.target.devicePixelRatio;
    const hits: HitDetail[] = [];
    for (const { x, y, pixel, feature, distance } of nearest.values()) {
      const { elementId: sourceId, subCategoryId, geometryClass } = feature;
      const isTransient = Id64.isTransientId64(sourceId);
      // A map has its layers as features.
      const isMap = pixel.modelId !== undefined && maps.has(pixel.modelId);
      // The houses of a city, for example, have ids of their own.
      const isReality = models.has(sourceId) || (pixel.modelId !== undefined && models.has(pixel.modelId));
      const modelId = isTransient && !isMap && !isReality ? Id64.invalid : pixel.modelId;
      if (modelId === Id64.invalid && !options.allowDecorations) {
        const isSnapping = options.hitSource === HitSource.Ferrix || options.hitSource === HitSource.TentativeSnap;
        if (!isSnapping || getDecorationPoints({ sourceId, viewport }).length === 0) continue;
      }
      const hitPoint = viewport.getPixelDataWorldPoint({ pixels, x, y, preserveModelDisplayTransforms: true });
      if (!hitPoint) continue;
      const props: HitDetailProps = {
        hitPoint,
        viewport,
        hitSource: options.hitSource,
        sourceId,
        priority: isMap ? HitPriority.BackgroundMap : getPriority(pixel),
        distXY: distance / ratio,
        distFraction: pixel.distanceFraction,
        subCategoryId,
        geometryClass,
        modelId,
        tileId: pixel.tileId,
        viewAttachmentId: pixel.viewAttachmentId,
        inSectionDrawingAttachment: pixel.inSectionDrawingAttachment,
      };
      hits.push(new HitDetail(props));
    }
    hits.sort(compareHits);
    this.hitList.hits = hits.slice(0, options.maxHits);
  }
}

/** Returns the pixels to look at, with the middle of the circle in which hits count; `undefined` outside the view. */
function getArea(viewport: ScreenViewport, point: XYAndZ, radius: number, { allowNonLocatable }: LocateOptions) {
  const center = viewport.worldToView(point);
  const box = new ViewRect(
    Math.floor(center.x - radius),
    Math.floor(center.y - radius),
    Math.ceil(center.x + radius) + 1,
    Math.ceil(center.y + radius) + 1,
  );
  const rect = box.computeOverlap(viewport.viewRect);
  if (!rect || rect.isNull) return undefined;
  return { rect, center, selector: PixelSelector.All, excludeNonLocatable: !allowNonLocatable };
}

function getPriority({ type, isPlanar }: PixelData): HitPriority {
  if (type === PixelGeometryType.Surface) return isPlanar ? HitPriority.PlanarSurface : HitPriority.NonPlanarSurface;
  if (type === PixelGeometryType.Linear) return HitPriority.WireEdge;
  if (type === PixelGeometryType.Edge) return isPlanar ? HitPriority.PlanarEdge : HitPriority.NonPlanarEdge;
  return type === PixelGeometryType.Silhouette ? HitPriority.SilhouetteEdge : HitPriority.Unknown;
}

/** Lines are easy to miss: as near to the cursor as this, they count as if they lay under it. In CSS pixels. */
const lineReach = 3;

/** What people see under the cursor comes first, except that the ground is everywhere. */
function compareHits(a: HitDetail, b: HitDetail): number {
  if (a.isMapHit !== b.isMapHit) return a.isMapHit ? 1 : -1;
  const isWire = (hit: HitDetail) => hit.priority === HitPriority.WireEdge && hit.distXY <= lineReach;
  if (isWire(a) !== isWire(b)) return isWire(a) ? -1 : 1;
  return Math.round(a.distXY) - Math.round(b.distXY) || b.distFraction - a.distFraction || a.priority - b.priority;
}

/** The ids of models without elements, whose geometry has the id of the model. */
function collectRealityModels(viewport: ScreenViewport): ReadonlySet<Id64String> {
  const ids = new Set<Id64String>();
  for (const { treeRef } of viewport.view.getRealityModelTreeRefs()) {
    const modelId = treeRef.treeOwner.tileTree?.modelId;
    if (modelId !== undefined) ids.add(modelId);
  }
  return ids;
}
