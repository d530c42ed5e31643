import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import {
  NotifyMessageDetails,
  OutputMessagePriority,
  OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { CoreTools } from "#frontend/tools/input/CoreTools.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { adjustPoint, type Location } from "./adjustPoint.ts";
import { MeasureLabel } from "./MeasureLabel.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import { createMeasureFormatter } from "./measureFormats.ts";

interface Segment {
  readonly start: Location;
  readonly end: Location;
  /** In metres. */
  readonly distance: number;
  readonly marker: MeasureMarker;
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
  /** Of the lines that can be snapped to. */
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

  override async onRestartTool(): Promise<void> {
    if (!(await new MeasureDistanceTool().run())) await this.exitTool();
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
    CoreTools.outputPromptByKey(`Measure.Distance.Prompts.${this.chain.length === 0 ? "FirstPoint" : "NextPoint"}`);
  }

  private adjustPoint(event: QoButtonEvent): Point3d {
    return adjustPoint(event, [...this.segments.flatMap(({ start, end }) => [start, end]), ...this.chain]);
  }

  /** The line follows the cursor out of the project too; only points there are refused. */
  override isValidLocation(event: QoButtonEvent, isButtonEvent: boolean): boolean {
    return isButtonEvent ? super.isValidLocation(event, true) : event.viewport !== undefined;
  }

  private isMeasuredIn({ view }: ScreenViewport): boolean {
    const { measuredView } = this;
    return measuredView === undefined || measuredView === view || measuredView.hasSameCoordinates(view);
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    if (event.viewport && !this.isMeasuredIn(event.viewport)) {
      this.chain.length = this.segments.length = 0;
      this.totalLabel = this.lastMotion = undefined;
    }
    this.measuredView = event.viewport?.view;
    this.chain.push({ point: event.point.clone(), adjustedPoint: this.adjustPoint(event) });
    this.setupAndPromptForNextAction();
    event.viewport?.invalidateDecorations();
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    if (this.chain.length === 0 || !event.viewport || !this.isMeasuredIn(event.viewport)) return;
    this.lastMotion = { point: event.point.clone(), adjustedPoint: this.adjustPoint(event) };
    event.viewport.invalidateDecorations();
  }

  /** Accepts the line, or begins anew. */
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
    for (const [index, end] of this.chain.entries()) {
      const start = this.chain[index - 1];
      if (!start) continue;
      const distance = start.adjustedPoint.distance(end.adjustedPoint);
      const label = `${this.segments.length + 1}`;
      const marker = new MeasureMarker(
        label,
        this.getMarkerToolTip(start, end),
        start.point.interpolate(0.5, end.point),
      );
      this.segments.push({ start, end, distance, marker });
    }
    this.chain.length = 0;
    this.lastMotion = undefined;
  }

  private getMarkerToolTip(start: Location, end: Location): HTMLElement {
    const delta = start.adjustedPoint.vectorTo(end.adjustedPoint);
    const values = [
      ["Distance", this.formatLength(delta.magnitude())],
      ["Slope", this.formatAngle(Math.atan2(delta.z, delta.magnitudeXY()))],
      ["DeltaX", this.formatLength(delta.x)],
      ["DeltaY", this.formatLength(delta.y)],
      ["DeltaZ", this.formatLength(delta.z)],
    ] as const;
    const element = document.createElement("div");
    for (const [name, value] of values)
      if (value !== undefined) {
        const line = document.createElement("div");
        line.textContent = `${CoreTools.translate(`Measure.Labels.${name}`)}: ${value}`;
        element.append(line);
      }
    return element;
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
    this.totalLabel = last && text !== undefined ? new MeasureLabel(last.end.point, text) : undefined;
    if (!this.totalLabel) return;
    const key = this.segments.length > 1 ? "CumulativeDistance" : "Distance";
    const message = `${CoreTools.translate(`Measure.Labels.${key}`)}: ${text}`;
    ToolServices.notifications.outputMessage(
      new NotifyMessageDetails(OutputMessagePriority.Info, message, undefined, OutputMessageType.Sticky),
    );
  }

  override decorate(context: DecorateContext): void {
    if (!this.isMeasuredIn(context.viewport)) return;
    this.pickId ??= this.varnix.transientIds.getNext();
    for (const { start, end } of this.segments) drawLine(context, [start.point, end.point], this.pickId);
    for (const { marker } of this.segments) marker.addDecoration(context);
    this.totalLabel?.addDecoration(context);
    if (this.chain.length === 0) return;
    const { chain, lastMotion } = this;
    drawLine(
      context,
      chain.map(({ point }) => point),
      this.pickId,
    );
    // Nothing snaps to the line that follows the cursor.
    if (lastMotion) drawLine(context, [chain[chain.length - 1].point, lastMotion.point]);
    const shown = lastMotion ? [...chain, lastMotion] : chain;
    this.displayDynamicDistance(context, shown);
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
    let sum = 0;
    for (const [index, { adjustedPoint }] of shown.entries())
      if (index > 0) sum += adjustedPoint.distance(shown[index - 1].adjustedPoint);
    const text = sum > 0 ? this.formatLength(sum) : undefined;
    const last = shown.at(-1);
    if (text !== undefined && last) new MeasureLabel(last.point, text).addDecoration(context);
  }
}

/** Draws a line in the model, and dashed where the model hides it. */
function drawLine(context: DecorateContext, points: readonly Point3d[], pickId?: Id64String): void {
  const color = context.viewport.getContrastToBackgroundColor();
  for (const [type, width, pixels] of [
    [GraphicType.WorldDecoration, 3, LinePixels.Solid],
    [GraphicType.WorldOverlay, 1, LinePixels.Code2],
  ] as const) {
    const builder = context.createGraphicBuilder(type, undefined, pickId);
    if (!builder) return;
    builder.setSymbology(color, color, width, pixels);
    builder.addLineString(points);
    builder.addPointString(points);
    context.addDecorationFromBuilder(builder);
  }
}
