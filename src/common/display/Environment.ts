/*
 * Describes the sky, ground plane and atmosphere around a 3D view as values that are replaced and
 * not modified. `fromJSON` reads the stored form and falls back to shared default objects; `clone`
 * and `withDisplay` make a new `Environment` that reuses the unchanged parts, so parts can be
 * compared by identity. Whether a part is shown belongs to `Environment`, but is stored as
 * `display` inside the JSON of that part, which is why each part's `toJSON` is handed the flag.
 */
import { ColorDef, type ColorDefProps } from "#common/symbology/ColorDef.ts";
import { type AtmosphereProps, AtmosphereSettings } from "./Atmosphere.ts";
import { SkyBox, type SkyBoxProps } from "./SkyBox.ts";

/** The JSON form of a `GroundPlane`, and whether it is shown. */
export interface GroundPlaneProps {
  /**
   * Read by `Environment.fromJSON`; a `GroundPlane` doesn't keep it.
   */
  readonly display?: boolean;
  readonly elevation?: number;
  readonly aboveColor?: ColorDefProps;
  readonly belowColor?: ColorDefProps;
}

/** The JSON form of an `Environment`. */
export interface EnvironmentProps {
  readonly sky?: SkyBoxProps;
  readonly ground?: GroundPlaneProps;
  readonly atmosphere?: AtmosphereProps;
}

/** A level plane around the model. Immutable. */
export class GroundPlane {
  /** The z coordinate, in metres. */
  readonly elevation: number;
  /** Seen from above. */
  readonly aboveColor: ColorDef;
  /** Seen from below. */
  readonly belowColor: ColorDef;

  /**
   * Also the reference for `toJSON`, which leaves out what is equal to it. A change of these
   * defaults therefore changes how planes stored earlier look.
   */
  static readonly defaults: GroundPlane = new GroundPlane({});

  private constructor(json: GroundPlaneProps) {
    // Anything but a number gives the default, one centimetre below zero; an elevation of 0 is
    // kept.
    this.elevation = typeof json.elevation === "number" ? json.elevation : -0.01;
    this.aboveColor = json.aboveColor === undefined ? ColorDef.from(126, 140, 104) : ColorDef.fromJSON(json.aboveColor);
    this.belowColor = json.belowColor === undefined ? ColorDef.from(104, 82, 62) : ColorDef.fromJSON(json.belowColor);
  }

  static fromJSON(json?: GroundPlaneProps): GroundPlane {
    return json ? new GroundPlane(json) : GroundPlane.defaults;
  }

  toJSON(display?: boolean): GroundPlaneProps {
    const { defaults } = GroundPlane;
    // Spreading `false` adds nothing, so members with default values disappear: a default plane
    // gives `{ display: true }` for `toJSON(true)` and `{}` without an argument. A `display` of
    // `false` is still written.
    return {
      ...(display !== undefined && { display }),
      ...(this.elevation !== defaults.elevation && { elevation: this.elevation }),
      ...(!this.aboveColor.equals(defaults.aboveColor) && { aboveColor: this.aboveColor.toJSON() }),
      ...(!this.belowColor.equals(defaults.belowColor) && { belowColor: this.belowColor.toJSON() }),
    };
  }
}

/** What is changed of an environment. Members that are `undefined` stay as they are. */
export interface EnvironmentProperties {
  readonly displaySky?: boolean | undefined;
  readonly displayGround?: boolean | undefined;
  readonly displayAtmosphere?: boolean | undefined;
  readonly sky?: SkyBox | undefined;
  readonly ground?: GroundPlane | undefined;
  readonly atmosphere?: AtmosphereSettings | undefined;
}

/** What is around the models of a 3D view. Immutable; parts that are the same object look the same. */
export class Environment {
  readonly displaySky: boolean;
  readonly displayGround: boolean;
  readonly displayAtmosphere: boolean;
  readonly sky: SkyBox;
  readonly ground: GroundPlane;
  readonly atmosphere: AtmosphereSettings;

  /**
   * Created while the class is being defined, and needs `GroundPlane.defaults` for it, so
   * `GroundPlane` must stay above this class.
   */
  static readonly defaults: Environment = new Environment({});

  constructor(properties: EnvironmentProperties) {
    this.displaySky = properties.displaySky ?? false;
    this.displayGround = properties.displayGround ?? false;
    this.displayAtmosphere = properties.displayAtmosphere ?? false;
    this.sky = properties.sky ?? SkyBox.defaults;
    this.ground = properties.ground ?? GroundPlane.defaults;
    this.atmosphere = properties.atmosphere ?? AtmosphereSettings.defaults;
  }

  static fromJSON(json?: EnvironmentProps): Environment {
    if (!json) return Environment.defaults;
    // Only a real `true` shows a part; when the part or its `display` is missing, it is hidden.
    return new Environment({
      displaySky: json.sky?.display === true,
      displayGround: json.ground?.display === true,
      displayAtmosphere: json.atmosphere?.display === true,
      sky: SkyBox.fromJSON(json.sky),
      ground: GroundPlane.fromJSON(json.ground),
      atmosphere: AtmosphereSettings.fromJSON(json.atmosphere),
    });
  }

  clone(changes: EnvironmentProperties): Environment {
    // `??` passes over `undefined` but not `false`, so `displaySky: false` does hide a sky that
    // was shown.
    return new Environment({
      displaySky: changes.displaySky ?? this.displaySky,
      displayGround: changes.displayGround ?? this.displayGround,
      displayAtmosphere: changes.displayAtmosphere ?? this.displayAtmosphere,
      sky: changes.sky ?? this.sky,
      ground: changes.ground ?? this.ground,
      atmosphere: changes.atmosphere ?? this.atmosphere,
    });
  }

  /** Shows or hides parts of it. */
  withDisplay(display: { sky?: boolean; ground?: boolean; atmosphere?: boolean }): Environment {
    // Members left out arrive in `clone` as `undefined` and so keep their current state.
    return this.clone({
      displaySky: display.sky,
      displayGround: display.ground,
      displayAtmosphere: display.atmosphere,
    });
  }

  toJSON(): EnvironmentProps {
    return {
      sky: this.sky.toJSON(this.displaySky),
      ground: this.ground.toJSON(this.displayGround),
      atmosphere: this.atmosphere.toJSON(this.displayAtmosphere),
    };
  }
}
