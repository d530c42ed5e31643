/*
 * Keeps the settings that a 3D display style adds to its base class, both as objects for reading
 * and as JSON in the shared `styles`. The constructor reads the objects from that JSON; afterwards
 * most setters compare, raise an event, write the JSON and then replace the object, in that order.
 * Overrides travel the other way: `toOverrides` picks what makes sense for another style, and
 * `applyMembers` feeds it back through the same setters. The functions at the end work out where
 * the sun is seen from and turn its direction into the axes of a model.
 */
import { Varnix } from "#common/element/Varnix.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { AmbientOcclusionSettings } from "./AmbientOcclusionSettings.ts";
import { ContourDisplay } from "./ContourDisplay.ts";
import { calculateSolarDirection } from "./calculateSolarDirection.ts";
import { DisplayStyleSettings, type DisplayStyleSettingsOptions } from "./DisplayStyleSettings.ts";
import type {
  DisplayStyle3dSettingsProps,
  DisplayStyleJsonProperties,
  DisplayStyleOverridesOptions,
} from "./DisplayStyleSettingsProps.ts";
import { Environment } from "./Environment.ts";
import { HiddenLineSettings } from "./HiddenLine.ts";
import { keepOtherMembers } from "./keepOtherMembers.ts";
import { LightSettings } from "./LightSettings.ts";
import { PlanProjectionSettings } from "./PlanProjectionSettings.ts";
import { SolarShadowSettings } from "./SolarShadowSettings.ts";
import { ThematicDisplay, ThematicDisplayMode } from "./ThematicDisplay.ts";

/** Where the sun is seen from in models that don't say where they are. */
const defaultLocation = Cartographic.fromDegrees({ longitude: -75.17035, latitude: 39.954927 });

/** How the display style of a 3D view draws. */
export class DisplayStyle3dSettings extends DisplayStyleSettings {
  /**
   * These events are raised before the change, so a listener gets the new value as its argument
   * and still reads the old one from the settings.
   */
  readonly onThematicChanged = new QoEvent<(thematic: ThematicDisplay) => void>();
  readonly onContoursChanged = new QoEvent<(contours: ContourDisplay) => void>();
  readonly onHiddenLineSettingsChanged = new QoEvent<(settings: HiddenLineSettings) => void>();
  readonly onAmbientOcclusionSettingsChanged = new QoEvent<(settings: AmbientOcclusionSettings) => void>();
  readonly onSolarShadowsChanged = new QoEvent<(settings: SolarShadowSettings) => void>();
  readonly onEnvironmentChanged = new QoEvent<(environment: Environment) => void>();
  readonly onLightsChanged = new QoEvent<(lights: LightSettings) => void>();
  /**
   * The settings are `undefined` when those of the model are being removed.
   */
  readonly onPlanProjectionSettingsChanged = new QoEvent<
    (modelId: Id64String, settings: PlanProjectionSettings | undefined) => void
  >();

  private _thematic: ThematicDisplay;
  private _contours: ContourDisplay;
  private _hiddenLineSettings: HiddenLineSettings;
  private _ambientOcclusionSettings: AmbientOcclusionSettings;
  private _solarShadows: SolarShadowSettings;
  private _environment: Environment;
  private _lights: LightSettings;
  /**
   * Either `undefined` or a map with at least one entry; the methods that change it drop an empty
   * map.
   */
  private planProjections: Map<Id64String, PlanProjectionSettings> | undefined;

  /**
   * Works on the JSON it is given and may remove unreadable plan projections from it, so pass a
   * copy if the source must stay as it is.
   */
  constructor(jsonProperties: DisplayStyleJsonProperties, options?: DisplayStyleSettingsOptions) {
    super(jsonProperties, options);
    const { styles } = this;
    this._thematic = ThematicDisplay.fromJSON(styles.thematic);
    this._contours = ContourDisplay.fromJSON(styles.contours);
    this._hiddenLineSettings = HiddenLineSettings.fromJSON(styles.hline);
    this._ambientOcclusionSettings = AmbientOcclusionSettings.fromJSON(styles.ao);
    this._solarShadows = SolarShadowSettings.fromJSON(styles.solarShadows);
    this._environment = Environment.fromJSON(styles.environment);
    const sunDir = styles.sceneLights?.sunDir;
    // The old `sunDir` is a fallback for styles without `lights`. Even an empty `lights` object
    // wins over it.
    this._lights = LightSettings.fromJSON(styles.lights ?? (sunDir && { solar: { direction: sunDir } }));
    this.populatePlanProjections();
  }

