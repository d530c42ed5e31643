/*
 * Turns clicks and Shift drags into changes of the selection set. Each press is first located and
 * offered to whoever has drawn what lies there; only if nobody takes it does it touch the
 * selection. A box exists from the start of a drag to its end, and is tied to the view it began
 * in. `initSelectTool` is the common state to which installation, restart and the end of a box
 * return.
 */
import type { Id64Arg } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { CoreTools } from "#frontend/tools/input/CoreTools.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { CoordinateLockOverrides } from "#frontend/tools/input/InteractiveTool.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, InputSource, QoButton, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { findElementsInBox } from "#frontend/tools/locate/findElementsInBox.ts";
import { ManipulatorToolEvent } from "#frontend/tools/ToolStack.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/**
 * Selects the element that people click, in place of those before; with Ctrl beside them, or no longer. With Shift, a
 * drag selects what lies in a box. Other drags are left to the views, which turn.
 */
export class SelectTool extends PrimitiveTool {
  static override toolId = "Select";
  static override iconSpec = "icon-cursor";

  /** Where the box begins and ends, in view coordinates; `undefined` while there is none. */
  private box: { readonly first: Point3d; readonly second: Point3d } | undefined;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.initSelectTool();
    this.tellManipulators(ManipulatorToolEvent.Start);
  }

  override async onCleanup(): Promise<void> {
    this.endBox();
    this.tellManipulators(ManipulatorToolEvent.Stop);
  }

  /**
   * The manipulators aren't told: for them the tool has been running all the time.
   */
  override async onRestartTool(): Promise<void> {
    this.initSelectTool();
  }

  override async onSuspend(): Promise<void> {
    this.endBox();
    this.tellManipulators(ManipulatorToolEvent.Suspend);
  }

  override async onUnsuspend(): Promise<void> {
    // `onSuspend` has ended any box, so this asks for an element again.
    this.showPrompt();
    this.tellManipulators(ManipulatorToolEvent.Unsuspend);
  }

  /** What is selected has handles while this tool runs. */
  private tellManipulators(event: ManipulatorToolEvent): void {
    ToolServices.toolAdmin.manipulatorToolEvent.raiseEvent(this, event);
  }

  private initSelectTool(): void {
    // Comes first, because the prompt below depends on whether there is a box.
    this.endBox();
    this.initLocateElements(true, false, "default", CoordinateLockOverrides.All);
    // A click takes what the cursor points at: a circle would only be in the way.
    ToolServices.toolAdmin.setLocateCircleOn(false);
    // Without this, handles could not be located; `filterHit` then sorts out which decorations
    // count.
    ToolServices.locateManager.options.allowDecorations = true;
    this.showPrompt();
  }

  private showPrompt(): void {
    const name = this.box ? "OppositeCorner" : "IdentifyElement";
    CoreTools.outputPromptByKey(`tools.Select.Prompts.${name}`, undefined, this.iconSpec);
  }

  /**
   * Accepts elements, and of the decorations only those whose decorator both recognizes the id and
   * handles buttons. Others are rejected, so they can't take a click that they would not answer.
   */
  override async filterHit(hit: HitDetail): Promise<LocateFilterStatus> {
    const isHandle = AppServices.viewManager.decorators.some(
      (decorator) => decorator.onDecorationButtonEvent && decorator.testDecorationHit?.(hit.sourceId),
    );
    return hit.isElementHit || isHandle ? LocateFilterStatus.Accept : LocateFilterStatus.Reject;
  }

  /** Escape gives up a box, and after that the selection. */
  override async onKeyTransition(wentDown: boolean, event: KeyboardEvent): Promise<EventHandled> {
    if (!wentDown || event.key !== "Escape" || this.box || !this.varnix.selectionSet.isActive) return EventHandled.No;
    this.varnix.selectionSet.emptyAll();
    return EventHandled.Yes;
  }

  // Clicks

  override async onDataButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, isControlKey } = event;
    if (!viewport) return EventHandled.No;
    const hit = await this.locate(event);
    // Whoever takes the click keeps the selection from changing.
    if (hit && (await this.selectDecoration(event, hit))) return EventHandled.Yes;
    // With A selected, a click on B leaves only B, and Ctrl with a click on B gives A and B, or
    // takes B out again if it was in. A click on nothing empties the selection, but with Ctrl it
    // is left alone, so that a miss doesn't lose what was gathered. A decoration that nobody
    // handled counts as nothing.
    if (hit?.isElementHit) this.select(hit.sourceId, isControlKey);
    else if (!isControlKey) viewport.varnix.selectionSet.emptyAll();
    return EventHandled.Yes;
  }

  private locate({ rawPoint, viewport, inputSource }: QoButtonEvent): Promise<HitDetail | undefined> {
    return ToolServices.locateManager.doLocate(new LocateResponse(), true, rawPoint, viewport, inputSource);
  }

  /** Offers a button to whoever has drawn what lies under the cursor. Resolves to whether they took it. */
  private async selectDecoration(event: QoButtonEvent, hit: HitDetail): Promise<boolean> {
    const { viewManager } = AppServices;
    const handled = hit.isElementHit
      ? await viewManager.overrideElementButtonEvent(hit, event)
      : await viewManager.onDecorationButtonEvent(hit, event);
    return handled === EventHandled.Yes;
  }

  /**
   * Replacing with an empty set empties the selection, which is how a box around nothing clears
   * it.
   */
  private select(ids: Id64Arg, isToggled: boolean): void {
    const { selectionSet } = this.varnix;
    if (isToggled) selectionSet.invert(ids);
    else selectionSet.replace(ids);
  }

  // Drags

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, viewPoint, button, isShiftKey, inputSource } = event;
    if (!viewport || button !== QoButton.Data) return EventHandled.No;
    const hit = await this.locate(event);
    // Comes before the check for Shift, so handles can be dragged without it.
    if (hit && (await this.selectDecoration(event, hit))) return EventHandled.Yes;
    if (!isShiftKey || inputSource !== InputSource.Mouse) return EventHandled.No;
    // The box is in this view's coordinates. Motion, drawing and the end of the drag compare their
    // own view with it.
    this.targetView = viewport;
    // Two copies, because the second is moved in place while the first has to stay.
    this.box = { first: viewPoint.clone(), second: viewPoint.clone() };
    // Nothing needs to be located while the box is drawn; `initSelectTool` sets that up again
    // afterwards.
    ToolServices.ferrix.enableLocate(false);
    this.showPrompt();
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    if (!this.box || event.viewport !== this.targetView) return;
    this.box.second.setFromPoint3d(event.viewPoint);
    event.viewport?.invalidateDecorations();
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    const { box } = this;
    if (!box || event.button !== QoButton.Data) return EventHandled.No;
    // A release over another view selects nothing, but the box still ends below.
    if (event.viewport && event.viewport === this.targetView) {
      // The last argument is true for a drag to the left: from x 300 to 100 it is, from 100 to 300
      // it isn't. `decorate` uses the same rule, so the look of the box matches what it will
      // select.
      const ids = findElementsInBox(event.viewport, box.first, event.viewPoint, event.viewPoint.x < box.first.x);
      // A box around nothing empties the selection, unless Ctrl is down.
      if (ids.size > 0 || !event.isControlKey) this.select(ids, event.isControlKey);
    }
    this.initSelectTool();
    return EventHandled.Yes;
  }

  /**
   * Does nothing without a box, so it can be called at any time. The view has to be redrawn, or
   * the last box would stay visible.
   */
  private endBox(): void {
    if (!this.box) return;
    this.box = undefined;
    this.targetView?.invalidateDecorations();
  }

  override decorate(context: DecorateContext): void {
    const { box } = this;
    if (!box || context.viewport !== this.targetView) return;
    const { first, second } = box;
    const isOverlap = second.x < first.x;
    context.addCanvasDecoration(
      {
        drawDecoration: (canvas) => {
          canvas.fillStyle = isOverlap ? "rgba(60,170,90,.15)" : "rgba(40,120,220,.15)";
          canvas.strokeStyle = isOverlap ? "rgb(40,140,70)" : "rgb(30,100,200)";
          // Dashes mark a box drawn to the left, in addition to its color.
          if (isOverlap) canvas.setLineDash([6, 4]);
          // A line one pixel wide is sharp when it runs through the middle of pixels: 100.7
          // becomes 100.5.
          const [x, y] = [Math.floor(first.x) + 0.5, Math.floor(first.y) + 0.5];
          // Whole numbers keep the opposite edges on half pixels as well. The size is negative for
          // a drag to the left or upwards, such as -200 from 300 to 100, which canvas rectangles
          // allow.
          const [width, height] = [Math.round(second.x - first.x), Math.round(second.y - first.y)];
          canvas.fillRect(x, y, width, height);
          canvas.strokeRect(x, y, width, height);
        },
      },
      true,
    );
  }
}
