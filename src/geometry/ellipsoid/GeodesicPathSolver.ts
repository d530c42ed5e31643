import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { TriDiagonalSystem } from "#geometry/numerics/TriDiagonalSystem.ts";
import { Ellipsoid } from "./Ellipsoid.ts";
import { GeodesicPathPoint } from "./GeodesicPathPoint.ts";
import type { LongitudeAndLatitude } from "./LongitudeLatitudeNumber.ts";

/** The longest edge of a path, unless the caller says how many there are. */
const maxEdgeRadians = Angle.degreesToRadians(5);
/**
 * There is no result when Newton's method takes more steps. A step changes no latitude by more than `maxStepRadians`.
 */
const maxIterations = 30;
const maxStepRadians = 0.1;
/** Newton's steps square: after one this small, only rounding is left. */
const convergedStepRadians = 1e-8;

/**
 * Finds the shortest path on an ellipsoid. The points of the path keep their longitudes, on an ellipsoid on which the
 * first guess runs along latitude 0; Newton's method finds their latitudes.
 */
export class GeodesicPathSolver {
  private readonly defaultArc: { readonly sweep: AngleSweep };
  private pathPoints: GeodesicPathPoint[] = [];
  /** An equation for each point, about the changes of latitude at the point before, itself and the next. */
  private tridiagonalSolver = new TriDiagonalSystem(0);

  /** @param defaultArc goes through the longitudes of the path */
  constructor(defaultArc: { readonly sweep: AngleSweep }) {
    this.defaultArc = defaultArc;
  }

  /**
   * The shortest path from one position to another, as points with short edges between them.
   * @param numEdges by default one for every five degrees
   * @returns nothing when there is no single shortest path: between positions that are the same or about opposite, and
   * on a flat ellipsoid
   */
  static createGeodesicPath(
    ellipsoid: Ellipsoid,
    startAngles: LongitudeAndLatitude,
    endAngles: LongitudeAndLatitude,
    numEdges?: number,
  ): GeodesicPathPoint[] | undefined {
    const unitSphere = Ellipsoid.create();
    const start = unitSphere.radiansToPoint(startAngles.longitudeRadians, startAngles.latitudeRadians);
    const end = unitSphere.radiansToPoint(endAngles.longitudeRadians, endAngles.latitudeRadians);
    // The sphere turned so that both positions are on the equator, the start at longitude 0.
    const turn = Matrix3d.createRigidFromColumns(start, end, AxisOrder.XYZ);
    if (!turn) return undefined;
    const { origin, matrix } = ellipsoid.transformRef;
    const turnedEllipsoid = Ellipsoid.create(
      Transform.createOriginAndMatrix(origin, matrix.multiplyMatrixMatrix(turn)),
    );
    const radians = Math.atan2(turn.dotColumnY(end), turn.dotColumnX(end));
    const solver = new GeodesicPathSolver({ sweep: AngleSweep.createStartEndRadians(0, radians) });
    solver.createInitialPointsAndTridiagonalSystem(numEdges ?? Geometry.stepCount(maxEdgeRadians, radians));
    if (!solver.iterate(turnedEllipsoid)) return undefined;
    for (const point of solver.pathPoints) {
      const onSphere = unitSphere.radiansToPoint(point.thetaRadians, point.phiRadians);
      const angles = unitSphere.surfaceNormalToAngles(turn.multiplyPoint(onSphere));
      point.thetaRadians = angles.longitudeRadians;
      point.phiRadians = angles.latitudeRadians;
    }
    return solver.pathPoints;
  }

  private iterate(ellipsoid: Ellipsoid): boolean {
    for (let i = 0; i < maxIterations; i++) {
      this.setupStep(ellipsoid);
      if (!this.solve()) return false;
      const step = this.applyUpdate(maxStepRadians);
      if (step < convergedStepRadians) return true;
    }
    return false;
  }

  /** Spreads points over the sweep of the arc, at latitude 0. At least two edges. */
  createInitialPointsAndTridiagonalSystem(numEdges: number): void {
    const edgeCount = Math.max(2, Math.ceil(numEdges) || 0);
    this.pathPoints = [];
    for (let i = 0; i <= edgeCount; i++) {
      this.pathPoints.push(new GeodesicPathPoint(this.defaultArc.sweep.fractionToRadians(i / edgeCount), 0));
    }
    this.tridiagonalSolver = new TriDiagonalSystem(this.pathPoints.length);
  }

  /** Writes down the equations for the changes of latitude. The ends stay. */
  setupStep(ellipsoid: Ellipsoid): void {
    const points = this.pathPoints;
    const equations = this.tridiagonalSolver;
    const last = points.length - 1;
    for (const point of points) point.evaluateDerivativesAtCurrentAngles(ellipsoid);
    equations.reset();
    equations.addToRow(0, 0, 1, 0);
    for (let i = 1; i < last; i++) {
      GeodesicPathPoint.evaluateNewtonFunction(points[i - 1], points[i], points[i + 1], newtonValues);
      equations.addToRow(i, newtonValues[1], newtonValues[2], newtonValues[3]);
      equations.addToB(i, newtonValues[0]);
    }
    equations.addToRow(last, 0, 1, 0);
  }

  /** False when the equations have no single solution. */
  solve(): boolean {
    return this.tridiagonalSolver.factorAndBackSubstitute();
  }

  /** Changes the latitudes, each by no more than a limit, and returns the largest change. */
  applyUpdate(maxDPhiRadians: number): number {
    let largest = 0;
    for (const [i, point] of this.pathPoints.entries()) {
      const change = Geometry.clampToStartEnd(this.tridiagonalSolver.getX(i), -maxDPhiRadians, maxDPhiRadians);
      point.phiRadians -= change;
      largest = Geometry.maxAbsXY(largest, change);
    }
    return largest;
  }
}

/** Scratch space: each call overwrites it. */
const newtonValues = new Float64Array(4);