  get thematic(): ThematicDisplay {
    return this._thematic;
  }

  set thematic(thematic: ThematicDisplay) {
    // Setting an equal value raises no event and leaves the JSON alone.
    if (thematic.equals(this._thematic)) return;
    this.onThematicChanged.raiseEvent(thematic);
    // `write` gets the old JSON beside the new one, so this has to run before the field is
    // replaced. The other setters keep the same order.
    this.write("thematic", this._thematic.toJSON(), thematic.toJSON());
    this._thematic = thematic;
  }

  get contours(): ContourDisplay {
    return this._contours;
  }

  set contours(contours: ContourDisplay) {
    if (contours.equals(this._contours)) return;
    this.onContoursChanged.raiseEvent(contours);
    this.write("contours", this._contours.toJSON(), contours.toJSON());
    this._contours = contours;
  }

  /** How edges are drawn. */
  get hiddenLineSettings(): HiddenLineSettings {
    return this._hiddenLineSettings;
  }

  set hiddenLineSettings(settings: HiddenLineSettings) {
    if (settings.equals(this._hiddenLineSettings)) return;
    this.onHiddenLineSettingsChanged.raiseEvent(settings);
    this.write("hline", this._hiddenLineSettings.toJSON(), settings.toJSON());
    this._hiddenLineSettings = settings;
  }

  get ambientOcclusionSettings(): AmbientOcclusionSettings {
    return this._ambientOcclusionSettings;
  }

  set ambientOcclusionSettings(settings: AmbientOcclusionSettings) {
    if (settings.equals(this._ambientOcclusionSettings)) return;
    this.onAmbientOcclusionSettingsChanged.raiseEvent(settings);
    this.write("ao", this._ambientOcclusionSettings.toJSON(), settings.toJSON());
    this._ambientOcclusionSettings = settings;
  }

  get solarShadows(): SolarShadowSettings {
    return this._solarShadows;
  }

  set solarShadows(settings: SolarShadowSettings) {
    if (settings.equals(this._solarShadows)) return;
    this.onSolarShadowsChanged.raiseEvent(settings);
    this.write("solarShadows", this._solarShadows.toJSON(), settings.toJSON());
    this._solarShadows = settings;
  }

  get environment(): Environment {
    return this._environment;
  }

  set environment(environment: Environment) {
    // Compared by identity, unlike the other settings: an equal but separate object still raises
    // the event and is written.
    if (environment === this._environment) return;
    this.onEnvironmentChanged.raiseEvent(environment);
    this.write("environment", this._environment.toJSON(), environment.toJSON());
    this._environment = environment;
  }

  get lights(): LightSettings {
    return this._lights;
  }

  set lights(lights: LightSettings) {
    if (lights.equals(this._lights)) return;
    this.onLightsChanged.raiseEvent(lights);
    // Lights that are all as by default are written too, or those of an older version would count again.
    this.styles.lights ??= {};
    // The line before makes sure that `lights` exists in the JSON. Its mere presence keeps the
    // constructor from going back to `sceneLights.sunDir`.
    this.write("lights", this._lights.toJSON(), lights.toJSON());
    this._lights = lights;
  }

  /** The time at which the sun stands where the view shows it, in milliseconds since 1970 (UTC). */
  get sunTime(): number | undefined {
    return this._lights.solar.timePoint;
  }

  /** Puts the sun where it stands at a time, seen from a model or a place on the earth. */
  setSunTime(timePoint: number, location: Varnix | Cartographic): void {
    const isModel = location instanceof Varnix;
    // A given place is used as it is, and its direction isn't turned: x stays east and y north.
    const place = isModel ? getSunPlace(location) : location;
    const seenThere = calculateSolarDirection(new Date(timePoint), place);
    const direction = (isModel ? turnToModel(seenThere, location, place) : seenThere).toJSON();
    // Direction and time are stored together through the `lights` setter, so `onLightsChanged`
    // listeners hear of both in one event.
    this.lights = this._lights.clone({ solar: this._lights.solar.clone({ direction, timePoint }).toJSON() });
  }

