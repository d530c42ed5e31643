/** The JSON form of `PlanProjectionSettings`. */
export interface PlanProjectionSettingsProps {
  readonly elevation?: number;
  readonly transparency?: number;
  readonly overlay?: boolean;
  readonly enforceDisplayPriority?: boolean;
}

/** How a 3D view shows a model that is a plan. Immutable. */
export class PlanProjectionSettings {
  /** The z coordinate that the plan is put at, in metres; its own when `undefined`. */
  readonly elevation?: number;
  /** From 0, opaque, to 1. Its own when `undefined`. */
  readonly transparency?: number;
  /** It is drawn over everything. */
  readonly overlay: boolean;
  /** The display priorities of sub-categories decide what is drawn over what. */
  readonly enforceDisplayPriority: boolean;

  private constructor(json: PlanProjectionSettingsProps) {
    if (typeof json.elevation === "number") this.elevation = json.elevation;
    if (typeof json.transparency === "number") this.transparency = Math.min(Math.max(json.transparency, 0), 1);
    this.overlay = json.overlay === true;
    this.enforceDisplayPriority = json.enforceDisplayPriority === true;
  }

  /** `undefined` when the JSON changes nothing about the plan. */
  static fromJSON(json?: PlanProjectionSettingsProps): PlanProjectionSettings | undefined {
    const settings = typeof json === "object" && json !== null ? new PlanProjectionSettings(json) : undefined;
    return settings && Object.keys(settings.toJSON()).length > 0 ? settings : undefined;
  }

  clone(changes: PlanProjectionSettingsProps): PlanProjectionSettings {
    return new PlanProjectionSettings({ ...this.toJSON(), ...changes });
  }

  equals(other: PlanProjectionSettings): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): PlanProjectionSettingsProps {
    return {
      ...(this.elevation !== undefined && { elevation: this.elevation }),
      ...(this.transparency !== undefined && { transparency: this.transparency }),
      ...(this.overlay && { overlay: true }),
      ...(this.enforceDisplayPriority && { enforceDisplayPriority: true }),
    };
  }
}
