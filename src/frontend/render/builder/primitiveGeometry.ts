/*
 * Holds placed geometry and turns it into facets or strokes when asked. Each constructor moves its
 * geometry into the graphic's coordinates first and measures the range from the result, so the
 * later calls need only the stroke options. The base class answers `undefined` to both questions,
 * and a subclass overrides those it can answer. A loop can answer both, depending on the edge type
 * of its display parameters.
 */
import type { AnalysisStyleDisplacement } from "#common/display/AnalysisStyle.ts";
import type { DisplayParams } from "#common/render/mesh/DisplayParams.ts";
import { RegionEdgeType } from "#common/render/mesh/DisplayParams.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { buildAverageNormals } from "#geometry/mesh/buildAverageNormals.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";

/** Facets, ready for a mesh. */
export interface PolyfacePrimitive {
  readonly polyface: IndexedPolyface;
  readonly displayEdges: boolean;
  readonly isPlanar: boolean;
}

/** Lines, or points that are drawn as dots. */
export interface StrokesPrimitive {
  readonly strokes: readonly (readonly Point3d[])[];
  readonly isDisjoint: boolean;
  readonly isPlanar: boolean;
}

/** A piece of geometry that a graphic is made from, in the graphic's coordinates. */
export abstract class PrimitiveGeometry {
  readonly displayParams: DisplayParams;
  readonly tileRange: Range3d;

  protected constructor(displayParams: DisplayParams, tileRange: Range3d) {
    this.displayParams = displayParams;
    this.tileRange = tileRange;
  }

  /**
   * `undefined` means that the geometry has no facets to give, which isn't an error.
   */
  getPolyfaces(_options: StrokeOptions): PolyfacePrimitive | undefined {
    return undefined;
  }

  getStrokes(_options: StrokeOptions): StrokesPrimitive | undefined {
    return undefined;
  }
}

/** A line, or points that are drawn as dots. */
export class PrimitiveLineStringGeometry extends PrimitiveGeometry {
  private readonly points: readonly Point3d[];
  private readonly isDisjoint: boolean;

  constructor(points: readonly Point3d[], displayParams: DisplayParams, placement: Transform, isDisjoint = false) {
    // The points are placed before `super`, because the base class takes the range of the placed
    // points and `this` can't be used until then.
    const placed = placement.multiplyPoint3dArray(points);
    super(displayParams, Range3d.createArray(placed));
    this.points = placed;
    this.isDisjoint = isDisjoint;
  }

  override getStrokes(): StrokesPrimitive {
    return { strokes: [this.points], isDisjoint: this.isDisjoint, isPlanar: false };
  }
}

/** An open chain of curves. */
export class PrimitivePathGeometry extends PrimitiveGeometry {
  private readonly path: Path;

  constructor(path: Path, displayParams: DisplayParams, placement: Transform) {
    const placed = path.cloneTransformed(placement) ?? path;
    super(displayParams, getRange(placed));
    this.path = placed as Path;
  }

  override getStrokes(options: StrokeOptions): StrokesPrimitive | undefined {
    // Curves become points only here, so the same path can be stroked again with other options.
    const points = this.path.getPackedStrokes(options)?.getPoint3dArray();
    return points && { strokes: [points], isDisjoint: false, isPlanar: false };
  }
}

/** A filled region. */
export class PrimitiveLoopGeometry extends PrimitiveGeometry {
  private readonly loop: Loop;

  constructor(loop: Loop, displayParams: DisplayParams, placement: Transform) {
    const placed = loop.cloneTransformed(placement) ?? loop;
    super(displayParams, getRange(placed));
    this.loop = placed;
  }

  override getPolyfaces(options: StrokeOptions): PolyfacePrimitive | undefined {
    const polyface = createFacets(this.loop, options);
    // The region edge type decides who supplies the border. With `Default` the facets show their
    // own edges; with `Outline` they don't, and `getStrokes` returns the border as a line instead;
    // with any other value there is neither. Change both methods together, or the border could be
    // drawn twice or not at all.
    const displayEdges = this.displayParams.regionEdgeType === RegionEdgeType.Default;
    return polyface && { polyface, displayEdges, isPlanar: true };
  }