  /** Leaves the sun where it is. */
  clearSunTime(): void {
    // Takes the time out and keeps the rest, including the direction that was worked out from it.
    const { timePoint, ...solar } = this._lights.solar.toJSON() ?? {};
    // Without a time there is nothing to forget, so no event is raised.
    if (timePoint !== undefined) this.lights = this._lights.clone({ solar });
  }

  /** Settings of models that are plans, keyed by model id; `undefined` when there are none. */
  get planProjectionSettings(): ReadonlyMap<Id64String, PlanProjectionSettings> | undefined {
    // This is the live map, not a copy: later calls of `setPlanProjectionSettings` show up in it,
    // until the last entry goes and the field becomes `undefined`.
    return this.planProjections;
  }

  getPlanProjectionSettings(modelId: Id64String): PlanProjectionSettings | undefined {
    return this.planProjections?.get(modelId);
  }

  /** `undefined` removes those of a model. */
  setPlanProjectionSettings(modelId: Id64String, settings: PlanProjectionSettings | undefined): void {
    // Raised without comparing, so also when equal settings are set or when a model without
    // settings is cleared.
    this.onPlanProjectionSettingsChanged.raiseEvent(modelId, settings);
    const { planProjections: stored } = this.styles;
    if (settings) {
      // Has to be read before the map gets the new settings. It tells `keepOtherMembers` which
      // stored members came from the old settings and may go; unknown ones stay.
      const previous = this.planProjections?.get(modelId)?.toJSON();
      this.planProjections ??= new Map();
      this.planProjections.set(modelId, settings);
      this.styles.planProjections = {
        ...stored,
        [modelId]: keepOtherMembers(stored?.[modelId], previous, settings.toJSON()),
      };
    } else if (this.planProjections?.delete(modelId)) {
      // The JSON entry goes only if the map had one for this model.
      if (stored) delete stored[modelId];
      // With the last plan gone, the member is removed too, so that no empty object stays in the
      // JSON.
      if (this.planProjections.size === 0) {
        this.planProjections = undefined;
        delete this.styles.planProjections;
      }
    }
  }

  override toOverrides(options: DisplayStyleOverridesOptions = {}): DisplayStyle3dSettingsProps {
    const overrides = super.toOverrides(options);
    // With `includeAll`, what the base class returns is handed on without the selection below.
    if (options.includeAll) return overrides;
    // Taken from the full JSON instead of `styles`, which lacks settings that are as by default.
    // Those must be named too, or the style they are applied to would keep its own.
    const { environment, hline, ao, solarShadows, lights, thematic, contours } = this.toFullJSON();
    Object.assign(overrides, { environment, hline, ao, solarShadows, lights });
    const { planProjections } = this.styles;
    if (options.includeVarnixSpecific) {
      // The thematic settings go along whole here, sensors and range included. The plan
      // projections are copied one level deep, so adding or removing a model in the result doesn't
      // touch this style.
      Object.assign(overrides, { thematic }, planProjections && { planProjections: { ...planProjections } });
    } else if (this._thematic.displayMode !== ThematicDisplayMode.InverseDistanceWeightedSensors) {
      // With a range of [1, 2] and some sensors, mode `Height` passes on neither, while other
      // modes that get here pass on the range.
      const { sensorSettings, range, ...rest } = thematic ?? {};
      // The heights come from the model that the style is applied to.
      const keepsRange = range && this._thematic.displayMode !== ThematicDisplayMode.Height;
      overrides.thematic = { ...rest, ...(keepsRange && { range }) };
    }
    return Object.assign(overrides, { contours });
  }

  /**
   * Members that are missing leave the present settings as they are. Those present go through the
   * setters, except for plan projections, so events are raised and the JSON is written for what
   * differs.
   */
  protected override applyMembers(overrides: DisplayStyle3dSettingsProps): void {
    super.applyMembers(overrides);
    const { environment, hline, ao, solarShadows, lights, planProjections, thematic, contours } = overrides;
    if (environment) this.environment = Environment.fromJSON(environment);
    if (hline) this.hiddenLineSettings = HiddenLineSettings.fromJSON(hline);
    if (ao) this.ambientOcclusionSettings = AmbientOcclusionSettings.fromJSON(ao);
    if (solarShadows) this.solarShadows = SolarShadowSettings.fromJSON(solarShadows);
    if (lights) this.lights = LightSettings.fromJSON(lights);
    if (planProjections) {
      // Replaces the plans of all models instead of merging them. The copy matters because
      // `populatePlanProjections` deletes unreadable entries, which would otherwise vanish from
      // the caller's object.
      this.styles.planProjections = { ...planProjections };
      this.populatePlanProjections();
    }
    if (thematic) this.thematic = ThematicDisplay.fromJSON(thematic);
    if (contours) this.contours = ContourDisplay.fromJSON(contours);
  }

