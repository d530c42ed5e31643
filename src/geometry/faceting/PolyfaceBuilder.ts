import { BSpline2dNd } from "#geometry/bspline/BSpline2dNd.ts";
import { ConstructCurveBetweenCurves } from "#geometry/curves/ConstructCurveBetweenCurves.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Segment1d } from "#geometry/foundation/Segment1d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "#geometry/mesh/PolyfaceBuilderBase.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { listChains, StrokedChain } from "#geometry/solids/StrokedChain.ts";
import { SweepContour } from "#geometry/solids/SweepContour.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import type { UVSurface } from "#geometry/solids/UVSurface.ts";
import { FacetWriter } from "./FacetWriter.ts";
import { facetPipe } from "./facetPipe.ts";
import { addGrid, facetBox, facetBSplineSurface, facetCone, facetSphere, facetTorusPipe } from "./facetSurfaces.ts";
import { addStripBetween, facetLinearSweep, facetRotationalSweep, facetRuledSweep } from "./facetSweeps.ts";

/**
 * Turns geometry of all kinds into one mesh. The options say how finely, and what facets carry besides points.
 *
 * Facets of closed solids face outwards and share their points, so the mesh has no seams. Each side and each cap is a face
 * of its own.
 */
export class PolyfaceBuilder extends PolyfaceBuilderBase {
  /** A builder with an empty mesh. Keeps the options themselves; without them, facets have points only. */
  static override create(options?: StrokeOptions): PolyfaceBuilder {
    return new PolyfaceBuilder(options);
  }

  private write(addFacets: (writer: FacetWriter) => void): void {
    const writer = new FacetWriter(this.polyface, this.options, this.isReversed);
    addFacets(writer);
    writer.flush();
  }

  /** Adds the facets of a solid, a surface, a mesh or a planar region. False for geometry that has none. */
  addGeometryQuery(geometry: GeometryQuery): boolean {
    const countBefore = this.polyface.facetCount;
    if (geometry instanceof Box) this.addBox(geometry);
    else if (geometry instanceof Cone) this.addCone(geometry);
    else if (geometry instanceof Sphere) this.addSphere(geometry);
    else if (geometry instanceof TorusPipe) this.addTorusPipe(geometry);
    else if (geometry instanceof LinearSweep) this.addLinearSweep(geometry);
    else if (geometry instanceof RotationalSweep) this.addRotationalSweep(geometry);
    else if (geometry instanceof RuledSweep) this.addRuledSweep(geometry);
    else if (geometry instanceof BSpline2dNd) this.write((writer) => facetBSplineSurface(writer, geometry));
    else if (geometry instanceof IndexedPolyface) this.addIndexedPolyface(geometry, false);
    else if (geometry instanceof CurveCollection) this.addRegion(geometry);
    return this.polyface.facetCount > countBefore;
  }

  private addRegion(region: CurveCollection): void {
    if (!region.isAnyRegion()) return;
    SweepContour.createForLinearSweep(region)?.emitFacets(this, false);
    this.endFace();
  }

  // Solids

  addBox(box: Box): void {
    this.write((writer) => facetBox(writer, box));
  }

  addCone(cone: Cone): void {
    this.write((writer) => facetCone(writer, cone));
  }

  /** @param strokeCount how many facets go once round, made even; by default the options decide */
  addSphere(sphere: Sphere, strokeCount?: number): void {
    this.write((writer) => facetSphere(writer, sphere, strokeCount));
  }

  addTorusPipe(torus: TorusPipe): void {
    this.write((writer) => facetTorusPipe(writer, torus));
  }

  addLinearSweep(surface: LinearSweep): void {
    this.write((writer) => facetLinearSweep(writer, surface));
  }

  addRotationalSweep(surface: RotationalSweep): void {
    this.write((writer) => facetRotationalSweep(writer, surface));
  }

  /** Contours that differ in their number of curves are joined by triangles. */
  addRuledSweep(surface: RuledSweep): void {
    this.write((writer) =>
      facetRuledSweep(writer, surface, (start, end) =>
        this.addGreedyTriangulationBetweenLineStrings(start.getClosedPoints(), end.getClosedPoints()),
      ),
    );
  }

  /** Adds a pipe around a curve. Pieces of the pipe are cut off where they meet. */
  addMiteredPipes(centerline: CurvePrimitive | CurveChain, pipeRadius: number): void {
    const chain = centerline instanceof CurvePrimitive ? Path.create(centerline) : centerline;
    this.write((writer) => facetPipe(writer, StrokedChain.create(chain, this.options), pipeRadius));
  }

