import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { MeasureLabel } from "./MeasureLabel.ts";
import type { MeasureMarker } from "./MeasureMarker.ts";
import { getMeasureColors } from "./measureColors.ts";

/** What views show of something measured. */
export interface Measurement {
  /** The view in which it was measured. It is shown in all that have the same coordinates. */
  readonly view: ViewState;
  readonly line?: readonly Point3d[];
  /** Whether the line goes round an area. */
  readonly isFilled?: boolean;
  readonly marker?: MeasureMarker;
  readonly label?: MeasureLabel | undefined;
}

export function isShownIn(measured: ViewState, { view }: { readonly view: ViewState }): boolean {
  return measured === view || measured.hasSameCoordinates(view);
}

export function drawMeasurement(context: DecorateContext, measurement: Measurement, pickId?: Id64String): void {
  if (!isShownIn(measurement.view, context.viewport)) return;
  const { line, isFilled, marker, label } = measurement;
  if (line) drawMeasureLine(context, line, pickId, isFilled);
  marker?.addDecoration(context);
  label?.addDecoration(context);
}

/** Draws a line over the models, with a border that keeps it apart from whatever lies below. */
export function drawMeasureLine(
  context: DecorateContext,
  points: readonly Point3d[],
  pickId?: Id64String,
  isFilled = false,
): void {
  const { line, border } = getMeasureColors(context.viewport);
  for (const [color, width] of [
    [border, 6],
    [line, 3],
  ] as const) {
    const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, undefined, pickId);
    if (!builder) return;
    builder.setSymbology(color, line.withAlpha(50), width);
    if (isFilled && points.length > 2 && color === border) builder.addShape(points);
    builder.addLineString(points);
    if (!isFilled) builder.addPointString(points);
    context.addDecorationFromBuilder(builder);
  }
}

/** Tells people a result. `name` is that of its text. */
export function reportMeasurement(name: string, value: string | HTMLElement): void {
  const message = typeof value === "string" ? `${coreToolTexts.translate(`Measure.Labels.${name}`)}: ${value}` : value;
  // It needn't stay: the view shows it until people clear it.
  ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, message));
}

/** Returns lines of names and values, without those that can't be written. */
export function createMeasureToolTip(values: readonly (readonly [name: string, value: string | undefined])[]) {
  const element = document.createElement("div");
  for (const [name, value] of values) {
    if (value === undefined) continue;
    const line = document.createElement("div");
    line.textContent = `${coreToolTexts.translate(`Measure.Labels.${name}`)}: ${value}`;
    element.append(line);
  }
  return element;
}

/** Shows what was measured with tools that have ended, until people clear it or close the model. */
class KeptMeasurements implements ViewDecorator {
  readonly onChanged = new QoEvent();
  private measurements: readonly Measurement[] = [];
  private stopListening: (() => void) | undefined;

  get isEmpty(): boolean {
    return this.measurements.length === 0;
  }

  /** How many of them have a number. */
  get count(): number {
    return this.measurements.filter(({ marker }) => marker).length;
  }

  add(added: readonly Measurement[]): void {
    // A tool may end with its model.
    const measurements = added.filter(({ view }) => !view.varnix.isClosed);
    if (measurements.length === 0) return;
    const { viewManager } = AppServices;
    if (!viewManager.decorators.includes(this)) viewManager.addDecorator(this);
    // Texts follow the units that people choose.
    this.stopListening ??= AppServices.quantityFormatter.onFormattingReady.addListener(() =>
      AppServices.viewManager.invalidateDecorationsAllViews(),
    );
    this.measurements = [...this.measurements, ...measurements];
    for (const varnix of new Set(measurements.map(({ view }) => view.varnix)))
      varnix.onClose.addOnce(() => this.keep(({ view }) => view.varnix !== varnix));
    viewManager.invalidateDecorationsAllViews();
    this.onChanged.raiseEvent();
  }

  clear(): void {
    this.keep(() => false);
  }

  private keep(isKept: (measurement: Measurement) => boolean): void {
    this.measurements = this.measurements.filter(isKept);
    if (this.measurements.length === 0) {
      AppServices.viewManager.dropDecorator(this);
      this.stopListening?.();
      this.stopListening = undefined;
    }
    AppServices.viewManager.invalidateDecorationsAllViews();
    this.onChanged.raiseEvent();
  }

  decorate(context: DecorateContext): void {
    for (const measurement of this.measurements) drawMeasurement(context, measurement);
  }
}

export const keptMeasurements = new KeptMeasurements();
