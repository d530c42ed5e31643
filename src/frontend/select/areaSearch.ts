import { BatchType } from "#common/render/BatchType.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ElementGroup } from "#common/rpc/model/ElementsInArea.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { PixelSelector } from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

export const SelectionMethod = {
  /** What is under the cursor. */
  Pick: 0,
  /** What a line crosses. */
  Line: 1,
  /** What lies in a box. */
  Box: 2,
} as const;
export type SelectionMethod = (typeof SelectionMethod)[keyof typeof SelectionMethod];

/** Whether an element or a decoration may be found. */
export type IdFilter = (id: Id64String) => boolean;

export const isNoDecoration: IdFilter = (id) => !Id64.isTransientId64(id);

/**
 * Finds what lies between two points in view coordinates. Boxes in space reach behind what is to be seen, unless the
 * settings of tools say otherwise.
 * @param allowOverlaps whether what reaches out of the box counts too
 * @param includeDecorationsForVolume whether such a box finds decorations, too
 */
export async function getAreaOrVolumeSelectionCandidates(
  viewport: ScreenViewport,
  origin: XAndY,
  corner: XAndY,
  method: SelectionMethod,
  allowOverlaps: boolean,
  filter?: IdFilter,
  includeDecorationsForVolume = false,
): Promise<Set<Id64String>> {
  if (!ToolSettings.enableVolumeSelection || method !== SelectionMethod.Box || !isVolumeKnown(viewport))
    return getAreaSelectionCandidates(viewport, origin, corner, method, allowOverlaps, filter);
  const found = await getVolumeSelectionCandidates(viewport, origin, corner, allowOverlaps, filter);
  if (!includeDecorationsForVolume || viewport.isDisposed) return found;
  const isDecoration: IdFilter = (id) => Id64.isTransientId64(id) && (filter?.(id) ?? true);
  return CompactIdSet.join([
    found,
    getAreaSelectionCandidates(viewport, origin, corner, method, allowOverlaps, isDecoration),
  ]);
}

/** Whether the backend knows where the view shows elements: that of blank connections knows none. */
function isVolumeKnown({ view, varnix }: ScreenViewport): boolean {
  const isMoved = view.modelDisplayTransformProvider !== undefined || view.scheduleScript !== undefined;
  return view.isSpatialView() && !varnix.isBlank && !isMoved;
}

/** Finds what is to be seen on the pixels of a box, or along a line. */
export function getAreaSelectionCandidates(
  viewport: ScreenViewport,
  origin: XAndY,
  corner: XAndY,
  method: SelectionMethod,
  allowOverlaps: boolean,
  filter: IdFilter = () => true,
): Set<Id64String> {
  const found = new Set<Id64String>();
  const { left, top, right, bottom } = getRectangle(origin, corner);
  const rect = new ViewRect(left, top, right + 1, bottom + 1).computeOverlap(viewport.viewRect);
  if (!rect || rect.isNull) return found;
  const isLine = method === SelectionMethod.Line;
  const reachingOut = new Set<Id64String>();
  viewport.readPixels({
    rect,
    selector: PixelSelector.Feature,
    excludeNonLocatable: true,
    receiver: (pixels) => {
      if (!pixels) return;
      const toDevice = (cssPixels: number) => viewport.cssPixelsToDevicePixels(cssPixels);
      const [x0, y0, x1, y1] = [rect.left, rect.top, rect.right, rect.bottom].map(toDevice);
      let last: Id64String | undefined;
      const visit = (x: number, y: number, isBorder: boolean) => {
        const id = pixels.getPixel(x, y).feature?.elementId;
        if (id === undefined || (id === last && !isBorder)) return;
        last = id;
        if (Id64.isInvalid(id)) return;
        found.add(id);
        if (isBorder) reachingOut.add(id);
      };
      if (isLine) {
        const [start, end] = [origin, corner].map(({ x, y }) => ({ x: toDevice(x), y: toDevice(y) }));
        const steps = Math.max(1, Math.ceil(Math.max(Math.abs(end.x - start.x), Math.abs(end.y - start.y))));
        for (let step = 0; step <= steps; step++) {
          const x = Math.floor(start.x + ((end.x - start.x) * step) / steps);
          const y = Math.floor(start.y + ((end.y - start.y) * step) / steps);
          if (x >= x0 && x < x1 && y >= y0 && y < y1) visit(x, y, false);
        }
        return;
      }
      for (let y = y0; y < y1; y++)
        for (let x = x0; x < x1; x++) visit(x, y, x === x0 || x === x1 - 1 || y === y0 || y === y1 - 1);
    },
  });
  const isKept = (id: Id64String) => (isLine || allowOverlaps || !reachingOut.has(id)) && filter(id);
  return new Set(found.values().filter(isKept));
}

/** Finds the elements of a view into space that lie in a box, also behind others, but not those that the view hides. */
export async function getVolumeSelectionCandidates(
  viewport: ScreenViewport,
  origin: XAndY,
  corner: XAndY,
  allowOverlaps: boolean,
  filter?: IdFilter,
): Promise<Set<Id64String>> {
  const view = viewport.view as SpatialViewState;
  const overrides = viewport.computeFeatureOverrides();
  const groups = await viewport.varnix.findElementsInArea({
    worldToView: viewport.worldToViewMap.transform0.rowArrays().flat(),
    rectangle: getRectangle(origin, corner),
    models: [...view.modelSelector.models],
    isOverlapping: allowOverlaps,
    clip: view.displayStyle.viewFlags.clipVolume ? view.getViewClip()?.toJSON() : undefined,
  });
  const found = groups.map((group) => {
    const ids = new CompactIdSet(group.elements);
    const shown = filterShown(viewport, overrides, group, ids);
    const isFiltered = filter !== undefined && filter !== isNoDecoration;
    return isFiltered ? new Set(shown.values().filter(filter)) : shown;
  });
  return CompactIdSet.join(found);
}

/** Returns the elements of a group that the view draws and tools can pick. */
function filterShown(
  { varnix }: ScreenViewport,
  overrides: FeatureOverrides,
  { model, category }: ElementGroup,
  ids: CompactIdSet,
): ReadonlySet<Id64String> {
  const { lower, upper } = Id64.getUint32Pair(model);
  const isVisible = (id: Id64String) => {
    const subCategory = Id64.getUint32Pair(id);
    return overrides.isSubCategoryVisibleInModel(subCategory.lower, subCategory.upper, lower, upper);
  };
  const subCategories = varnix.subcategories.getSubCategories(category) ?? [];
  const subCategory = Id64.getUint32Pair(subCategories.values().find(isVisible) ?? defaultSubCategoryId(category));
  const isShown = (idLower: number, idUpper: number) => {
    const appearance = overrides.getAppearance(
      idLower,
      idUpper,
      subCategory.lower,
      subCategory.upper,
      GeometryClass.Primary,
      lower,
      upper,
      BatchType.Primary,
      0,
    );
    return appearance !== undefined && !appearance.nonLocatable;
  };
  if (overrides.hasElementOverrides) return CompactIdSet.filter(ids, isShown);
  // What holds for one of them holds for all.
  const areShown = ids
    .values()
    .take(1)
    .some((id) => isShown(Id64.getLowerUint32(id), Id64.getUpperUint32(id)));
  return areShown ? ids : new Set();
}

function getRectangle(first: XAndY, second: XAndY) {
  const [left, right] = [Math.min(first.x, second.x), Math.max(first.x, second.x)].map(Math.floor);
  const [top, bottom] = [Math.min(first.y, second.y), Math.max(first.y, second.y)].map(Math.floor);
  return { left, top, right, bottom };
}
