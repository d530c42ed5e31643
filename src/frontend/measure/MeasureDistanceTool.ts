import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { getDelta, type Location, locatePoint } from "./adjustPoint.ts";
import { MeasureLabel } from "./MeasureLabel.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import {
  createMeasureToolTip,
  drawMeasureLine,
  drawMeasurement,
  isShownIn,
  keptMeasurements,
  type Measurement,
  reportMeasurement,
} from "./Measurement.ts";
import { createMeasureFormatter } from "./measureFormats.ts";

interface Segment extends Measurement {
  readonly start: Location;
  readonly end: Location;
  /** In metres. */
  readonly distance: number;
}

/** Measures the lengths of lines from point to point, and all of them together. */
export class MeasureDistanceTool extends PrimitiveTool {
  static override toolId = "Measure.Distance";
  static override iconSpec = "icon-measure-distance";
  /** The points of the line that people are drawing. */
  private readonly chain: Location[] = [];
  private readonly segments: Segment[] = [];
  /** The view of the last point. Its lines mean nothing in views of other coordinates, such as sheets. */
  private measuredView: ViewState | undefined;
  private totalLabel: MeasureLabel | undefined;
  private lastMotion: Location | undefined;
  /** The id of the lines that can be snapped to. */
  private pickId: Id64String | undefined;
  private readonly formatLength = createMeasureFormatter("DefaultToolsUnits.LENGTH", "Units.M");
  private readonly formatAngle = createMeasureFormatter("DefaultToolsUnits.ANGLE", "Units.RAD");

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onCleanup(): Promise<void> {
    this.keepSegments();
  }

  /** Leaves what was measured in the view, also of a line that wasn't finished, and begins a new sum. */
  private keepSegments(): void {
    if (this.chain.length > 1) {
      this.acceptNewSegments();
      this.updateTotals();
    }
    const { measuredView: view, totalLabel: label } = this;
    keptMeasurements.add(this.segments.splice(0));
    if (view && label) keptMeasurements.add([{ view, label }]);
    this.totalLabel = undefined;
  }

  setupAndPromptForNextAction(): void {
    const { viewManager } = AppServices;
    this.initLocateElements(
      false,
      true,
      this.chain.length === 0 ? viewManager.crossHairCursor : viewManager.dynamicsCursor,
    );
    const hints = new TrivecHintBuilder();
    hints.enableSmartRotation = true;
    hints.setModeRectangular();
    hints.sendHints(false);
    this.showPrompt();
  }

  private showPrompt(): void {
    coreToolTexts.outputPromptByKey(`Measure.Distance.Prompts.${this.chain.length === 0 ? "FirstPoint" : "NextPoint"}`);
  }

  private locate(event: QoButtonEvent): Location {
    return locatePoint(event, [...this.segments.flatMap(({ start, end }) => [start, end]), ...this.chain]);
  }

  /** The line follows the cursor out of the project too; only points there are refused. */
  override isValidLocation(event: QoButtonEvent, isButtonEvent: boolean): boolean {
    return isButtonEvent ? super.isValidLocation(event, true) : event.viewport !== undefined;
  }

  private isMeasuredIn(viewport: { readonly view: ViewState }): boolean {
    return this.measuredView === undefined || isShownIn(this.measuredView, viewport);
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    if (event.viewport && !this.isMeasuredIn(event.viewport)) {
      this.keepSegments();
      this.chain.length = 0;
      this.lastMotion = undefined;
    }
    this.measuredView = event.viewport?.view;
    this.chain.push(this.locate(event));
    this.setupAndPromptForNextAction();
    event.viewport?.invalidateDecorations();
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    if (this.chain.length === 0 || !event.viewport || !this.isMeasuredIn(event.viewport)) return;
    this.lastMotion = this.locate(event);
    event.viewport.invalidateDecorations();
  }

  /** Accepts the line, or starts again. */
  override async onResetButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    if (this.chain.length === 0) {
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    this.acceptNewSegments();
    this.updateTotals();
    TrivecHintBuilder.deactivate();
    this.setupAndPromptForNextAction();
    event.viewport?.invalidateDecorations();
    return EventHandled.Yes;
  }

