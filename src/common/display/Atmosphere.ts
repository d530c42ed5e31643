export interface WavelengthsProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/** The JSON form of `AtmosphereSettings`, and whether the atmosphere is shown. */
export interface AtmosphereProps {
  readonly display?: boolean;
  readonly atmosphereHeightAboveEarth?: number;
  readonly depthBelowEarthForMaxDensity?: number;
  readonly densityFalloff?: number;
  readonly exposure?: number;
  readonly scatteringStrength?: number;
  readonly wavelengths?: Partial<WavelengthsProps>;
}

/** The wavelengths of red, green and blue light in nanometres. 0 isn't scattered at all. Immutable. */
export class Wavelengths implements WavelengthsProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;

  constructor(props: WavelengthsProps) {
    this.r = Math.max(props.r, 0);
    this.g = Math.max(props.g, 0);
    this.b = Math.max(props.b, 0);
  }

  /** Anything that isn't a number counts as 0. */
  static fromJSON(json?: Partial<WavelengthsProps>): Wavelengths {
    const read = (value: unknown): number => (typeof value === "number" ? value : 0);
    return new Wavelengths({ r: read(json?.r), g: read(json?.g), b: read(json?.b) });
  }

  equals(other: Wavelengths): boolean {
    return this.r === other.r && this.g === other.g && this.b === other.b;
  }

  /** How strongly each colour is scattered: short waves most. */
  toScatteringCoefficients(strength: number): WavelengthsProps {
    const scatter = (wavelength: number): number => (wavelength === 0 ? 0 : (400 / wavelength) ** 4 * strength);
    return { r: scatter(this.r), g: scatter(this.g), b: scatter(this.b) };
  }

  toJSON(): WavelengthsProps {
    return { r: this.r, g: this.g, b: this.b };
  }
}

/** How the air around the earth scatters light. Immutable. */
export class AtmosphereSettings {
  /** In metres. */
  readonly atmosphereHeightAboveEarth: number;
  /** In metres. */
  readonly depthBelowEarthForMaxDensity: number;
  /** The higher, the thinner the air is above. */
  readonly densityFalloff: number;
  readonly exposure: number;
  readonly scatteringStrength: number;
  readonly wavelengths: Wavelengths;

  static readonly defaults: AtmosphereSettings = new AtmosphereSettings({});

  private constructor(json: AtmosphereProps) {
    const read = (value: unknown, fallback: number): number => (typeof value === "number" ? value : fallback);
    this.atmosphereHeightAboveEarth = read(json.atmosphereHeightAboveEarth, 100_000);
    this.depthBelowEarthForMaxDensity = read(json.depthBelowEarthForMaxDensity, 0);
    this.densityFalloff = read(json.densityFalloff, 10);
    this.exposure = read(json.exposure, 2);
    this.scatteringStrength = read(json.scatteringStrength, 100);
    this.wavelengths = json.wavelengths
      ? Wavelengths.fromJSON(json.wavelengths)
      : new Wavelengths({ r: 700, g: 530, b: 440 });
  }

  static fromJSON(json?: AtmosphereProps): AtmosphereSettings {
    return json ? new AtmosphereSettings(json) : AtmosphereSettings.defaults;
  }

  clone(changes: AtmosphereProps): AtmosphereSettings {
    return new AtmosphereSettings({ ...this.toJSON(), ...changes });
  }

  equals(other: AtmosphereSettings): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  /** Leaves out values that are the default. */
  toJSON(display?: boolean): AtmosphereProps {
    const { defaults } = AtmosphereSettings;
    const names = [
      "atmosphereHeightAboveEarth",
      "depthBelowEarthForMaxDensity",
      "densityFalloff",
      "exposure",
      "scatteringStrength",
    ] as const;
    return {
      ...(display !== undefined && { display }),
      ...Object.fromEntries(names.filter((name) => this[name] !== defaults[name]).map((name) => [name, this[name]])),
      ...(!this.wavelengths.equals(defaults.wavelengths) && { wavelengths: this.wavelengths.toJSON() }),
    };
  }
}

/** Everything about the atmosphere under one name. */
export const Atmosphere = { Wavelengths, Settings: AtmosphereSettings } as const;
