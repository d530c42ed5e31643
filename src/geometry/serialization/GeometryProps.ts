import type { InterpolationCurve3dProps } from "#geometry/bspline/InterpolationCurve3dOptions.ts";
import type { AngleProps, AngleSweepProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

/** How a body is turned: the first member that is present counts. Without any it isn't turned. */
export interface OrientationProps {
  readonly xyzVectors?: readonly [XYZProps, XYZProps, XYZProps];
  readonly yawPitchRollAngles?: YawPitchRollProps;
  readonly xyVectors?: readonly [XYZProps, XYZProps];
  readonly zxVectors?: readonly [XYZProps, XYZProps];
}

/** An elliptic arc. `vectorX` and `vectorY` lead to the points at 0 and at 90 degrees. */
export interface ArcProps {
  readonly center: XYZProps;
  readonly vectorX: XYZProps;
  readonly vectorY: XYZProps;
  readonly sweepStartEnd: AngleSweepProps;
}

/** A pole has three numbers, or four with a weight, by which the first three are multiplied. */
export interface BcurveProps {
  readonly points: readonly (readonly number[])[];
  /** As many as poles and order together; more when it is closed. */
  readonly knots: readonly number[];
  readonly order: number;
  /** The poles that repeat the first ones are left out. */
  readonly closed?: boolean;
}

export interface BsurfProps {
  /** Rows along v of poles along u. */
  readonly points: readonly (readonly (readonly number[])[])[];
  readonly uKnots: readonly number[];
  readonly vKnots: readonly number[];
  readonly orderU: number;
  readonly orderV: number;
  readonly closedU?: boolean;
  readonly closedV?: boolean;
}

/** A curve by the points that it goes through. */
export interface AkimaCurveProps {
  readonly fitPoints: readonly XYZProps[];
}

/** A spiral that starts at the origin of its frame, in its xy plane. A radius of 0 is a straight end. */
export interface TransitionSpiralProps extends OrientationProps {
  /**
   * "clothoid", "bloss", "biquadratic", "sine" or "cosine" for laws of the curvature; "Czech", "Italian",
   * "MXCubicAlongArc", "PolishCubic" or "AustralianRailCorp" for formulas, which start straight; any name for a series.
   */
  readonly type: string;
  readonly origin: XYZProps;
  readonly length: number;
  readonly endRadius: number;
  readonly startRadius?: number;
  /** In degrees from the x axis. */
  readonly startBearing?: number;
  /** The number of terms, for a clothoid that is a truncated series. */
  readonly numXTerms?: number;
  readonly numYTerms?: number;
  /** The part of the design that the curve shows; all of it unless given. */
  readonly activeFractionInterval?: readonly number[];
}

/** A box, or a truncated pyramid. `baseY`, `topX` and `topY` are as `baseX` unless they are given. */
export interface BoxProps extends OrientationProps {
  readonly origin?: XYZProps;
  readonly baseOrigin?: XYZProps;
  readonly baseX: number;
  readonly baseY?: number;
  readonly capped?: boolean;
  readonly topOrigin?: XYZProps;
  readonly height?: number;
  readonly topX?: number;
  readonly topY?: number;
}

export interface ConeProps extends OrientationProps {
  readonly start: XYZProps;
  readonly end: XYZProps;
  readonly radius?: number;
  readonly startRadius?: number;
  readonly endRadius?: number;
  readonly capped?: boolean;
}

export interface CylinderProps {
  readonly start: XYZProps;
  readonly end: XYZProps;
  readonly radius: number;
  readonly capped?: boolean;
}

export interface SphereProps extends OrientationProps {
  readonly center: XYZProps;
  readonly radius?: number;
  readonly radiusX?: number;
  readonly radiusY?: number;
  readonly radiusZ?: number;
  readonly latitudeStartEnd?: AngleSweepProps;
  readonly capped?: boolean;
}

export interface TorusPipeProps extends OrientationProps {
  readonly center: XYZProps;
  readonly majorRadius: number;
  readonly minorRadius: number;
  readonly sweepAngle?: AngleProps;
  readonly capped?: boolean;
}

export interface LinearSweepProps {
  readonly contour: GeometryProps;
  readonly capped: boolean;
  readonly vector: XYZProps;
}

export interface RotationalSweepProps {
  readonly axis: XYZProps;
  readonly contour: GeometryProps;
  readonly capped: boolean;
  readonly center: XYZProps;
  /** In degrees. */
  readonly sweepAngle: number;
}

export interface RuledSweepProps {
  readonly contour: readonly GeometryProps[];
  readonly capped?: boolean;
}

/** An indexed mesh. Each list of indices counts from 1 and ends each facet with 0. */
export interface IndexedMeshProps {
  readonly point: readonly XYZProps[];
  /** A negative index hides the edge that begins at its point. */
  readonly pointIndex: readonly number[];
  readonly normal?: readonly XYZProps[];
  readonly normalIndex?: readonly number[];
  readonly param?: readonly (readonly [number, number])[];
  readonly paramIndex?: readonly number[];
  readonly color?: readonly number[];
  readonly colorIndex?: readonly number[];
  /** The number of facets up to the end of each face. */
  readonly faceEnd?: readonly number[];
  /**
   * For each corner the place in this list of the neighbour's side of its edge, or -2 where there is none. -1 ends each
   * facet.
   */
  readonly edgeMateIndex?: readonly number[];
  /** 0: not known; 1: an open sheet; 2: the whole surface of a body. */
  readonly expectedClosure?: number;
  readonly twoSided?: boolean;
  readonly auxData?: AuxDataProps;
  readonly tags?: TaggedNumericProps;
}

/** Analysis results at the vertices of a mesh. */
export interface AuxDataProps {
  /** For each corner the place of its values, counted from 1. 0 ends each facet. */
  readonly indices: readonly number[];
  readonly channels: readonly {
    readonly data: readonly { readonly input: number; readonly values: readonly number[] }[];
    readonly dataType: number;
    readonly name?: string;
    readonly inputName?: string;
  }[];
}

/** Numbers with tags that say what they are. */
export interface TaggedNumericProps {
  readonly tagA: number;
  readonly tagB?: number;
  readonly intData?: readonly number[];
  readonly doubleData?: readonly number[];
}

/** One piece of geometry, under the one key that says what it is. */
export interface GeometryProps {
  /** Two points. */
  readonly lineSegment?: readonly [XYZProps, XYZProps];
  readonly lineString?: readonly XYZProps[];
  readonly pointString?: readonly XYZProps[];
  readonly point?: XYZProps;
  /** Three points are the start, one between, and the end of a circular arc. */
  readonly arc?: ArcProps | readonly XYZProps[];
  readonly bcurve?: BcurveProps;
  readonly transitionSpiral?: TransitionSpiralProps;
  readonly interpolationCurve?: InterpolationCurve3dProps;
  readonly akimaCurve?: AkimaCurveProps;
  /** Curves, each beginning where the one before ends. */
  readonly path?: readonly GeometryProps[];
  /** A closed path: an area. */
  readonly loop?: readonly GeometryProps[];
  /** A loop that was marked as the boundary of a hole. */
  readonly innerLoop?: readonly GeometryProps[];
  /** A path that acts as one curve. */
  readonly chainWithDistanceIndex?: readonly GeometryProps[];
  /** The first loop without what lies in the others. */
  readonly parityRegion?: readonly GeometryProps[];
  readonly unionRegion?: readonly GeometryProps[];
  readonly bagOfCurves?: readonly GeometryProps[];
  readonly bsurf?: BsurfProps;
  readonly indexedMesh?: IndexedMeshProps;
  readonly box?: BoxProps;
  readonly cone?: ConeProps;
  readonly cylinder?: CylinderProps;
  readonly sphere?: SphereProps;
  readonly torusPipe?: TorusPipeProps;
  readonly linearSweep?: LinearSweepProps;
  readonly rotationalSweep?: RotationalSweepProps;
  readonly ruledSweep?: RuledSweepProps;
}
