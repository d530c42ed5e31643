/*
 * Clips a view to the box of one or more elements. The ids come either from the selection at the
 * start or from a click, and both ways lead to `clipToElements`, which reads the placements,
 * builds one range, cuts and finishes. When no range results or the cut fails, it returns `false`
 * and the tool keeps waiting for a click.
 */
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { NewViewClipTool } from "./NewViewClipTool.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

/** Around the element, in metres: its own faces stay whole. */
const margin = 0.05;

/** Shows only what lies in the box around an element, or around all that are selected when the tool starts. */
export class ViewClipByElementTool extends NewViewClipTool {
  static override toolId = "ViewClip.ByElement";
  static override iconSpec = "icon-section-element";

  override async onPostInstall(): Promise<void> {
    // The base class sets up locating and the prompt first, so the tool is ready for a click if
    // the selection yields no cut.
    await super.onPostInstall();
    const { targetView } = this;
    // Transient ids, such as those of decorations, belong to no stored element, so there is no
    // placement to read for them.
    const selected = [...(targetView?.varnix.selectionSet.elements ?? [])].filter((id) => !Id64.isTransientId64(id));
    if (targetView && selected.length > 0) await this.clipToElements(targetView, selected);
  }

  protected setupAndPromptForNextAction(): void {
    this.initLocateElements(true, false, "default");
    this.showPrompt("FirstPoint");
  }

  override async filterHit({ isElementHit }: HitDetail): Promise<LocateFilterStatus> {
    return isElementHit ? LocateFilterStatus.Accept : LocateFilterStatus.Reject;
  }

  override async onDataButtonDown({ rawPoint, viewport, inputSource }: QoButtonEvent): Promise<EventHandled> {
    if (!viewport) return EventHandled.No;
    const hit = await ToolServices.locateManager.doLocate(new LocateResponse(), true, rawPoint, viewport, inputSource);
    return hit && (await this.clipToElements(viewport, [hit.sourceId])) ? EventHandled.Yes : EventHandled.No;
  }

  private async clipToElements(viewport: ScreenViewport, ids: readonly Id64String[]): Promise<boolean> {
    const { varnix, view } = viewport;
    const boxes = (await varnix.elements.getPlacements(ids, { type: "3d" })).map((props) => {
      const { bbox, transform } = Placement3d.fromJSON(props as Partial<Placement3dProps>);
      // The view may show an element away from its stored place. The placement is applied first
      // and the display transform after it, so the box follows what people see.
      const shown = view.computeDisplayTransform({ modelId: props.model, elementId: props.id });
      return { bbox, transform: shown?.multiplyTransformTransform(transform) ?? transform };
    });
    // Starts empty and grows with each box. Without any placements it stays null, which ends the
    // method below before anything is cut.
    let range = Range3d.createNull();
    let transform: Transform | undefined;
    // A single box keeps its own coordinates, and the transform turns it with the element. Several
    // boxes have no common direction, so each is first brought into the world, where the range
    // lies along the axes.
    if (boxes.length === 1) {
      // The box stands as the element does.
      transform = boxes[0].transform;
      // A copy, because the range is expanded in place below.
      range = boxes[0].bbox.clone();
    } else for (const box of boxes) range.extendRange(box.transform.multiplyRange(box.bbox));
    if (range.isNull) return false;
    // With x from 0 to 4, the range now goes from -0.05 to 4.05.
    range.expandInPlace(margin);
    if (!ViewClipTool.doClipToRange(viewport, range, transform)) return false;
    await this.finish(viewport);
    return true;
  }
}
