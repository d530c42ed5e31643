import { AppServices } from "#frontend/AppServices.ts";
import { type DialogItem, DialogProperty, type DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent, QoModifierKeys } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { describeOrientation, ShapeByPoints, translateOrientation } from "#frontend/tools/trivec/ShapeByPoints.ts";
import { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { findDisplayTransform } from "./adjustPoint.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import {
  createMeasureToolTip,
  drawMeasureLine,
  drawMeasurement,
  keptMeasurements,
  type Measurement,
  reportMeasurement,
} from "./Measurement.ts";
import { createMeasureFormatter } from "./measureFormats.ts";

/** Measures the area of a flat shape that people draw point by point. */
export class MeasureAreaByPointsTool extends PrimitiveTool {
  static override toolId = "Measure.AreaByPoints";
  static override iconSpec = "icon-measure-2d";
  private readonly orientationProperty = new DialogProperty<number>(
    describeOrientation("orientation"),
    // In any other plane, a wall or a roof would come out too small.
    ContextRotationId.Face,
  );
  private readonly shape = new ShapeByPoints();
  /** From the model to where the view shows it, as of the first point that lay on something. */
  private shown: Transform | undefined;
  private measurement: Measurement | undefined;
  private lastMotionPoint: Point3d | undefined;
  private readonly formatArea = createMeasureFormatter("DefaultToolsUnits.AREA", "Units.SQ_M");
  private readonly formatLength = createMeasureFormatter("DefaultToolsUnits.LENGTH", "Units.M");

  get orientation(): ContextRotationId {
    return this.orientationProperty.value as ContextRotationId;
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onCleanup(): Promise<void> {
    this.beginAnew();
  }

  override async onReinitialize(): Promise<void> {
    this.beginAnew();
    TrivecHintBuilder.deactivate();
    this.setupAndPromptForNextAction();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  /** Leaves a complete area in the view. */
  private beginAnew(): void {
    if (this.measurement) keptMeasurements.add([this.measurement]);
    this.measurement = this.shown = undefined;
    this.shape.clear();
  }

  private setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    this.shape.sendHints();
    this.showPrompt();
  }

  private showPrompt(): void {
    const { points, isComplete } = this.shape;
    // At the edge of a floor, the face may be its narrow side.
    const next = this.isOnUprightFace ? "NextPointUpright" : "NextPoint";
    const name = isComplete || points.length === 0 ? "FirstPoint" : points.length === 1 ? next : "LastPoint";
    coreToolTexts.outputPromptByKey(`Measure.AreaByPoints.Prompts.${name}`);
  }

  private get isOnUprightFace(): boolean {
    const normal = this.shape.rotation?.rowZ();
    const isInSpace = this.targetView?.view.is3d() === true;
    return isInSpace && this.orientation === ContextRotationId.Face && Math.abs(normal?.z ?? 1) < 0.1;
  }

  // Points

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport) return EventHandled.No;
    if (this.shape.isComplete) this.beginAnew();
    this.targetView = viewport;
    if (!this.shape.addPoint(event, this.orientation)) return EventHandled.No;
    this.shown ??= findDisplayTransform(event);
    this.lastMotionPoint = event.point.clone();
    if (this.shape.isComplete) this.updateTotals();
    this.setupAndPromptForNextAction();
    viewport.invalidateDecorations();
    return EventHandled.No;
  }

  override async onMouseMotion({ point, viewport }: QoButtonEvent): Promise<void> {
    this.lastMotionPoint = point.clone();
    if (this.shape.points.length > 0 && !this.shape.isComplete) viewport?.invalidateDecorations();
  }

  /** Ctrl makes a polygon of the rectangle. */
  override async onModifierKeyTransition(_wentDown: boolean, modifier: QoModifierKeys): Promise<EventHandled> {
    return modifier === QoModifierKeys.Control && this.shape.points.length === 2 ? EventHandled.Yes : EventHandled.No;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.onReinitialize();
    return EventHandled.Yes;
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    if (this.shape.points.length === 0) return false;
    this.measurement = undefined;
    this.shape.removeLastPoint();
    this.setupAndPromptForNextAction();
    return true;
  }

  // The result

  private updateTotals(): void {
    const { points } = this.shape;
    const view = this.targetView?.view;
    const inModel = points.map((point) => this.shown?.multiplyInversePoint3d(point) ?? point);
    const center = PolygonOps.centroidAreaNormal(points)?.origin;
    const area = PolygonOps.centroidAreaNormal(inModel)?.a ?? 0;
    if (!view || !center) return;
    let perimeter = 0;
    for (let i = 1; i < inModel.length; i++) perimeter += inModel[i].distance(inModel[i - 1]);
    const writeValue = () => this.formatArea(area);
    const isChosenPlane = this.orientation !== ContextRotationId.Face && view.is3d();
    const plane = isChosenPlane ? translateOrientation(this.orientation) : undefined;
    const createTitle = () =>
      createMeasureToolTip([
        ["Area", writeValue()],
        ["Perimeter", this.formatLength(perimeter)],
        ["Plane", plane],
      ]);
    const marker = new MeasureMarker(`${keptMeasurements.count + 1}`, createTitle, center, undefined, writeValue);
    this.measurement = { view, line: points.map((point) => point.clone()), isFilled: true, marker };
    const value = writeValue();
    if (value !== undefined) reportMeasurement("Area", value);
  }

  override decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (this.measurement) {
      drawMeasurement(context, this.measurement);
      return;
    }
    if (viewport !== this.targetView || !this.lastMotionPoint) return;
    const points = this.shape.getShapePoints(this.lastMotionPoint, viewport);
    if (points.length > 1) drawMeasureLine(context, points, undefined, true);
  }

  override decorateSuspended(context: DecorateContext): void {
    this.decorate(context);
  }

  // Settings

  override supplyToolSettingsProperties(): DialogItem[] | undefined {
    this.restoreToolSettingPropertyValue(this.orientationProperty);
    return [this.orientationProperty.toDialogItem({ rowPriority: 0, columnIndex: 2 })];
  }

  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    if (propertyName !== this.orientationProperty.name || typeof value.value !== "number") return false;
    this.orientationProperty.value = value.value;
    ToolServices.toolAdmin.toolSettingsState.saveToolSettingProperty(this.toolId, this.orientationProperty.syncItem);
    await this.onReinitialize();
    return true;
  }
}
