import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { QoButton, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { HitList } from "./HitList.ts";
import { requestSnap } from "./requestSnap.ts";

/**
 * A point that people place before they commit to it, by a click of the middle button: to see where a snap is, or as a
 * reference. Tools get it in place of the cursor's point.
 */
export class TentativePoint {
  viewport: ScreenViewport | undefined;
  private readonly point = Point3d.createZero();
  private currSnap: SnapDetail | undefined;
  /** What the last search found. Another click at the same place goes on to the next one. */
  tpHits: HitList | undefined;
  private readonly lastViewPoint = Point3d.createZero();

  get isActive(): boolean {
    return this.viewport !== undefined;
  }

  get isSnapped(): boolean {
    return this.currSnap !== undefined;
  }

  /** Returns the point; that of the snap if there is one. */
  getPoint(): Point3d {
    const { currSnap } = this;
    if (!currSnap) return this.point;
    return currSnap.isPointAdjusted ? currSnap.adjustedPoint : currSnap.snapPoint;
  }

  setPoint(point: Point3d): void {
    this.point.setFromPoint3d(point);
  }

  getCurrSnap(): SnapDetail | undefined {
    return this.currSnap;
  }

  setCurrSnap(snap?: SnapDetail): void {
    this.currSnap = snap;
  }

  /** Places the point under the cursor, on a snap if there is one. Other kinds of snaps follow with each further call. */
  async process(event: QoButtonEvent): Promise<void> {
    const { viewport } = event;
    if (!viewport) return;
    const { locateManager, ferrix, toolAdmin } = ToolServices;
    const isSamePlace =
      this.viewport === viewport && this.lastViewPoint.distanceXY(event.viewPoint) < viewport.pixelsFromInches(0.05);
    if (!isSamePlace || !this.tpHits) {
      const options = locateManager.options.clone();
      options.hitSource = HitSource.TentativeSnap;
      const aperture = (0.5 * viewport.pixelsFromInches(locateManager.apertureInches) + 1.5) * 2;
      locateManager.picker.doPick(viewport, event.rawPoint, aperture, options);
      this.tpHits = locateManager.picker.getHitList(true);
    }
    const { hotDistanceInches, keypointDivisor } = ferrix.settings;
    let snap: SnapDetail | undefined;
    for (let hit = this.tpHits.getNextHit(); hit && !snap; hit = snap ? hit : this.tpHits.getNextHit())
      snap = await requestSnap(
        hit,
        ferrix.getActiveSnapModes().filter((mode) => mode !== SnapMode.Intersection),
        hotDistanceInches,
        keypointDivisor,
        this.tpHits,
        new LocateResponse(),
      );
    if (!snap) this.tpHits = undefined;
    if (viewport.isDisposed) return;
    this.removeTentative();
    ferrix.clear();
    this.viewport = viewport;
    this.currSnap = snap;
    this.lastViewPoint.setFromPoint3d(event.viewPoint);
    this.point.setFromPoint3d(snap?.snapPoint ?? event.point);
    if (snap) toolAdmin.adjustSnapPoint();
    viewport.invalidateDecorations();
    toolAdmin.updateDynamics();
  }

  onButtonEvent(event: QoButtonEvent): void {
    if (event.button === QoButton.Data ? event.isDown : event.button === QoButton.Reset && !event.isDown)
      this.clear(true);
  }

  /** Ends the point's display. */
  removeTentative(): void {
    const { viewport } = this;
    this.viewport = undefined;
    if (viewport && !viewport.isDisposed) viewport.invalidateDecorations();
  }

  /** Ends the point. Without `doErase` its mark stays on the screen until the next frame. */
  clear(doErase: boolean): void {
    if (doErase && this.isActive) {
      this.removeTentative();
      ToolServices.ferrix.synchSnapMode();
    }
    this.viewport = undefined;
    this.currSnap = undefined;
    this.tpHits = undefined;
  }

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (!this.isActive) return;
    const arm = Math.floor(0.4 * viewport.pixelsPerInch) + 0.5;
    const { x, y } = viewport.worldToView(this.getPoint());
    const { isSnapped } = this;
    const drawCross = (canvas: CanvasRenderingContext2D, length: number) => {
      canvas.beginPath();
      canvas.moveTo(-length, 0);
      canvas.lineTo(length, 0);
      canvas.moveTo(0, -length);
      canvas.lineTo(0, length);
      canvas.stroke();
    };
    context.addCanvasDecoration({
      position: { x: Math.floor(x) + 0.5, y: Math.floor(y) + 0.5 },
      drawDecoration: (canvas) => {
        canvas.strokeStyle = "rgba(0,0,0,.5)";
        canvas.lineWidth = 3;
        drawCross(canvas, arm + 1);
        canvas.strokeStyle = "white";
        canvas.lineWidth = 1;
        canvas.shadowColor = "black";
        canvas.shadowBlur = 5;
        if (!isSnapped) canvas.setLineDash([4, 1]);
        drawCross(canvas, arm);
      },
    });
  }
}
