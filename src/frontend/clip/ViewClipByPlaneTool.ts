import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { requestSnap } from "#frontend/tools/locate/requestSnap.ts";
import { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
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
    const { viewport } = event;
    if (!viewport) return EventHandled.No;
    const isFace = this.orientation === ContextRotationId.Face;
    const plane = isFace ? await findFace(event) : findStandardPlane(event, this.orientation);
    if (!plane || !ViewClipTool.doClipToPlane(viewport, plane.origin, plane.direction, false)) return EventHandled.No;
    await this.finish(viewport);
    return EventHandled.Yes;
  }
}

function findStandardPlane({ point, viewport }: QoButtonEvent, orientation: ContextRotationId): Ray3d | undefined {
  const axes = viewport && TrivecHintBuilder.getContextRotation(orientation, viewport);
  return axes && Ray3d.create(point, axes.rowZ().negate());
}

/** Returns a point of the face under the cursor, and its normal that leads away from the eye. */
async function findFace({ rawPoint, viewport, inputSource }: QoButtonEvent): Promise<Ray3d | undefined> {
  const response = new LocateResponse();
  const hit = await ToolServices.locateManager.doLocate(response, true, rawPoint, viewport, inputSource);
  const snap = hit && (await requestSnap(hit, [SnapMode.Nearest], 0, 1, undefined, response));
  if (!snap?.normal) return undefined;
  const sight = TrivecHintBuilder.getBoresite(snap.snapPoint, snap.viewport).direction;
  return Ray3d.create(snap.snapPoint, snap.normal.scale(Math.sign(snap.normal.dotProduct(sight)) || 1));
}