  // Surfaces

  /**
   * Adds a grid of facets over a surface, whose outside is where the cross product of its derivatives along u and v points.
   * @param uMap the parameters at the start and the end of u
   */
  addUVGridBody(surface: UVSurface, numU: number, numV: number, uMap: Segment1d, vMap: Segment1d): void {
    this.write((writer) => addGrid(writer, surface, numU, numV, uMap, vMap));
  }

  /** Adds the triangles of a polygon that is known to be convex. */
  addTrianglesInUncheckedConvexPolygon(polygon: LineString3d, reverse: boolean): void {
    const count = polygon.numPoints() - (polygon.isPhysicallyClosedCurve() ? 1 : 0);
    if (count < 3) return;
    if (reverse) this.toggleReversedFacetFlag();
    const indices = Array.from({ length: count }, (_, i) => this.findOrAddPointInLineStringUnchecked(polygon, i));
    for (let i = 2; i < count; i++) this.addIndexedTrianglePointIndexes(indices[0], indices[i - 1], indices[i]);
    if (reverse) this.toggleReversedFacetFlag();
  }

  // Strips between sections that are stroked already: line strings, or chains and regions of them

  /** Adds the strips between two sections with the same structure. Parts that differ in structure are left out. */
  addBetweenStrokeSetPair(dataA: AnyCurve, vA: number, dataB: AnyCurve, vB: number): void {
    if (dataA instanceof LineString3d && dataB instanceof LineString3d) {
      this.write((writer) => addStripBetween(writer, dataA, vA, dataB, vB));
      return;
    }
    const haveSameStructure =
      (dataA instanceof ParityRegion && dataB instanceof ParityRegion) ||
      (dataA instanceof CurveChain && dataB instanceof CurveChain);
    if (!haveSameStructure || dataA.children.length !== dataB.children.length) return;
    for (const [i, child] of dataA.children.entries()) this.addBetweenStrokeSetPair(child, vA, dataB.children[i], vB);
  }

  /** Like `addBetweenStrokeSetPair`, with `numVEdge` rows of facets. */
  addBetweenStrokeSetsWithRuledNormals(stroke0: AnyCurve, stroke1: AnyCurve, numVEdge: number): void {
    let last = stroke0;
    for (let i = 1; i <= numVEdge; i++) {
      const v = i / numVEdge;
      const next = i < numVEdge ? ConstructCurveBetweenCurves.interpolateBetween(stroke0, v, stroke1) : stroke1;
      if (!next) return;
      this.addBetweenStrokeSetPair(last, (i - 1) / numVEdge, next, v);
      last = next;
    }
  }

  /** Adds the strips between two places of the same section. */
  addBetweenRotatedStrokeSets(
    stroke0: AnyCurve,
    transformA: Transform,
    vA: number,
    transformB: Transform,
    vB: number,
  ): void {
    const strokeA = stroke0.cloneTransformed(transformA) as AnyCurve | undefined;
    const strokeB = stroke0.cloneTransformed(transformB) as AnyCurve | undefined;
    if (strokeA && strokeB) this.addBetweenStrokeSetPair(strokeA, vA, strokeB, vB);
  }

  /** Adds a quad for each segment of the line strings in a contour, with points only. Other curves are left out. */
  addLinearSweepLineStringsXYZOnly(contour: AnyCurve, vector: XYAndZ): void {
    if (contour instanceof CurveChain) {
      for (const child of contour.children) this.addLinearSweepLineStringsXYZOnly(child, vector);
    }
    if (!(contour instanceof LineString3d)) return;
    let lastStart = -1;
    let lastEnd = -1;
    for (const point of contour.packedPoints) {
      const start = this.addPoint(point);
      const end = this.addPointXYZ(point.x + vector.x, point.y + vector.y, point.z + vector.z);
      if (lastStart >= 0) this.addIndexedQuadPointIndexes(lastStart, start, lastEnd, end);
      lastStart = start;
      lastEnd = end;
    }
  }

  /** Computes the stroke counts of all curves, for curves that keep them. Facets don't depend on it. */
  applyStrokeCountsToCurvePrimitives(data: AnyCurve): void {
    for (const chain of listChains(data).flat()) {
      for (const curve of chain.children) curve.computeStrokeCountForOptions(this.options);
    }
  }
}
