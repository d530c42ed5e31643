/** The JSON form of `AmbientOcclusionSettings`. */
export interface AmbientOcclusionProps {
  readonly intensity?: number;
  readonly radius?: number;
}

/** Darkens corners and crevices. What is `undefined` the renderer decides. Immutable. */
export class AmbientOcclusionSettings {
  /** How dark, as a factor. */
  readonly intensity?: number;
  /** How far it looks for what hides a point, in metres. */
  readonly radius?: number;

  static readonly defaults: AmbientOcclusionSettings = new AmbientOcclusionSettings({});

  private constructor(json: AmbientOcclusionProps) {
    if (typeof json.intensity === "number") this.intensity = Math.max(json.intensity, 0);
    if (typeof json.radius === "number" && json.radius > 0) this.radius = json.radius;
  }

  static fromJSON(json?: AmbientOcclusionProps): AmbientOcclusionSettings {
    return json ? new AmbientOcclusionSettings(json) : AmbientOcclusionSettings.defaults;
  }

  equals(other: AmbientOcclusionSettings): boolean {
    return this.intensity === other.intensity && this.radius === other.radius;
  }

  toJSON(): AmbientOcclusionProps {
    return {
      ...(this.intensity !== undefined && { intensity: this.intensity }),
      ...(this.radius !== undefined && { radius: this.radius }),
    };
  }
}
