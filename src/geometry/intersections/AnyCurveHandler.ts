/*
 * Funnels the separate callbacks for curve classes, chains and collections into one abstract
 * method. A subclass writes its logic once, in handleCurves, and the callbacks pass their argument
 * on unchanged.
 */
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";

/** Does the same thing for curves of all classes, and for collections of them. */
export abstract class AnyCurveHandler extends GeometryHandler {
  /**
   * Receives single curves as well as whole collections, so an implementation must cope with both.
   * It returns nothing, so a result has to be kept in the subclass.
   */
  protected abstract handleCurves(curves: CurvePrimitive | CurveCollection): void;

  override handleLineSegment3d(segment: LineSegment3d): void {
    this.handleCurves(segment);
  }
  override handleLineString3d(lineString: LineString3d): void {
    this.handleCurves(lineString);
  }
  override handleArc3d(arc: Arc3d): void {
    this.handleCurves(arc);
  }
  override handleBSplineCurve3d(curve: CurvePrimitive): void {
    this.handleCurves(curve);
  }
  override handleBSplineCurve3dH(curve: CurvePrimitive): void {
    this.handleCurves(curve);
  }
  override handleBezierCurve3d(curve: CurvePrimitive): void {
    this.handleCurves(curve);
  }
  override handleBezierCurve3dH(curve: CurvePrimitive): void {
    this.handleCurves(curve);
  }
  override handleTransitionSpiral(spiral: CurvePrimitive): void {
    this.handleCurves(spiral);
  }
  /**
   * The chain goes on as one object, and its parts are not visited here.
   */
  override handleCurveChainWithDistanceIndex(chain: CurveChainWithDistanceIndex): void {
    this.handleCurves(chain);
  }
  /**
   * Members are not visited here either. An implementation that needs them one by one has to walk
   * the collection itself.
   */
  override handleCurveCollection(collection: CurveCollection): void {
    this.handleCurves(collection);
  }
}
