import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { AngleProps, XYProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles, type YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
import { ColorDef, type ColorDefProps } from "./ColorDef.ts";

/** The JSON form of a `HatchDefLine`. */
export interface HatchDefLineProps {
  readonly angle?: AngleProps;
  readonly through?: XYProps;
  readonly offset?: XYProps;
  readonly dashes?: readonly number[];
}

/** One family of parallel lines of a pattern. */
export class HatchDefLine {
  angle?: Angle | undefined;
  /** A point that the first line goes through. */
  through?: Point2d | undefined;
  /** From one line to the next. */
  offset?: Point2d | undefined;
  /** Lengths of dashes, and of gaps as negative numbers. Solid lines when `undefined`. */
  dashes?: number[] | undefined;

  constructor(json: HatchDefLineProps = {}) {
    if (json.angle !== undefined) this.angle = Angle.fromJSON(json.angle);
    if (json.through) this.through = Point2d.fromJSON(json.through);
    if (json.offset) this.offset = Point2d.fromJSON(json.offset);
    if (Array.isArray(json.dashes)) this.dashes = [...json.dashes];
  }

  toJSON(): HatchDefLineProps {
    return {
      ...(this.angle && { angle: this.angle.toJSON() }),
      ...(this.through && { through: this.through.toJSON() }),
      ...(this.offset && { offset: this.offset.toJSON() }),
      ...(this.dashes && { dashes: [...this.dashes] }),
    };
  }
}

/** The JSON form of `AreaPatternParams`. */
export interface AreaPatternProps {
  readonly origin?: XYZProps;
  readonly rotation?: YawPitchRollProps;
  readonly space1?: number;
  readonly space2?: number;
  readonly angle1?: AngleProps;
  readonly angle2?: AngleProps;
  readonly scale?: number;
  readonly color?: ColorDefProps;
  readonly weight?: number;
  readonly invisibleBoundary?: boolean;
  readonly snappable?: boolean;
  readonly symbolId?: Id64String;
  readonly defLines?: readonly HatchDefLineProps[];
}

/** The pattern of a planar region: one or two families of parallel lines, definition lines, or a repeated symbol. */
export class AreaPatternParams {
  origin?: Point3d | undefined;
  /** From the plane of the pattern to that of the region. */
  rotation?: YawPitchRollAngles | undefined;
  /** The distance of hatch lines, or of symbols in a row, in metres. */
  space1?: number | undefined;
  /** The distance of crossing hatch lines, or of rows of symbols, in metres. */
  space2?: number | undefined;
  angle1?: Angle | undefined;
  angle2?: Angle | undefined;
  scale?: number | undefined;
  color?: ColorDef | undefined;
  weight?: number | undefined;
  /** The boundary of the region isn't drawn. */
  invisibleBoundary?: boolean | undefined;
  /** Tools can snap to the pattern. */
  snappable?: boolean | undefined;
  /** The geometry part that is repeated. */
  symbolId?: Id64String | undefined;
  defLines?: HatchDefLine[] | undefined;

  static fromJSON(json: AreaPatternProps = {}): AreaPatternParams {
    const params = new AreaPatternParams();
    if (json.origin) params.origin = Point3d.fromJSON(json.origin);
    if (json.rotation) params.rotation = YawPitchRollAngles.fromJSON(json.rotation);
    params.space1 = json.space1;
    params.space2 = json.space2;
    if (json.angle1 !== undefined) params.angle1 = Angle.fromJSON(json.angle1);
    if (json.angle2 !== undefined) params.angle2 = Angle.fromJSON(json.angle2);
    params.scale = json.scale;
    if (json.color !== undefined) params.color = ColorDef.fromJSON(json.color);
    params.weight = json.weight;
    params.invisibleBoundary = json.invisibleBoundary;
    params.snappable = json.snappable;
    if (json.symbolId) params.symbolId = Id64.fromJSON(json.symbolId);
    params.defLines = json.defLines ? readRecords(json.defLines).map((line) => new HatchDefLine(line)) : undefined;
    return params;
  }

  /** The distance of hatch lines in a region that is moved by a transform. */
  static transformPatternSpace(transform: Transform, oldSpace: number, patRot: Matrix3d, angle?: Angle): number {
    const rotation =
      angle && !angle.isAlmostZero
        ? patRot.multiplyMatrixMatrix(Matrix3d.createRotationAroundAxisIndex(AxisIndex.Z, angle))
        : patRot;
    const across = rotation.columnY().scale(oldSpace);
    return transform.matrix.multiplyVector(across).magnitude();
  }

  /** How much larger a transform makes a pattern. */
  static getTransformPatternScale(transform: Transform): number {
    const scale = transform.matrix.columnX().magnitude();
    return scale > 1e-10 ? scale : 1;
  }

  clone(): AreaPatternParams {
    return AreaPatternParams.fromJSON(this.toJSON());
  }

  equals(other: AreaPatternParams): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): AreaPatternProps {
    return {
      ...(this.origin && { origin: this.origin.toJSON() }),
      ...(this.rotation && { rotation: this.rotation.toJSON() }),
      ...(this.space1 !== undefined && { space1: this.space1 }),
      ...(this.space2 !== undefined && { space2: this.space2 }),
      ...(this.angle1 && { angle1: this.angle1.toJSON() }),
      ...(this.angle2 && { angle2: this.angle2.toJSON() }),
      ...(this.scale !== undefined && { scale: this.scale }),
      ...(this.color && { color: this.color.toJSON() }),
      ...(this.weight !== undefined && { weight: this.weight }),
      ...(this.invisibleBoundary !== undefined && { invisibleBoundary: this.invisibleBoundary }),
      ...(this.snappable !== undefined && { snappable: this.snappable }),
      ...(this.symbolId !== undefined && { symbolId: this.symbolId }),
      ...(this.defLines && { defLines: this.defLines.map((line) => line.toJSON()) }),
    };
  }
}

/** Everything about patterns under one name. */
export const AreaPattern = { Params: AreaPatternParams, HatchDefLine } as const;
