import { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";

/** The JSON form of `SolarShadowSettings`. */
export interface SolarShadowSettingsProps {
  readonly color?: RgbColorProps;
  readonly bias?: number;
}

const defaultColor = new RgbColor(128, 128, 128);
const defaultBias = 0.001;

/** The shadows that the sun casts. Immutable. */
export class SolarShadowSettings {
  /** What the colour of a surface is multiplied with in the shadow. */
  readonly color: RgbColor;
  /** How far behind a surface its shadow begins, as a part of the width that a shadow map covers: too little gives stripes. */
  readonly bias: number;

  static readonly defaults: SolarShadowSettings = new SolarShadowSettings({});

  private constructor(json: SolarShadowSettingsProps) {
    this.color = json.color ? RgbColor.fromJSON(json.color) : defaultColor;
    this.bias = typeof json.bias === "number" ? json.bias : defaultBias;
  }

  static fromJSON(json?: SolarShadowSettingsProps): SolarShadowSettings {
    return json ? new SolarShadowSettings(json) : SolarShadowSettings.defaults;
  }

  clone(changes: SolarShadowSettingsProps): SolarShadowSettings {
    return new SolarShadowSettings({ color: this.color, bias: this.bias, ...changes });
  }

  equals(other: SolarShadowSettings): boolean {
    return this.color.equals(other.color) && this.bias === other.bias;
  }

  /** `undefined` when all is as by default. */
  toJSON(): SolarShadowSettingsProps | undefined {
    if (this.equals(SolarShadowSettings.defaults)) return undefined;
    return {
      ...(!this.color.equals(defaultColor) && { color: this.color.toJSON() }),
      ...(this.bias !== defaultBias && { bias: this.bias }),
    };
  }
}
