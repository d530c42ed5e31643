/*
 * Turns each data click into a numbered marker that tells the coordinates of the point, with
 * latitude and longitude where the model is geolocated. A click goes through adjustPoint to
 * prepareToolTip, which awaits the conversion once and returns a closure; the marker and the
 * message call that closure whenever they need the texts, so units are those of the moment. The
 * points gather in `locations`, which the tool draws while it is active or suspended. At cleanup
 * they pass to keptMeasurements, so they outlive the tool.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { findSeparators } from "#quantity/format/Separators.ts";
import { adjustPoint } from "./adjustPoint.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import {
  createMeasureToolTip,
  drawMeasurement,
  keptMeasurements,
  type Measurement,
  reportMeasurement,
} from "./Measurement.ts";
import { pillHeight } from "./measureColors.ts";
import { createMeasureFormatter } from "./measureFormats.ts";

/** Tells where points lie: in the model and, if that is known, on the earth. */
export class MeasureLocationTool extends PrimitiveTool {
  static override toolId = "Measure.Location";
  static override iconSpec = "icon-measure-location";
  /**
   * `createTitle` is held here as well because the marker keeps its own private, and
   * reportMeasurements needs it.
   */
  private readonly locations: (Measurement & { readonly createTitle: () => HTMLElement })[] = [];
  private readonly formatCoordinate = createMeasureFormatter("DefaultToolsUnits.LENGTH_COORDINATE", "Units.M");

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onCleanup(): Promise<void> {
    // `splice(0)` empties the list while handing it over, so that no location is held and drawn by
    // both owners.
    keptMeasurements.add(this.locations.splice(0));
  }

  private setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    this.showPrompt();
  }

  private showPrompt(): void {
    coreToolTexts.outputPromptByKey("Measure.Location.Prompts.FirstPoint");
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport) return EventHandled.No;
    const point = event.point.clone();
    // adjustPoint reads the current hit, so it has to run before the await, while that hit is
    // still the one of this click.
    const createTitle = await this.prepareToolTip(adjustPoint(event));
    // Counted after the await, with no other await before the push, so that two quick clicks can't
    // get the same number. With 2 numbered measurements kept and 1 location here, the label is
    // "4".
    const label = `${keptMeasurements.count + this.locations.length + 1}`;
    const marker = new MeasureMarker(label, createTitle, point);
    marker.rise = pillHeight;
    // A line of one point is enough: drawMeasureLine also adds the points of lines that aren't
    // filled, which gives a dot.
    this.locations.push({ view: viewport.view, line: [point], marker, createTitle });
    this.reportMeasurements();
    this.setupAndPromptForNextAction();
    viewport.invalidateDecorations();
    return EventHandled.No;
  }

  /** Returns what writes the coordinates from the origin that people know, and the place on the earth. */
  private async prepareToolTip(adjustedPoint: Point3d): Promise<() => HTMLElement> {
    const { varnix, formatCoordinate } = this;
    // Drawings have coordinates of their own, and no height.
    const isInSpace = this.targetView?.view.isSpatialView() ?? false;
    // A global origin of x = -691900 turns a model x of 5 into 691905.
    const { x, y, z } = isInSpace ? adjustedPoint.minus(varnix.globalOrigin) : adjustedPoint;
    // Properties of elements count from the model's own origin: people compare them.
    const hasOwnOrigin = isInSpace && !varnix.globalOrigin.isAlmostZero;
    const isOnEarth = isInSpace && varnix.isGeoLocated;
    // If the conversion fails, `place` is undefined and only the two lines of degrees are left
    // out.
    const [place] = isOnEarth ? await varnix.wgs84CartographicFromSpatial([adjustedPoint]).catch(() => []) : [];
    return () => {
      const { decimalSeparator = "." } = findSeparators(AppServices.quantityFormatter.getFormatSet()) ?? {};
      const inModel = adjustedPoint.toArray().map((coordinate) => formatCoordinate(coordinate));
      // Six decimals are 0.1 m.
      const writeDegrees = (degrees: number | undefined) =>
        degrees === undefined ? undefined : `${degrees.toFixed(6).replace(".", decimalSeparator)}°`;
      // createMeasureToolTip skips undefined values, so a drawing gets just X and Y.
      return createMeasureToolTip([
        ["X", formatCoordinate(x)],
        ["Y", formatCoordinate(y)],
        ["Z", isInSpace ? formatCoordinate(z) : undefined],
        ["InModel", hasOwnOrigin ? `(${inModel.join(decimalSeparator === "," ? "; " : ", ")})` : undefined],
        ["Latitude", writeDegrees(place?.latitudeDegrees)],
        ["Longitude", writeDegrees(place?.longitudeDegrees)],
      ]);
    };
  }

  private reportMeasurements(): void {
    const last = this.locations.at(-1);
    // Builds a new element, as a DOM node can have only one parent and the marker has its own.
    if (last) reportMeasurement("Location", last.createTitle());
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    if (!this.locations.pop()) return false;
    if (this.locations.length === 0) await this.onReinitialize();
    else {
      // The location before is now the last one, so its values are told again.
      this.reportMeasurements();
      this.setupAndPromptForNextAction();
    }
    return true;
  }

  override decorate(context: DecorateContext): void {
    for (const location of this.locations) drawMeasurement(context, location);
  }

  override decorateSuspended(context: DecorateContext): void {
    this.decorate(context);
  }
}