  private acceptNewSegments(): void {
    const { measuredView: view } = this;
    for (const [index, end] of this.chain.entries()) {
      const start = this.chain[index - 1];
      if (!start || !view) continue;
      const delta = getDelta(start, end, view.is2d());
      const distance = delta.magnitude();
      const writeValue = () => this.formatLength(distance);
      const createTitle = () =>
        createMeasureToolTip([
          ["Distance", writeValue()],
          ["Slope", this.formatAngle(Math.atan2(delta.z, delta.magnitudeXY()))],
          ["DeltaX", this.formatLength(delta.x)],
          ["DeltaY", this.formatLength(delta.y)],
          ["DeltaZ", this.formatLength(delta.z)],
        ]);
      const label = `${keptMeasurements.count + this.segments.length + 1}`;
      const marker = new MeasureMarker(
        label,
        createTitle,
        start.point.interpolate(0.5, end.point),
        undefined,
        writeValue,
      );
      this.segments.push({ view, line: [start.point, end.point], start, end, distance, marker });
    }
    this.chain.length = 0;
    this.lastMotion = undefined;
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    if (this.chain.length === 0 && this.segments.length === 0) return false;
    if (this.chain.length > 0) this.chain.pop();
    else this.segments.pop();
    if (this.chain.length === 0 && this.segments.length === 0) await this.onReinitialize();
    else {
      this.updateTotals();
      this.setupAndPromptForNextAction();
    }
    return true;
  }

  private updateTotals(): void {
    const total = this.segments.reduce((sum, { distance }) => sum + distance, 0);
    const last = this.segments.at(-1);
    const text = total > 0 ? this.formatLength(total) : undefined;
    this.totalLabel = undefined;
    if (!last || text === undefined) return;
    const name = this.segments.length > 1 ? "CumulativeDistance" : "Distance";
    // A single line has its length beside its number.
    if (this.segments.length > 1)
      this.totalLabel = new MeasureLabel(
        last.end.point,
        () => `${coreToolTexts.translate(`Measure.Labels.${name}`)}: ${this.formatLength(total)}`,
      );
    reportMeasurement(name, text);
  }

  override decorate(context: DecorateContext): void {
    if (!this.isMeasuredIn(context.viewport)) return;
    this.pickId ??= this.varnix.transientIds.getNext();
    for (const segment of this.segments) drawMeasurement(context, segment, this.pickId);
    this.totalLabel?.addDecoration(context);
    const { chain, lastMotion } = this;
    const last = chain.at(-1);
    if (!last) return;
    drawMeasureLine(
      context,
      chain.map(({ point }) => point),
      this.pickId,
    );
    // Nothing snaps to the line that follows the cursor.
    if (lastMotion) drawMeasureLine(context, [last.point, lastMotion.point]);
    this.displayDynamicDistance(context, lastMotion ? [...chain, lastMotion] : chain);
  }

  override testDecorationHit(id: Id64String): boolean {
    return id === this.pickId;
  }

  /** The ends of all lines, each once. */
  override getSnapPoints(): Point3d[] | undefined {
    if (this.segments.length === 0 && this.chain.length < 2) return undefined;
    const points: Point3d[] = [];
    for (const { start, end } of this.segments) {
      if (!points.at(-1)?.isAlmostEqual(start.point)) points.push(start.point);
      if (!points[0].isAlmostEqual(end.point)) points.push(end.point);
    }
    if (this.chain.length > 1) points.push(...this.chain.map(({ point }) => point));
    return points;
  }

  override decorateSuspended(context: DecorateContext): void {
    this.decorate(context);
  }

  private displayDynamicDistance(context: DecorateContext, shown: readonly Location[]): void {
    const isOnPaper = context.viewport.view.is2d();
    let sum = 0;
    for (const [index, end] of shown.entries())
      if (index > 0) sum += getDelta(shown[index - 1], end, isOnPaper).magnitude();
    const text = sum > 0 ? this.formatLength(sum) : undefined;
    const last = shown.at(-1);
    if (text !== undefined && last) new MeasureLabel(last.point, text).addDecoration(context);
  }
}
