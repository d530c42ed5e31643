import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** Of more elements, views draw enough to show where they are. */
const maxMarked = 2000;
/** In pixels. Of smaller elements, views draw one for several. */
const smallestDrawn = 3;

interface SelectedElement {
  readonly id: Id64String;
  readonly center: Point3d;
  readonly size: number;
}

/** Marks where selected elements are that are too small to be seen. */
export class SelectionMarks implements ViewDecorator {
  /** What is selected, by model. */
  private readonly selected = new WeakMap<VarnixConnection, readonly SelectedElement[]>();

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    const { varnix, view, neverDrawn, alwaysDrawn, isAlwaysDrawnExclusive } = viewport;
    if (!view.isSpatialView()) return;
    const elements = this.selected.get(varnix) ?? this.follow(varnix);
    const clip = viewport.viewFlags.clipVolume ? view.getViewClip() : undefined;
    const { width, height } = viewport.viewRect;
    const points: number[] = [];
    for (const { id, center, size } of elements) {
      if (neverDrawn?.has(id) || (isAlwaysDrawnExclusive && !alwaysDrawn?.has(id))) continue;
      const { x, y, z } = viewport.worldToNpc(center);
      if (Math.min(x, y, z) < 0 || Math.max(x, y, z) > 1) continue;
      if (size > smallestDrawn * viewport.getPixelSizeAtPoint(center)) continue;
      if (clip instanceof ClipVector && !clip.isPointOnOrInside(center)) continue;
      points.push(x * width, (1 - y) * height);
    }
    if (points.length === 0) return;
    const color = viewport.hilite.color.toHexString();
    context.addCanvasDecoration({
      drawDecoration(canvas) {
        canvas.beginPath();
        for (let i = 0; i < points.length; i += 2) {
          canvas.moveTo(points[i] + 3, points[i + 1]);
          canvas.arc(points[i], points[i + 1], 3, 0, 2 * Math.PI);
        }
        // Around all of them, not between those that are close together.
        canvas.strokeStyle = "white";
        canvas.lineWidth = 2;
        canvas.stroke();
        canvas.fillStyle = color;
        canvas.fill();
      },
    });
  }

  private follow(varnix: VarnixConnection): readonly SelectedElement[] {
    let latest = 0;
    const update = async () => {
      const own = ++latest;
      const { elements } = varnix.selectionSet;
      this.selected.set(varnix, []);
      if (elements.size === 0 || elements.size > maxMarked) return;
      const placements = await varnix.elements.getPlacements(elements, { type: "3d" });
      if (own !== latest) return;
      const found = placements.map((props) => {
        const range = Placement3d.fromJSON(props as Placement3dProps).calculateRange();
        return { id: props.id, center: range.center, size: range.diagonal().magnitude() };
      });
      this.selected.set(varnix, found);
      AppServices.viewManager.invalidateDecorationsAllViews();
    };
    varnix.selectionSet.onChanged.addListener(() => void update().catch(UnexpectedErrors.handle));
    update().catch(UnexpectedErrors.handle);
    return [];
  }
}