  override getStrokes(options: StrokeOptions): StrokesPrimitive | undefined {
    if (this.displayParams.regionEdgeType !== RegionEdgeType.Outline) return undefined;
    const points = this.loop.getPackedStrokes(options)?.getPoint3dArray();
    return points && { strokes: [points], isDisjoint: false, isPlanar: true };
  }
}

/** Facets as they were given. */
export class PrimitivePolyfaceGeometry extends PrimitiveGeometry {
  private readonly polyface: IndexedPolyface;

  /** `displacement`: how far an analysis style moves the vertices. */
  constructor(
    polyface: IndexedPolyface,
    displayParams: DisplayParams,
    placement: Transform,
    displacement?: AnalysisStyleDisplacement,
  ) {
    // With an identity placement this is the caller's own polyface, not a copy, so nothing in this
    // class may modify it.
    const placed = placement.isIdentity ? polyface : (polyface.cloneTransformed(placement) ?? polyface);
    const range = getRange(placed);
    // The range has to hold the vertices where the displacement takes them too. It grows by the
    // same amount on all sides, as the direction of the moves isn't looked at.
    if (displacement) range.expandInPlace(findGreatestMove(placed, displacement));
    super(displayParams, range);
    this.polyface = placed;
  }

  override getPolyfaces({ needNormals }: StrokeOptions): PolyfacePrimitive {
    let { polyface } = this;
    // Normals that came with the polyface are kept. Missing ones are built on a clone, since the
    // polyface may belong to the caller; the clone isn't stored, so each such call builds them
    // again.
    if (needNormals && !polyface.data.normal) {
      polyface = polyface.clone();
      buildAverageNormals(polyface);
    }
    return { polyface, displayEdges: true, isPlanar: false };
  }
}

/** A body given by its exact shape. */
export class SolidPrimitiveGeometry extends PrimitiveGeometry {
  private readonly solid: SolidPrimitive;

  constructor(solid: SolidPrimitive, displayParams: DisplayParams, placement: Transform) {
    // As with facets, an identity placement keeps the caller's object itself.
    const placed = placement.isIdentity ? solid : (solid.cloneTransformed(placement) ?? solid);
    super(displayParams, getRange(placed));
    this.solid = placed;
  }

  override getPolyfaces(options: StrokeOptions): PolyfacePrimitive | undefined {
    const polyface = createFacets(this.solid, options);
    return polyface && { polyface, displayEdges: true, isPlanar: false };
  }
}

function createFacets(geometry: GeometryQuery, options: StrokeOptions): IndexedPolyface | undefined {
  // Each call gets its own builder, so facets of different geometry or options never mix. When the
  // builder doesn't accept the geometry, there are no facets.
  const builder = PolyfaceBuilder.create(options);
  return builder.addGeometryQuery(geometry) ? builder.claimPolyface() : undefined;
}

/**
 * Returns the largest absolute value in all the data of the named channel, times the size of the
 * scale: values of -3 and 2 with a scale of -2 give 6. Without auxiliary data or a channel of that
 * name the result is 0, which leaves the range as it was.
 */
function findGreatestMove({ data }: IndexedPolyface, { channelName, scale }: AnalysisStyleDisplacement): number {
  const channel = data.auxData?.channels.find(({ name }) => name === channelName);
  let greatest = 0;
  for (const { values } of channel?.data ?? [])
    for (const value of values) greatest = Math.max(greatest, Math.abs(value));
  return greatest * Math.abs(scale);
}

function getRange(geometry: { extendRange(range: Range3d): void }): Range3d {
  // Starts from a null range, so that the result covers the geometry alone and not the origin as
  // well.
  const range = Range3d.createNull();
  geometry.extendRange(range);
  return range;
}
