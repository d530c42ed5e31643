import type { Id64String } from "#core/ids/Id64.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { YawPitchRollAngles, type YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

/** The JSON form of a `LineStyleModifier`. */
export interface LineStyleModifierProps {
  readonly scale?: number | undefined;
  readonly dashScale?: number | undefined;
  readonly gapScale?: number | undefined;
  readonly startWidth?: number | undefined;
  readonly endWidth?: number | undefined;
  readonly distPhase?: number | undefined;
  readonly fractPhase?: number | undefined;
  readonly normal?: XYZProps | undefined;
  readonly rotation?: YawPitchRollProps | undefined;
}

/** Changes to a line style's definition. What is `undefined` stays as defined. */
export class LineStyleModifier {
  /** The scale of the whole pattern; widths are in metres. */
  scale?: number | undefined;
  /** The scale of the dashes, on top of `scale`. */
  dashScale?: number | undefined;
  /** The scale of the gaps, on top of `scale`. */
  gapScale?: number | undefined;
  startWidth?: number | undefined;
  endWidth?: number | undefined;
  /** How far into the pattern the line starts, in metres. */
  distPhase?: number | undefined;
  /** How far into the pattern the line starts, in lengths of the pattern. */
  fractPhase?: number | undefined;
  /** The normal of the plane that symbols lie in. */
  normal?: Vector3d | undefined;
  /** How symbols are turned. */
  rotation?: YawPitchRollAngles | undefined;

  constructor(props: LineStyleModifierProps = {}) {
    this.scale = props.scale;
    this.dashScale = props.dashScale;
    this.gapScale = props.gapScale;
    this.startWidth = props.startWidth;
    this.endWidth = props.endWidth;
    this.distPhase = props.distPhase;
    this.fractPhase = props.fractPhase;
    if (props.normal) this.normal = Vector3d.fromJSON(props.normal);
    if (props.rotation) this.rotation = YawPitchRollAngles.fromJSON(props.rotation);
  }

  clone(): LineStyleModifier {
    return new LineStyleModifier(this.toJSON());
  }

  equals(other: LineStyleModifier): boolean {
    return (
      this.scale === other.scale &&
      this.dashScale === other.dashScale &&
      this.gapScale === other.gapScale &&
      this.startWidth === other.startWidth &&
      this.endWidth === other.endWidth &&
      this.distPhase === other.distPhase &&
      this.fractPhase === other.fractPhase &&
      (this.normal && other.normal ? this.normal.isAlmostEqual(other.normal) : this.normal === other.normal) &&
      (this.rotation && other.rotation ? this.rotation.isAlmostEqual(other.rotation) : this.rotation === other.rotation)
    );
  }

  toJSON(): LineStyleModifierProps {
    return {
      ...(this.scale !== undefined && { scale: this.scale }),
      ...(this.dashScale !== undefined && { dashScale: this.dashScale }),
      ...(this.gapScale !== undefined && { gapScale: this.gapScale }),
      ...(this.startWidth !== undefined && { startWidth: this.startWidth }),
      ...(this.endWidth !== undefined && { endWidth: this.endWidth }),
      ...(this.distPhase !== undefined && { distPhase: this.distPhase }),
      ...(this.fractPhase !== undefined && { fractPhase: this.fractPhase }),
      ...(this.normal && { normal: this.normal.toJSON() }),
      ...(this.rotation && { rotation: this.rotation.toJSON() }),
    };
  }
}

/** A line style, and what is changed about it. */
export class LineStyleInfo {
  /** The invalid id for solid lines. */
  styleId: Id64String;
  styleMod?: LineStyleModifier | undefined;

  constructor(styleId: Id64String, styleMod?: LineStyleModifier) {
    this.styleId = styleId;
    this.styleMod = styleMod;
  }

  clone(): LineStyleInfo {
    return new LineStyleInfo(this.styleId, this.styleMod?.clone());
  }

  equals(other: LineStyleInfo): boolean {
    if (this === other) return true;
    if (this.styleId !== other.styleId) return false;
    return this.styleMod && other.styleMod ? this.styleMod.equals(other.styleMod) : this.styleMod === other.styleMod;
  }
}

/** Everything about line styles under one name. */
export const LineStyle = { Info: LineStyleInfo, Modifier: LineStyleModifier } as const;
