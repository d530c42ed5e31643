import { Angle } from "#geometry/foundation/Angle.ts";
import { StrokeOptions } from "./strokes/StrokeOptions.ts";

/** What an offset does at corners that open: there the offset curves of the two neighbours don't meet. */
export interface JointOptions {
  /** A corner that turns by more than this gets a curve of its own. At others the neighbours are extended to meet. */
  readonly maxExtendedTurnDegrees: number;
  /** The curve of its own: an arc round the corner, or a polyline whose edges touch that arc. */
  readonly transition: "arc" | "chamfer";
}

const defaultJoints: JointOptions = { maxExtendedTurnDegrees: 100, transition: "arc" };

/** How to offset a curve as seen in the xy plane. */
export class OffsetOptions {
  /** Positive to the left of the curve's direction. */
  leftOffsetDistance: number;
  /** For curves that are offset through their strokes. Unless set, they turn by 2 degrees and are off by 1 mm at most. */
  strokeOptions: StrokeOptions;
  joints: JointOptions;

  constructor(
    leftOffsetDistance: number,
    strokeOptions: StrokeOptions = createFineStrokes(),
    joints: Partial<JointOptions> = {},
  ) {
    this.leftOffsetDistance = leftOffsetDistance;
    this.strokeOptions = strokeOptions;
    this.joints = { ...defaultJoints, ...joints };
  }

  /** Options as they are, or those for a plain distance. */
  static create(offsetDistanceOrOptions: number | OffsetOptions): OffsetOptions {
    return typeof offsetDistanceOrOptions === "number"
      ? new OffsetOptions(offsetDistanceOrOptions)
      : offsetDistanceOrOptions;
  }

  static getOffsetDistance(offsetDistanceOrOptions: number | OffsetOptions): number {
    return typeof offsetDistanceOrOptions === "number"
      ? offsetDistanceOrOptions
      : offsetDistanceOrOptions.leftOffsetDistance;
  }
}

function createFineStrokes(): StrokeOptions {
  const options = StrokeOptions.createForCurves();
  options.angleTol = Angle.createDegrees(2);
  options.chordTol = 1e-3;
  return options;
}
