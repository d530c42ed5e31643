/*
 * Draws dots over selected elements that a view shows too small to see or lacks in its tiles.
 * Positions and sizes are loaded when the selection or the geometry changes and are kept by
 * connection, while each call of `decorate` works out anew which of them need a dot. The first
 * `decorate` for a connection only starts the loading and draws nothing; the finished load
 * invalidates the decorations so that the dots can appear.
 */
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { ElementPlacement } from "#frontend/connection/ConnectionElements.ts";
import { followGeometry } from "#frontend/connection/followGeometry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { VarnixTile } from "#frontend/tiles/model/VarnixTile.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** How many elements are marked at most. If more are selected, views draw enough to show where they are. */
const maxMarked = 2000;
/** In pixels. Of smaller elements, views draw one for several. */
const smallestDrawn = 3;

interface SelectedElement extends Pick<ElementPlacement, "id" | "model" | "category"> {
  readonly center: Point3d;
  readonly size: number;
}

/**
 * Marks where selected elements are that are too small to be seen, or that others represent where there are too many of
 * them.
 */
export class SelectionMarks implements ViewDecorator {
  /** What is selected, by model. */
  private readonly selected = new WeakMap<VarnixConnection, readonly SelectedElement[]>();
  /** Which of that each tile has. */
  private selectedInTile = new WeakMap<PackedFeatureTable, ReadonlySet<Id64String>>();
  /** Functions that stop listening to views that lack some of the marks. */
  private readonly removeListeners = new WeakMap<Viewport, () => void>();

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    const { varnix, view, neverDrawn, alwaysDrawn, isAlwaysDrawnExclusive } = viewport;
    if (!view.isSpatialView()) return;
    const elements = this.selected.get(varnix) ?? this.follow(varnix);
    const clip = viewport.viewFlags.clipVolume ? view.getViewClip() : undefined;
    const { width, height } = viewport.viewRect;
    const points: number[] = [];
    const drawn = this.findDrawn(viewport, elements);
    for (const { id, model, category, center: place, size } of elements) {
      if (!view.viewsModel(model) || !view.viewsCategory(category)) continue;
      if (neverDrawn?.has(id) || (isAlwaysDrawnExclusive && !alwaysDrawn?.has(id))) continue;
      // An element may be shown elsewhere than it is stored, so the tests below have to use the
      // transformed point.
      const shown = view.computeDisplayTransform({ modelId: model, elementId: id });
      const center = shown?.multiplyPoint3d(place) ?? place;
      const { x, y, z } = viewport.worldToNpc(center);
      if (Math.min(x, y, z) < 0 || Math.max(x, y, z) > 1) continue;
      // Only a model with selected tiles can lack an element. Without this condition, all elements
      // of a model that has no tiles yet would be marked, whatever their size.
      const isMissing = drawn.models.has(model) && !drawn.elements.has(id);
      // Where a pixel covers 0.5 units, the limit is 1.5: an element of size 1 gets a dot, one of
      // size 2 gets none unless it is missing.
      if (!isMissing && size > smallestDrawn * viewport.getPixelSizeAtPoint(center)) continue;
      if (clip instanceof ClipVector && !clip.isPointOnOrInside(center)) continue;
      // NPC has y upwards and the canvas downwards: in a view of 800 by 600, x = 0.25 and y = 0.25
      // become 200 and 450.
      points.push(x * width, (1 - y) * height);
    }
    if (points.length === 0) return;
    const color = viewport.hilite.color.toHexString();
    context.addCanvasDecoration({
      drawDecoration(canvas) {
        canvas.beginPath();
        for (let i = 0; i < points.length; i += 2) {
          // Starts at the arc's first point. Without this, the path would join each circle to the
          // next with a line.
          canvas.moveTo(points[i] + 3, points[i + 1]);
          canvas.arc(points[i], points[i + 1], 3, 0, 2 * Math.PI);
        }
        // Around all of them, not between those that are close together.
        canvas.strokeStyle = "white";
        canvas.lineWidth = 2;
        // The line covers radius 2 to 4. Filling afterwards hides its inner half and leaves a
        // white ring one pixel wide.
        canvas.stroke();
        canvas.fillStyle = color;
        canvas.fill();
      },
    });
  }

  /** Returns which elements the view's tiles have, and of which models there are tiles. */
  private findDrawn(viewport: Viewport, selected: readonly SelectedElement[]) {
    const elements = new Set<Id64String>();
    const models = new Set<Id64String>();
    // Drops the listener of the last call, so a viewport has at most one, and none once all
    // elements are found.
    this.removeListeners.get(viewport)?.();
    this.removeListeners.delete(viewport);
    if (selected.length === 0) return { elements, models };
    const ids = new Uint32Set(selected.map(({ id }) => id));
    const tiles = AppServices.tileAdmin.getTilesForUser(viewport)?.selected;
    for (const tile of tiles ?? []) {
      const features = tile instanceof VarnixTile ? tile.features : undefined;
      if (!features) continue;
      models.add(features.batchModelId);
      // The result depends on the selection too, which is why `update` replaces this cache
      // whenever it runs.
      let found = this.selectedInTile.get(features);
      if (!found) {
        found = findElements(features, ids);
        this.selectedInTile.set(features, found);
      }
      for (const id of found) elements.add(id);
    }
    // Finer tiles may have the others. They come without a change of the view.
    if (elements.size < selected.length) {
      const onRender = () => {
        if (AppServices.tileAdmin.getTilesForUser(viewport)?.selected !== tiles) viewport.invalidateDecorations();
      };
      this.removeListeners.set(viewport, viewport.onRender.addListener(onRender));
    }
    return { elements, models };
  }

  private follow(varnix: VarnixConnection): readonly SelectedElement[] {
    let latest = 0;
    const update = async () => {
      const own = ++latest;
      const { elements } = varnix.selectionSet;
      // Old marks go at once. An empty selection, one above the limit and a failed request all
      // leave this empty list.
      this.selected.set(varnix, []);
      this.selectedInTile = new WeakMap();
      if (elements.size === 0 || elements.size > maxMarked) return;
      const placements = await varnix.elements.getPlacements(elements, { type: "3d" });
      // A later change has started another update. If updates 1 and 2 overlap and 1 finishes last,
      // it finds `latest` at 2 and must not overwrite the newer result.
      if (own !== latest) return;
      const found = placements.map((props) => {
        const range = Placement3d.fromJSON(props as Placement3dProps).calculateRange();
        const { id, model, category } = props;
        return { id, model, category, center: range.center, size: range.diagonal().magnitude() };
      });
      this.selected.set(varnix, found);
      AppServices.viewManager.invalidateDecorationsAllViews();
    };
    const updateLater = () => void update().catch(UnexpectedErrors.handle);
    varnix.selectionSet.onChanged.addListener(updateLater);
    // They may have moved.
    followGeometry(varnix, updateLater);
    // Runs up to its first `await` before returning, so the connection already has an entry and
    // the next `decorate` doesn't follow it a second time.
    updateLater();
    return [];
  }
}

function findElements(features: PackedFeatureTable, ids: Uint32Set): ReadonlySet<Id64String> {
  const found = new Set<Id64String>();
  const { data, numFeatures } = features;
  // Each feature takes three numbers, of which the first two are the halves of its element ID:
  // feature 2 has them at 6 and 7. Testing these first means that ID strings are made only for
  // what is selected.
  for (let i = 0; i < numFeatures; i++) if (ids.has(data[3 * i], data[3 * i + 1])) found.add(features.findElementId(i));
  return found;
}
