import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { requestSnap } from "#frontend/tools/locate/requestSnap.ts";
import { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { NewViewClipTool } from "./NewViewClipTool.ts";
import { type ViewClipEventHandler, ViewClipTool } from "./ViewClipTool.ts";

/** Cuts away what lies before a plane: that of the face that people click, or a standard one through a point. */
export class ViewClipByPlaneTool extends NewViewClipTool {
  static override toolId = "ViewClip.ByPlane";
  static override iconSpec = "icon-section-plane";

  constructor(clipEventHandler?: ViewClipEventHandler) {
    super(clipEventHandler, ContextRotationId.Face);
  }

  protected setupAndPromptForNextAction(): void {
    const isFace = this.orientation === ContextRotationId.Face;
    // A face is meant as a whole: its edges and corners would only be in the way.
    this.initLocateElements(isFace, !isFace, isFace ? "default" : AppServices.viewManager.crossHairCursor);
    this.showPrompt(isFace ? "Face" : "Point");
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, point } = event;
    if (!viewport) return EventHandled.No;
    const isFace = this.orientation === ContextRotationId.Face;
    const normal = isFace
      ? await findFaceNormal(event)
      : TrivecHintBuilder.getContextRotation(this.orientation, viewport)?.rowZ().negate();
    if (!normal || !ViewClipTool.doClipToPlane(viewport, point, normal, false)) return EventHandled.No;
    await this.finish(viewport);
    return EventHandled.Yes;
  }
}

/** Returns the normal of the face under the cursor that leads away from the eye. */
async function findFaceNormal({ rawPoint, viewport, inputSource }: QoButtonEvent): Promise<Vector3d | undefined> {
  const response = new LocateResponse();
  const hit = await ToolServices.locateManager.doLocate(response, true, rawPoint, viewport, inputSource);
  const snap = hit && (await requestSnap(hit, [SnapMode.Nearest], 0, 1, undefined, response));
  if (!snap?.normal) return undefined;
  const sight = TrivecHintBuilder.getBoresite(rawPoint, snap.viewport).direction;
  return snap.normal.scale(Math.sign(snap.normal.dotProduct(sight)) || 1);
}
