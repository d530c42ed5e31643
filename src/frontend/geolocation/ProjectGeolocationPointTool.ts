/*
 * Georeferences a model in two stages, told apart by whether origin is set. The first click stores
 * the point, fills the four properties from the present location unless a place was typed, and
 * starts a pulsing marker. The second click turns the properties into a Cartographic and passes it
 * to the shared ProjectExtentsClipDecoration. Where no settings dialog was requested, one click
 * does both. Values may come from typed arguments, the dialog or the model, and all end up in the
 * same properties.
 */
import { Cartographic } from "#common/geo/Cartographic.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MeasureLabel } from "#frontend/measure/MeasureLabel.ts";
import { type DialogItem, DialogProperty, type DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { createQuantityDescription } from "#frontend/property/QuantityDescription.ts";
import { readDecimal } from "#frontend/quantity/readDecimal.ts";
import { ToolAssistance } from "#frontend/services/ToolAssistance.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { drawMonumentPoint } from "./drawLocation.ts";
import { translate } from "./editorTexts.ts";
import { ProjectExtentsClipDecoration } from "./ProjectExtentsClipDecoration.ts";

export class LabelDecoration extends MeasureLabel {
  constructor(worldLocation: XYAndZ, label: string) {
    super(worldLocation, label, 0.45);
  }
}

/**
 * The order matters: it maps typed arguments to properties in parseAndRun() and sets the order of
 * the dialog rows.
 */
const names = ["latitude", "longitude", "altitude", "north"] as const;

/**
 * Ties a point of the model to a place on the earth. The first click picks the point and shows where it is; people change
 * the numbers, and the next click takes them.
 */
export class ProjectGeolocationPointTool extends PrimitiveTool {
  static override toolId = "ProjectGeolocation.Point";
  static override iconSpec = "icon-camera-location";
  static override maxArgs = 4;
  /**
   * Angles are held in radians and the altitude in metres, whatever the source of the number. All
   * four start at 0.
   */
  private readonly properties = {
    latitude: createAngle("latitude", translate("ProjectGeolocation.Latitude")),
    longitude: createAngle("longitude", translate("ProjectGeolocation.Longitude")),
    altitude: createQuantity("altitude", coreToolTexts.translate("Measure.Labels.Altitude"), "LENGTH", "Units.M"),
    north: createAngle("north", translate("ProjectGeolocation.North.Label")),
  };
  /**
   * Becomes true once the dialog items are requested. While it is false there is no dialog to
   * change the numbers in, so the first click also accepts them.
   */
  private haveToolSettings = false;
  /** Whether the place was typed before the point was picked. */
  private hasTypedPlace = false;
  /**
   * Undefined until a point is picked; prompts, clicks, resets and drawing all depend on it.
   */
  private origin: Point3d | undefined;
  private label: LabelDecoration | undefined;
  private scale = 1;
  private pulse: ReturnType<typeof setTimeout> | undefined;

  static startTool(): Promise<boolean> {
    return new ProjectGeolocationPointTool().run();
  }

  override async run(): Promise<boolean> {
    return ProjectExtentsClipDecoration.allowEcefLocationChange(false) && super.run();
  }

  /** Takes latitude, longitude and north in degrees, and the altitude in metres. */
  override async parseAndRun(...args: string[]): Promise<boolean> {
    const numbers = args.map(readDecimal);
    // All numbers are checked before one is stored, so a bad argument leaves the properties as
    // they were.
    if (numbers.some((number) => !Number.isFinite(number))) return false;
    // Arguments 40, -75 and 12 become a latitude of about 0.698 and a longitude of about -1.309
    // radians and an altitude of 12 metres; north, not given, keeps its value.
    for (const [i, number] of numbers.entries())
      this.properties[names[i]].value = names[i] === "altitude" ? number : Angle.degreesToRadians(number);
    // A latitude alone is no place, so with fewer than two numbers the picked point may still
    // overwrite the properties.
    this.hasTypedPlace = numbers.length > 1;
    return this.run();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.setupAndPromptForNextAction();
  }

  override async onCleanup(): Promise<void> {
    // The pulse keeps setting new timers, so without this it would go on redrawing after the tool
    // has ended.
    clearTimeout(this.pulse);
    const decoration = ProjectExtentsClipDecoration.get();
    if (decoration) decoration.suspendGeolocationDecorations = false;
  }

  override async exitTool(): Promise<void> {
    if (!(await ToolServices.tools.run("ProjectLocation"))) await super.exitTool();
  }

  override isValidLocation(): boolean {
    return true;
  }

  private setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    const name = this.origin ? "SpecifyCoordinates" : "IdentifyKnownLocation";
    const main = ToolAssistance.createInstruction(this.iconSpec, translate(`ProjectGeolocation.Prompts.${name}`));
    ToolServices.notifications.setToolAssistance(ToolAssistance.createInstructions(main));
  }

  // Steps

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    if (!event.viewport) return EventHandled.No;
    // Must be read before acceptKnownLocation() sets origin; otherwise the first click would count
    // as the second and accept numbers nobody has seen.
    const isPicked = this.origin !== undefined;
    if (!isPicked) this.acceptKnownLocation(event);
    if (isPicked || !this.haveToolSettings) await this.acceptCoordinates();
    return EventHandled.No;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    // With a point picked, a reset starts over instead of leaving; only a reset before that ends
    // the tool.
    if (this.origin) await this.onReinitialize();
    else await this.exitTool();
    return EventHandled.Yes;
  }

  acceptKnownLocation({ point }: QoButtonEvent): void {
    const decoration = ProjectExtentsClipDecoration.get();
    if (!decoration) return;
    this.origin = point.clone();
    this.label = new LabelDecoration(point, translate("ProjectGeolocation.Prompts.SpecifyCoordinates"));
    // Typed numbers win over the present location. In a model without a location there is nothing
    // to read, and the properties keep what they hold.
    if (!this.hasTypedPlace && decoration.varnix.isGeoLocated) {
      const place = decoration.varnix.spatialToCartographicFromEcef(point);
      this.properties.latitude.value = place.latitude;
      this.properties.longitude.value = place.longitude;
      this.properties.altitude.value = place.height;
      this.properties.north.value = decoration.getClockwiseAngleToNorth().radians;
    }
    // Has to follow the assignments above, as it sends the new values to the dialog.
    this.syncToolSettingsProperties(names.map((name) => this.properties[name].syncItem));
    this.pulseDecoration();
    this.setupAndPromptForNextAction();
  }

  async acceptCoordinates(): Promise<void> {
    const decoration = ProjectExtentsClipDecoration.get();
    if (!decoration || !this.origin) return;
    const { latitude, longitude, altitude, north } = this.properties;
    const place = Cartographic.fromRadians({
      latitude: latitude.value,
      longitude: longitude.value,
      height: altitude.value,
    });
    // Ties the picked model point to the place, with north as an angle in radians. When no change
    // is reported the tool stays, with its point and numbers, so that people can correct them and
    // click again.
    const isChanged = decoration.updateEcefLocation(place, this.origin, Angle.createRadians(north.value));
    if (isChanged) await this.exitTool();
  }

  /** Makes the point grow ten times a second, until the tool ends. */
  pulseDecoration(): void {
    const decoration = ProjectExtentsClipDecoration.get();
    if (!this.origin || !decoration) return;
    this.scale += 0.1;
    // The scale runs from 1 in steps of 0.1. Rounding puts the sixth sum just above 1.6, so it
    // falls back to 1 after about 1.5: six sizes, repeating roughly every 0.6 seconds.
    if (this.scale > 1.6) this.scale = 1;
    decoration.clipView.invalidateDecorations();
    // Each call sets just one next timer and keeps its handle for onCleanup(). The chain also ends
    // by itself once the decoration or the origin is gone.
    this.pulse = setTimeout(() => this.pulseDecoration(), 100);
  }

  override decorate(context: DecorateContext): void {
    const decoration = ProjectExtentsClipDecoration.get();
    if (!this.origin || !decoration || context.viewport !== decoration.clipView) return;
    // Set here and not on install, so the existing markers stay visible until a point is picked
    // and this marker takes their place.
    decoration.suspendGeolocationDecorations = true;
    drawMonumentPoint(context, this.origin, this.scale);
    this.label?.addDecoration(context);
  }

  // Settings

  override supplyToolSettingsProperties(): DialogItem[] | undefined {
    this.haveToolSettings = true;
    return names.map((name, i) => this.properties[name].toDialogItem({ rowPriority: i + 1, columnIndex: 2 }));
  }

  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    // Finding the name in the list narrows it to a valid key; an unknown name or a value that
    // isn't a number is refused with nothing stored.
    const name = names.find((own) => own === propertyName);
    if (!name || typeof value.value !== "number") return false;
    this.properties[name].value = value.value;
    return true;
  }
}

function createAngle(name: string, displayLabel: string): DialogProperty<number> {
  // Radians as the stored unit let dialog values go into the properties unconverted, unlike the
  // degrees in parseAndRun().
  return createQuantity(name, displayLabel, "ANGLE", "Units.RAD");
}

function createQuantity(name: string, displayLabel: string, kind: string, persistenceUnitName: string) {
  const kindOfQuantityName = `DefaultToolsUnits.${kind}`;
  const description = createQuantityDescription({ name, displayLabel, kindOfQuantityName, persistenceUnitName });
  return new DialogProperty<number>(description, 0);
}
