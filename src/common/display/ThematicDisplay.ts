import {
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
} from "#common/symbology/ThematicGradientSettings.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range1dProps, XYZProps } from "#geometry/foundation/XYZProps.ts";

/** What the colour of a place says. The numbers are stored in display styles. */
export const ThematicDisplayMode = {
  /** Its height along `axis`. */
  Height: 0,
  /** What sensors read, the nearest ones counting most. */
  InverseDistanceWeightedSensors: 1,
  /** The angle between its surface and `axis`. Surfaces only. */
  Slope: 2,
  /** How much of the sun it gets. Surfaces only. */
  HillShade: 3,
} as const;
export type ThematicDisplayMode = (typeof ThematicDisplayMode)[keyof typeof ThematicDisplayMode];

export interface ThematicDisplaySensorProps {
  readonly position?: XYZProps;
  readonly value?: number;
}

/** A reading, from 0 to 1, at a place in the world. Immutable. */
export class ThematicDisplaySensor {
  readonly position: Readonly<Point3d>;
  readonly value: number;

  constructor(json: ThematicDisplaySensorProps = {}) {
    this.position = Point3d.fromJSON(json.position);
    this.value = typeof json.value === "number" ? Math.min(Math.max(json.value, 0), 1) : 0;
  }

  static fromJSON(json?: ThematicDisplaySensorProps): ThematicDisplaySensor {
    return new ThematicDisplaySensor(json);
  }

  equals(other: ThematicDisplaySensor): boolean {
    return this.value === other.value && this.position.isAlmostEqual(other.position);
  }

  toJSON(): ThematicDisplaySensorProps {
    return { position: this.position.toJSON(), value: this.value };
  }
}

export interface ThematicDisplaySensorSettingsProps {
  readonly sensors?: readonly ThematicDisplaySensorProps[];
  readonly distanceCutoff?: number;
}

/** Immutable. */
export class ThematicDisplaySensorSettings {
  readonly sensors: readonly ThematicDisplaySensor[];
  /** Sensors further away than this many metres don't count. 0 or less counts all. */
  readonly distanceCutoff: number;

  constructor(json: ThematicDisplaySensorSettingsProps = {}) {
    this.sensors = readRecords(json.sensors).map((sensor) => new ThematicDisplaySensor(sensor));
    this.distanceCutoff = typeof json.distanceCutoff === "number" ? json.distanceCutoff : 0;
  }

  toJSON(): ThematicDisplaySensorSettingsProps {
    return { sensors: this.sensors.map((sensor) => sensor.toJSON()), distanceCutoff: this.distanceCutoff };
  }
}

/** The JSON form of a `ThematicDisplay`. */
export interface ThematicDisplayProps {
  readonly displayMode?: ThematicDisplayMode | undefined;
  readonly gradientSettings?: ThematicGradientSettingsProps | undefined;
  readonly axis?: XYZProps | undefined;
  readonly range?: Range1dProps | undefined;
  readonly sunDirection?: XYZProps | undefined;
  readonly sensorSettings?: ThematicDisplaySensorSettingsProps | undefined;
}

/** Colours that say something about each place. Immutable. */
export class ThematicDisplay {
  readonly displayMode: ThematicDisplayMode;
  readonly gradientSettings: ThematicGradientSettings;
  /** Up, for heights and slopes. */
  readonly axis: Readonly<Vector3d>;
  /** Heights in metres, or slopes in degrees, that have the first and the last colour. Null until a view knows them. */
  readonly range: Readonly<Range1d>;
  /** From the sun towards the scene, for `HillShade`. */
  readonly sunDirection: Readonly<Vector3d>;
  readonly sensorSettings: ThematicDisplaySensorSettings;

  static readonly defaults: ThematicDisplay = new ThematicDisplay({});

  private constructor(json: ThematicDisplayProps) {
    const { Height } = ThematicDisplayMode;
    this.displayMode = Object.values(ThematicDisplayMode).find((mode) => mode === json.displayMode) ?? Height;
    this.gradientSettings = ThematicGradientSettings.fromJSON(json.gradientSettings);
    this.axis = json.axis ? Vector3d.fromJSON(json.axis) : Vector3d.unitZ();
    this.range = json.range ? Range1d.fromJSON(json.range) : Range1d.createNull();
    this.sunDirection = json.sunDirection ? Vector3d.fromJSON(json.sunDirection) : Vector3d.create(0, 0, -1);
    this.sensorSettings = new ThematicDisplaySensorSettings(json.sensorSettings ?? {});
  }

  static fromJSON(json?: ThematicDisplayProps): ThematicDisplay {
    return json ? new ThematicDisplay(json) : ThematicDisplay.defaults;
  }

  clone(changes: ThematicDisplayProps): ThematicDisplay {
    return new ThematicDisplay({ ...this.toJSON(), ...changes });
  }

  equals(other: ThematicDisplay): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): ThematicDisplayProps {
    const hasSensors = this.sensorSettings.sensors.length > 0 || this.sensorSettings.distanceCutoff !== 0;
    return {
      displayMode: this.displayMode,
      gradientSettings: this.gradientSettings.toJSON(),
      axis: this.axis.toJSON(),
      ...(!this.range.isNull && { range: this.range.toJSON() }),
      sunDirection: this.sunDirection.toJSON(),
      ...(hasSensors && { sensorSettings: this.sensorSettings.toJSON() }),
    };
  }
}
