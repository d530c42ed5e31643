import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getMeasureColors } from "#frontend/measure/measureColors.ts";
import { EditManipulator } from "#frontend/tools/EditManipulator.ts";
import { CoreTools } from "#frontend/tools/input/CoreTools.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { type ClipSides, readClipSides } from "./ClipSides.ts";
import { drawControlArrow, ViewClipControlArrow } from "./ViewClipControlArrow.ts";
import { ViewClipPlanesModifyTool, ViewClipShapeModifyTool } from "./ViewClipModifyTool.ts";
import { type ViewClipEventHandler, ViewClipTool } from "./ViewClipTool.ts";

/**
 * Shows the clip of a view, and arrows that move its sides while the outline is selected. There is one at a time, which
 * `show` makes and `clear` removes.
 */
export class ViewClipDecoration extends EditManipulator.HandleProvider {
  private static shown: ViewClipDecoration | undefined;
  readonly clipView: ScreenViewport;
  private readonly clipEventHandler: ViewClipEventHandler | undefined;
  /** That of the outline. `undefined` for a clip that can't be edited. */
  protected clipId: Id64String | undefined;
  protected clip: ClipVector | undefined;
  protected sides: ClipSides | undefined;
  private controls: ViewClipControlArrow[] = [];
  private readonly removals: (() => void)[] = [];

  /** Call `start` to show it. */
  constructor(clipView: ScreenViewport, clipEventHandler?: ViewClipEventHandler) {
    super(clipView.varnix);
    this.clipView = clipView;
    this.clipEventHandler = clipEventHandler;
  }

  /** Shows the clip of a view in place of the one that was shown. Returns whether it can be edited. */
  static show(viewport: ScreenViewport, clipEventHandler?: ViewClipEventHandler): boolean {
    ViewClipDecoration.clear();
    const decoration = new ViewClipDecoration(viewport, clipEventHandler);
    if (!decoration.start()) return false;
    ViewClipDecoration.shown = decoration;
    return true;
  }

  /** The one that is shown. */
  static get(): ViewClipDecoration | undefined {
    return ViewClipDecoration.shown;
  }

  /** Removes the decoration. The clip stays. */
  static clear(): void {
    ViewClipDecoration.shown?.remove();
  }

  /** Called when the view has gone, or its clip. */
  protected remove(): void {
    if (ViewClipDecoration.shown === this) ViewClipDecoration.shown = undefined;
    this.stop();
  }

  /** Shows the clip. Returns `false`, and does nothing, when it can't be edited. */
  start(): boolean {
    if (!this.readClip()) {
      this.stop();
      return false;
    }
    const { clipView } = this;
    this.clipId ??= this.varnix.transientIds.getNext();
    this.listen();
    this.updateDecorationListener(true);
    this.removals.push(
      AppServices.viewManager.onViewClose.addListener((viewport) => {
        if (viewport === clipView) this.remove();
      }),
      clipView.onChangeView.addListener(() => this.remove()),
      clipView.view.onViewClipChanged.addListener(() => this.onClipChanged()),
    );
    if (this.clipEventHandler?.selectOnCreate() ?? true) this.varnix.selectionSet.replace(this.clipId);
    return true;
  }

  override stop(): void {
    const { clipId } = this;
    this.clipId = undefined;
    for (const remove of this.removals.splice(0)) remove();
    super.stop();
    if (clipId !== undefined) this.varnix.selectionSet.remove(clipId);
  }

  // The clip

  /** Reads the clip as the view has it now. Returns whether it can be edited. */
  protected readClip(): boolean {
    const clip = this.clipView.view.getViewClip();
    this.clip = clip instanceof ClipVector ? clip : undefined;
    this.sides = this.clip && readClipSides(this.clip, this.clipView.computeViewRange());
    return this.sides !== undefined;
  }

  private onClipChanged(): void {
    if (!this.readClip()) {
      this.remove();
      return;
    }
    if (this.isActive) this.placeControls();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  // Handles

  ensureNumControls(count: number): void {
    while (this.controlIds.length < count) this.controlIds.push(this.varnix.transientIds.getNext());
    this.controlIds.length = count;
  }

  protected async createControls(): Promise<boolean> {
    const { clipId } = this;
    if (clipId === undefined || !this.readClip()) return false;
    const { selectionSet } = this.varnix;
    const isAlone =
      selectionSet.size <= this.controlIds.length + 1 &&
      [...selectionSet.elements].every((id) => id === clipId || this.controlIds.includes(id));
    if (!selectionSet.has(clipId) || !isAlone) {
      if (this.clipEventHandler?.clearOnDeselect()) this.remove();
      return false;
    }
    this.placeControls();
    return this.controls.length > 0;
  }

  private placeControls(): void {
    const { line, border } = getMeasureColors(this.clipView);
    const rays = this.sides?.anchors ?? [];
    const name = CoreTools.translate("ViewClip.Handles.ToolTip");
    this.controls = rays.map(
      ({ origin, direction }) => new ViewClipControlArrow(origin, direction, 0.42, line, border, name),
    );
    this.ensureNumControls(rays.length);
  }

  /** The outline stays when its handles go. */
  protected override clearControls(): void {
    super.clearControls();
    this.controls = [];
    this.updateDecorationListener(this.clipId !== undefined);
  }

  protected async modifyControls(hit: HitDetail, event: QoButtonEvent): Promise<boolean> {
    const { clip, clipView, controlIds, controls } = this;
    if (!clip || hit.sourceId === this.clipId) return false;
    const input = ToolServices.toolAdmin.currentInputState;
    const { qualifiers } = input;
    const ToolClass = ViewClipTool.isSingleClipShape(clip) ? ViewClipShapeModifyTool : ViewClipPlanesModifyTool;
    const tool = new ToolClass(this, clip, clipView, hit.sourceId, controlIds, controls, event);
    const isRunning = await tool.run();
    if (isRunning) input.qualifiers = qualifiers;
    return isRunning;
  }

  override testDecorationHit(id: Id64String): boolean {
    return id === this.clipId || super.testDecorationHit(id);
  }

  async getDecorationToolTip({ sourceId }: { readonly sourceId: Id64String }): Promise<string> {
    const control = this.controls[this.controlIds.indexOf(sourceId)];
    return control?.name ?? CoreTools.translate("ViewClip.Handles.Outline");
  }

  /** Returns where an arrow stands and points, in the world. */
  private getAnchor(index: number): Ray3d {
    const { origin, direction } = this.controls[index];
    return ViewClipTool.getClipRayTransformed(origin, direction, this.sides?.shape?.transformFromClip);
  }

  override decorate(context: DecorateContext): void {
    const { clipId, sides } = this;
    if (context.viewport !== this.clipView || clipId === undefined || !sides) return;
    const { line } = getMeasureColors(this.clipView);
    const weight = ViewClipTool.isHilited(this.clipView, clipId) ? 2 : 1;
    if (sides.shape) ViewClipTool.drawClipShape(context, sides.shape, sides.extents, line, weight, clipId);
    else ViewClipTool.drawClipPlanesLoops(context, sides.loops, line, weight, false, undefined, clipId);
    if (!this.isActive) return;
    for (const [i, control] of this.controls.entries())
      drawControlArrow(context, control, this.getAnchor(i), this.controlIds[i]);
  }
}
