export type PointCloudShape = "square" | "round";
/** Points are as large as their voxels, or have `pixelSize`. */
export type PointCloudSizeMode = "voxel" | "pixel";
/** Eye-dome lighting darkens edges of a point cloud: not at all, only the nearest, or in three passes. */
export type PointCloudEDLMode = "off" | "on" | "full";

/** How a point cloud is drawn. */
export interface PointCloudDisplayValues {
  readonly shape: PointCloudShape;
  readonly sizeMode: PointCloudSizeMode;
  readonly pixelSize: number;
  readonly voxelScale: number;
  readonly minPixelsPerVoxel: number;
  readonly maxPixelsPerVoxel: number;
  readonly edlMode: PointCloudEDLMode;
  readonly edlStrength: number;
  /** In pixels. */
  readonly edlRadius: number;
  /** Whether the result is smoothed: 1 or 0. */
  readonly edlFilter: number;
  /** How much the pass at full size counts. */
  readonly edlMixWts1: number;
  /** How much the pass at half size counts. */
  readonly edlMixWts2: number;
  /** How much the pass at a quarter of the size counts. */
  readonly edlMixWts4: number;
}

/** The JSON form of `PointCloudDisplaySettings`. */
export type PointCloudDisplayProps = Partial<PointCloudDisplayValues>;

const pointCloudDefaults: PointCloudDisplayValues = {
  shape: "round",
  sizeMode: "voxel",
  pixelSize: 1,
  voxelScale: 1,
  minPixelsPerVoxel: 2,
  maxPixelsPerVoxel: 20,
  edlMode: "off",
  edlStrength: 5,
  edlRadius: 2,
  edlFilter: 1,
  edlMixWts1: 1,
  edlMixWts2: 0.5,
  edlMixWts4: 0.25,
};
const names = Object.keys(pointCloudDefaults) as (keyof PointCloudDisplayValues)[];

/** How a point cloud is drawn. Immutable. */
export class PointCloudDisplaySettings implements PointCloudDisplayValues {
  readonly shape: PointCloudShape;
  readonly sizeMode: PointCloudSizeMode;
  readonly pixelSize: number;
  readonly voxelScale: number;
  readonly minPixelsPerVoxel: number;
  readonly maxPixelsPerVoxel: number;
  readonly edlMode: PointCloudEDLMode;
  readonly edlStrength: number;
  readonly edlRadius: number;
  readonly edlFilter: number;
  readonly edlMixWts1: number;
  readonly edlMixWts2: number;
  readonly edlMixWts4: number;

  static readonly defaults: PointCloudDisplaySettings = new PointCloudDisplaySettings();

  constructor(json: PointCloudDisplayProps = {}) {
    this.shape = json.shape ?? pointCloudDefaults.shape;
    this.sizeMode = json.sizeMode ?? pointCloudDefaults.sizeMode;
    this.pixelSize = json.pixelSize ?? pointCloudDefaults.pixelSize;
    this.voxelScale = json.voxelScale ?? pointCloudDefaults.voxelScale;
    this.minPixelsPerVoxel = json.minPixelsPerVoxel ?? pointCloudDefaults.minPixelsPerVoxel;
    this.maxPixelsPerVoxel = json.maxPixelsPerVoxel ?? pointCloudDefaults.maxPixelsPerVoxel;
    this.edlMode = json.edlMode ?? pointCloudDefaults.edlMode;
    this.edlStrength = json.edlStrength ?? pointCloudDefaults.edlStrength;
    this.edlRadius = json.edlRadius ?? pointCloudDefaults.edlRadius;
    this.edlFilter = json.edlFilter ?? pointCloudDefaults.edlFilter;
    this.edlMixWts1 = json.edlMixWts1 ?? pointCloudDefaults.edlMixWts1;
    this.edlMixWts2 = json.edlMixWts2 ?? pointCloudDefaults.edlMixWts2;
    this.edlMixWts4 = json.edlMixWts4 ?? pointCloudDefaults.edlMixWts4;
  }

  static fromJSON(json?: PointCloudDisplayProps): PointCloudDisplaySettings {
    return json ? new PointCloudDisplaySettings(json) : PointCloudDisplaySettings.defaults;
  }

  clone(changes: PointCloudDisplayProps): PointCloudDisplaySettings {
    return new PointCloudDisplaySettings({ ...this, ...changes });
  }

  equals(other: PointCloudDisplaySettings): boolean {
    return this === other || names.every((name) => this[name] === other[name]);
  }

  /** Leaves out values that are the default. */
  toJSON(): PointCloudDisplayProps {
    const changed = names.filter((name) => this[name] !== pointCloudDefaults[name]);
    return Object.fromEntries(changed.map((name) => [name, this[name]]));
  }
}

/** The JSON form of `RealityModelDisplaySettings`. */
export interface RealityModelDisplayProps {
  readonly overrideColorRatio?: number;
  readonly pointCloud?: PointCloudDisplayProps;
}

/** How a reality model is drawn. Immutable. */
export class RealityModelDisplaySettings {
  /** How much a colour that it is given covers its own: from 0, not at all, to 1. */
  readonly overrideColorRatio: number;
  readonly pointCloud: PointCloudDisplaySettings;

  static readonly defaults: RealityModelDisplaySettings = new RealityModelDisplaySettings({});

  private constructor(json: RealityModelDisplayProps) {
    const ratio = json.overrideColorRatio;
    this.overrideColorRatio = typeof ratio === "number" ? Math.min(Math.max(ratio, 0), 1) : 0.5;
    this.pointCloud = PointCloudDisplaySettings.fromJSON(json.pointCloud);
  }

  static fromJSON(json?: RealityModelDisplayProps): RealityModelDisplaySettings {
    return json ? new RealityModelDisplaySettings(json) : RealityModelDisplaySettings.defaults;
  }

  clone(changes: RealityModelDisplayProps): RealityModelDisplaySettings {
    return new RealityModelDisplaySettings({ ...this.toJSON(), ...changes });
  }

  equals(other: RealityModelDisplaySettings): boolean {
    return this.overrideColorRatio === other.overrideColorRatio && this.pointCloud.equals(other.pointCloud);
  }

  /** `undefined` when all is as by default. */
  toJSON(): RealityModelDisplayProps | undefined {
    const pointCloud = this.pointCloud.toJSON();
    const json = {
      ...(this.overrideColorRatio !== 0.5 && { overrideColorRatio: this.overrideColorRatio }),
      ...(Object.keys(pointCloud).length > 0 && { pointCloud }),
    };
    return Object.keys(json).length > 0 ? json : undefined;
  }
}
