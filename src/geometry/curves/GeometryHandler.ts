import type { Arc3d } from "./Arc3d.ts";
import type { CoordinateXYZ } from "./CoordinateXYZ.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import type { BagOfCurves } from "./chains/BagOfCurves.ts";
import type { CurveChainWithDistanceIndex } from "./chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "./chains/CurveCollection.ts";
import type { Loop } from "./chains/Loop.ts";
import type { ParityRegion } from "./chains/ParityRegion.ts";
import type { Path } from "./chains/Path.ts";
import type { UnionRegion } from "./chains/UnionRegion.ts";
import type { GeometryQuery } from "./GeometryQuery.ts";
import type { LineSegment3d } from "./LineSegment3d.ts";
import type { LineString3d } from "./LineString3d.ts";
import type { PointString3d } from "./PointString3d.ts";

/**
 * Does one thing for each class of geometry. Hand it to `dispatchToGeometryHandler` of any geometry, which calls the one
 * operation for its class.
 *
 * Classes of higher layers appear here as `CurvePrimitive` or `GeometryQuery`. An override declares the class itself, as
 * in `handleBox(box: Box)`: nothing else is ever passed to it.
 */
export abstract class GeometryHandler<Result = void> {
  abstract handleLineSegment3d(segment: LineSegment3d): Result | undefined;
  abstract handleLineString3d(lineString: LineString3d): Result | undefined;
  abstract handleArc3d(arc: Arc3d): Result | undefined;
  abstract handleBSplineCurve3d(curve: CurvePrimitive): Result | undefined;
  abstract handleBSplineCurve3dH(curve: CurvePrimitive): Result | undefined;
  abstract handleBezierCurve3d(curve: CurvePrimitive): Result | undefined;
  abstract handleBezierCurve3dH(curve: CurvePrimitive): Result | undefined;
  abstract handleTransitionSpiral(spiral: CurvePrimitive): Result | undefined;

  /** Handles the path of the chain. */
  handleCurveChainWithDistanceIndex(chain: CurveChainWithDistanceIndex): Result | undefined {
    return this.handlePath(chain.path);
  }

  /** Called for every kind of collection whose own operation is not overridden. */
  handleCurveCollection(_collection: CurveCollection): Result | undefined {
    return undefined;
  }

  handlePath(path: Path): Result | undefined {
    return this.handleCurveCollection(path);
  }

  handleLoop(loop: Loop): Result | undefined {
    return this.handleCurveCollection(loop);
  }

  handleParityRegion(region: ParityRegion): Result | undefined {
    return this.handleCurveCollection(region);
  }

  handleUnionRegion(region: UnionRegion): Result | undefined {
    return this.handleCurveCollection(region);
  }

  handleBagOfCurves(bag: BagOfCurves): Result | undefined {
    return this.handleCurveCollection(bag);
  }

  // Anything that isn't a curve is ignored unless a handler is made for it.

  handleCoordinateXYZ(_point: CoordinateXYZ): Result | undefined {
    return undefined;
  }

  handlePointString3d(_points: PointString3d): Result | undefined {
    return undefined;
  }

  handleBSplineSurface3d(_surface: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleBSplineSurface3dH(_surface: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleIndexedPolyface(_polyface: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleBox(_box: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleCone(_cone: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleSphere(_sphere: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleTorusPipe(_torus: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleLinearSweep(_sweep: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleRuledSweep(_sweep: GeometryQuery): Result | undefined {
    return undefined;
  }

  handleRotationalSweep(_sweep: GeometryQuery): Result | undefined {
    return undefined;
  }
}