  /**
   * Names settings even when they are as by default. `solarShadows` falls back to an empty object
   * because `applyMembers` skips `undefined`, and the target would then keep its own shadows.
   */
  protected override toFullJSON(): DisplayStyle3dSettingsProps {
    return {
      ...super.toFullJSON(),
      environment: this._environment.toJSON(),
      hline: this._hiddenLineSettings.toJSON(),
      ao: this._ambientOcclusionSettings.toJSON(),
      solarShadows: this._solarShadows.toJSON() ?? {},
      lights: this._lights.toJSON(),
      thematic: this._thematic.toJSON(),
      contours: this._contours.toJSON(),
    };
  }

  /** Makes the settings of plans again. Entries that can't be read are removed from the JSON. */
  private populatePlanProjections(): void {
    // Cleared first, so that the early return below leaves no settings from before.
    this.planProjections = undefined;
    const { planProjections } = this.styles;
    if (!isRecord(planProjections)) {
      delete this.styles.planProjections;
      return;
    }
    const settings = new Map<Id64String, PlanProjectionSettings>();
    // `Object.entries` makes its list up front, so deleting keys inside the loop is harmless.
    for (const [key, json] of Object.entries(planProjections)) {
      const id = Id64.fromJSON(key);
      // Both the key and the value have to be usable: "0" is no valid id, whatever its value, and
      // a valid id with the value 3 gives no settings.
      const value = Id64.isValid(id) ? PlanProjectionSettings.fromJSON(json) : undefined;
      if (value) settings.set(id, value);
      else delete planProjections[key];
    }
    if (settings.size > 0) this.planProjections = settings;
    else delete this.styles.planProjections;
  }
}

/** Returns where the sun is seen from in a model: in its middle. Its origin may lie thousands of kilometres away. */
export function getSunPlace({ ecefLocation, projectExtents }: Varnix): Cartographic {
  if (!ecefLocation) return defaultLocation;
  // Null extents have no centre. The origin of the model serves instead, as it does when the
  // centre fails the upright test.
  const middle = projectExtents.isNull
    ? undefined
    : Cartographic.fromEcef(ecefLocation.getTransform().multiplyPoint3d(projectExtents.center));
  if (middle && isUpright(ecefLocation, middle)) return middle;
  return Cartographic.fromEcef(ecefLocation.origin) ?? defaultLocation;
}

/** Records that only say where a model is have it lie on its side. */
function isUpright(location: EcefLocation, place: Cartographic): boolean {
  // The z axis of a frame set up at the place points straight up from the ground there.
  const up = EcefLocation.createFromCartographicOrigin(place).getTransform().matrix.columnZ();
  // Allows a tilt of just under 5 degrees. Without any rotation, z runs along the axis of the
  // earth, which at latitude 50 is 40 degrees away from up, so such a record fails.
  return location.getTransform().matrix.columnZ().angleTo(up).degrees < 5;
}

/** Turns a direction with x east and y north at a place into the axes of the model there: many have north elsewhere. */
function turnToModel(direction: Vector3d, { ecefLocation }: Varnix, place: Cartographic): Vector3d {
  // Without a usable orientation the direction stays as it is, with x taken as east and y as
  // north.
  if (!ecefLocation || !isUpright(ecefLocation, place)) return direction;
  const { matrix } = ecefLocation.getTransform();
  const axes = EcefLocation.createFromCartographicOrigin(place).getTransform().matrix;
  // First from the axes of the place to those of the earth, then by the transpose, which undoes a
  // rotation, to those of the model. If x of the model points north, (0, 0.47, -0.88) becomes
  // (0.47, 0, -0.88). Normalizing takes out any scale in the matrix.
  return matrix.multiplyTransposeVector(axes.multiplyVector(direction)).normalize() ?? direction;
}
