/*
 * Reads the lights of a 3D display style from JSON, compares them and writes them back in a short
 * form. `LightSettings` creates the sun, ambient and hemisphere objects, whose constructors fill
 * in what the JSON lacks and limit intensities. On the way out each light omits its default
 * values, and gives `undefined` when nothing is left, so that it can be dropped as a whole.
 * Constructors and `toJSON` must therefore agree on the defaults, or a stored style would read
 * back differently. The light classes have to stand above `LightSettings`, whose static `defaults`
 * creates them while the module loads.
 */
import { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

export interface SolarLightProps {
  readonly direction?: XYZProps;
  readonly intensity?: number;
  /**
   * Only an explicit `false` turns this off; left out, it counts as true.
   */
  readonly alwaysEnabled?: boolean;
  readonly timePoint?: number;
}

export interface AmbientLightProps {
  readonly color?: RgbColorProps;
  readonly intensity?: number;
}

export interface HemisphereLightsProps {
  readonly upperColor?: RgbColorProps;
  readonly lowerColor?: RgbColorProps;
  readonly intensity?: number;
}

/** The JSON form of `LightSettings`. What is left out has its default. */
export interface LightSettingsProps {
  readonly solar?: SolarLightProps | undefined;
  readonly ambient?: AmbientLightProps | undefined;
  readonly portrait?: { readonly intensity?: number } | undefined;
  readonly hemisphere?: HemisphereLightsProps | undefined;
  readonly specularIntensity?: number | undefined;
}

/** Intensities are factors; 0 switches a light off. */
function readIntensity(value: unknown, fallback: number): number {
  // A number outside 0 to 5 moves to the nearer limit: 7 becomes 5, and -1 becomes 0. A value of
  // another type, such as a string or null in stored JSON, gives `fallback`.
  return typeof value === "number" ? Math.min(Math.max(value, 0), 5) : fallback;
}

/**
 * Only the presence of keys counts, not their values. Callers must leave a default out altogether,
 * because a key set to `undefined` would keep the light in the JSON.
 */
function emptyToUndefined<T extends object>(props: T): T | undefined {
  return Object.keys(props).length > 0 ? props : undefined;
}

/** The sun. Immutable. */
export class SolarLight {
  /** From the sun towards the scene. */
  readonly direction: Vector3d;
  readonly intensity: number;
  /** It shines also in views without shadows. */
  readonly alwaysEnabled: boolean;
  /** The time that the direction was computed for, in milliseconds since 1970 (UTC). */
  readonly timePoint: number | undefined;

  static readonly defaultDirection: Readonly<Vector3d> = Vector3d.create(0.45, 0.55, -0.9);
  static readonly defaultIntensity: number = 0.5;

  constructor(json: SolarLightProps = {}) {
    // The default is cloned so that each light has a vector of its own and the shared static one
    // isn't handed out.
    this.direction = json.direction ? Vector3d.fromJSON(json.direction) : SolarLight.defaultDirection.clone();
    this.intensity = readIntensity(json.intensity, SolarLight.defaultIntensity);
    this.alwaysEnabled = json.alwaysEnabled !== false;
    this.timePoint = typeof json.timePoint === "number" ? json.timePoint : undefined;
  }

  /** A copy with other values. A new direction without a time forgets the time. */
  clone(changes: SolarLightProps = {}): SolarLight {
    const { timePoint, ...props } = this.toJSON() ?? {};
    // A sun with the time 1000 keeps it in `clone({ intensity: 2 })`, but loses it in `clone({
    // direction })`, as the old time wouldn't belong to the new direction. With `clone({
    // direction, timePoint: 2000 })` it gets 2000, since `changes` is spread last.
    const keepsTime = timePoint !== undefined && changes.direction === undefined;
    return new SolarLight({ ...props, ...(keepsTime && { timePoint }), ...changes });
  }

  /**
   * Directions are compared with the tolerance of `isAlmostEqual`, the other values exactly.
   */
  equals(other: SolarLight): boolean {
    return (
      this.intensity === other.intensity &&
      this.alwaysEnabled === other.alwaysEnabled &&
      this.timePoint === other.timePoint &&
      this.direction.isAlmostEqual(other.direction)
    );
  }

  toJSON(): SolarLightProps | undefined {
    // A direction within the tolerance of the default is left out too, and so reads back as
    // exactly the default.
    return emptyToUndefined({
      ...(!this.direction.isAlmostEqual(SolarLight.defaultDirection) && { direction: this.direction.toJSON() }),
      ...(this.intensity !== SolarLight.defaultIntensity && { intensity: this.intensity }),
      ...(!this.alwaysEnabled && { alwaysEnabled: false }),
      ...(this.timePoint !== undefined && { timePoint: this.timePoint }),
    });
  }
}

/** Light that comes from everywhere. Immutable. */
export class AmbientLight {
  /** Black means white light. */
  readonly color: RgbColor;
  readonly intensity: number;

  constructor(json: AmbientLightProps = {}) {
    this.color = json.color ? RgbColor.fromJSON(json.color) : new RgbColor(0, 0, 0);
    this.intensity = readIntensity(json.intensity, 0.2);
  }

  /**
   * Members of `changes` that are `undefined` keep their present value. Without an argument the
   * same object will do, because its fields can't be reassigned.
   */
  clone(changes?: AmbientLightProps): AmbientLight {
    if (!changes) return this;
    return new AmbientLight({
      intensity: changes.intensity ?? this.intensity,
      color: changes.color ?? this.color,
    });
  }

  equals(other: AmbientLight): boolean {
    return this.intensity === other.intensity && this.color.equals(other.color);
  }

  toJSON(): AmbientLightProps | undefined {
    // Black and 0.2 repeat the defaults of the constructor, and have to change together with them.
    return emptyToUndefined({
      ...(!this.color.equals({ r: 0, g: 0, b: 0 }) && { color: this.color.toJSON() }),
      ...(this.intensity !== 0.2 && { intensity: this.intensity }),
    });
  }
}

/** Light from above and from below, as from a sky and the ground. Immutable. */
export class HemisphereLights {
  readonly upperColor: RgbColor;
  readonly lowerColor: RgbColor;
  readonly intensity: number;

  static readonly defaultUpperColor: RgbColor = new RgbColor(255, 255, 255);
  static readonly defaultLowerColor: RgbColor = new RgbColor(150, 160, 175);

  constructor(json: HemisphereLightsProps = {}) {
    // Lights without a colour of their own share the static colour objects, here and for the lower
    // colour.
    this.upperColor = json.upperColor ? RgbColor.fromJSON(json.upperColor) : HemisphereLights.defaultUpperColor;
    this.lowerColor = json.lowerColor ? RgbColor.fromJSON(json.lowerColor) : HemisphereLights.defaultLowerColor;
    this.intensity = readIntensity(json.intensity, 0.25);
  }

  equals(other: HemisphereLights): boolean {
    return (
      this.intensity === other.intensity &&
      this.upperColor.equals(other.upperColor) &&
      this.lowerColor.equals(other.lowerColor)
    );
  }

  toJSON(): HemisphereLightsProps | undefined {
    // If only the lower colour differs from its default, the result holds `lowerColor` alone, and
    // the constructor restores the rest.
    return emptyToUndefined({
      ...(!this.upperColor.equals(HemisphereLights.defaultUpperColor) && { upperColor: this.upperColor.toJSON() }),
      ...(!this.lowerColor.equals(HemisphereLights.defaultLowerColor) && { lowerColor: this.lowerColor.toJSON() }),
      ...(this.intensity !== 0.25 && { intensity: this.intensity }),
    });
  }
}

/** The lights of a 3D display style. Immutable. */
export class LightSettings {
  readonly solar: SolarLight;
  readonly ambient: AmbientLight;
  readonly hemisphere: HemisphereLights;
  /** Comes from behind the eye. */
  readonly portrait: { readonly intensity: number };
  /** The intensity of the highlights that the sun makes. */
  readonly specularIntensity: number;

  static readonly defaults: LightSettings = new LightSettings({});

  private constructor(json: LightSettingsProps) {
    this.solar = new SolarLight(json.solar ?? {});
    this.ambient = new AmbientLight(json.ambient ?? {});
    this.hemisphere = new HemisphereLights(json.hemisphere ?? {});
    // This light has no class of its own, so its default of 0.2 is applied here and tested again
    // in `toJSON`. The same goes for the 1 of `specularIntensity`.
    this.portrait = { intensity: readIntensity(json.portrait?.intensity, 0.2) };
    this.specularIntensity = readIntensity(json.specularIntensity, 1);
  }

  static fromJSON(json?: LightSettingsProps): LightSettings {
    return json ? new LightSettings(json) : LightSettings.defaults;
  }

  /** A copy with other values. A light is changed as a whole. */
  clone(changes: LightSettingsProps): LightSettings {
    // `clone({ solar: { intensity: 2 } })` gives a sun with the default direction, even if the
    // present one has another. A light that `changes` sets to `undefined` returns to its defaults,
    // since the constructor reads it as `{}`.
    return new LightSettings({ ...this.toJSON(), ...changes });
  }

  equals(other: LightSettings): boolean {
    return (
      this === other ||
      (this.solar.equals(other.solar) &&
        this.ambient.equals(other.ambient) &&
        this.hemisphere.equals(other.hemisphere) &&
        this.portrait.intensity === other.portrait.intensity &&
        this.specularIntensity === other.specularIntensity)
    );
  }

  /** Leaves out values that are the default. */
  toJSON(): LightSettingsProps {
    const [solar, ambient, hemisphere] = [this.solar.toJSON(), this.ambient.toJSON(), this.hemisphere.toJSON()];
    // Spreading `undefined` or `false` adds no key, so settings that are all default become `{}`.
    return {
      ...(solar && { solar }),
      ...(ambient && { ambient }),
      ...(hemisphere && { hemisphere }),
      ...(this.portrait.intensity !== 0.2 && { portrait: { intensity: this.portrait.intensity } }),
      ...(this.specularIntensity !== 1 && { specularIntensity: this.specularIntensity }),
    };
  }
}
