/*
 * Divides one large reality tile into boxes that are all drawn from the same loaded graphic.
 * Readiness and graphics are those of the whole tile; a part adds its fractions of the box, its
 * own reprojection and a clip. `divide` makes parts from a tile or, through `_loadChildren`, from
 * another part, and the tree moves these before it hands them over as children. For drawing, the
 * graphic of the whole goes into a branch with the part's movement and clip, which is kept until
 * that graphic or the tree's location changes.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { ClipPlaneLike } from "#frontend/render/RenderClipVolume.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { RealityTile } from "./RealityTile.ts";

/** From 0 to 1 along each side of the whole tile's box. */
type Fractions = readonly [x: number, y: number, z: number];

/**
 * A stretch of a large tile, with the graphic of that tile. Each part is moved to the model's projection by itself, since
 * one movement of the whole would leave its ends in the wrong place.
 */
export class RealityTilePart extends RealityTile {
  /**
   * Never a part itself: `divide` passes on the whole of a part, however deep the division goes.
   */
  private readonly whole: RealityTile;
  /** The corners of the whole tile, before it was moved. */
  private readonly wholeCorners: readonly Point3d[];
  /**
   * Fractions of the whole tile, not of the parent part, so a part of a part is still measured
   * from the original corners.
   */
  private readonly low: Fractions;
  private readonly high: Fractions;
  /**
   * The branch made last, with what it was made from. The graphic may be absent if the render
   * system gave none, and that result is kept too.
   */
  private partGraphic:
    | { readonly source: RenderGraphic; readonly location: Transform; readonly graphic?: RenderGraphic }
    | undefined;

  private constructor(
    parent: RealityTile,
    whole: RealityTile,
    wholeCorners: readonly Point3d[],
    low: Fractions,
    high: Fractions,
  ) {
    const rangeCorners = getPartCorners(wholeCorners, low, high);
    // The fractions in the id keep the parts of one tile apart: the lower x half of a tile `r`
    // becomes `r 0,0,0 0.5,1,1`.
    super(
      {
        ...{ parent, rangeCorners, maximumSize: whole.maximumSize, geometricError: whole.geometricError },
        contentId: `${whole.contentId} ${low} ${high}`,
        range: Range3d.createArray(rangeCorners),
        additiveRefinement: true,
      },
      parent.tree,
    );
    this.whole = whole;
    this.wholeCorners = wholeCorners;
    this.low = low;
    this.high = high;
    // Ends the division. A part that is not a leaf can be asked for children and then divides
    // itself again.
    if (!this.wantsAdditiveRefinementStepchildren()) this._isLeaf = true;
  }

  /** Divides a tile, or a part of one, along its longer sides. */
  static divide(tile: RealityTile): RealityTilePart[] {
    const whole = tile instanceof RealityTilePart ? tile.whole : tile;
    const corners = tile instanceof RealityTilePart ? tile.wholeCorners : tile.getOriginalCorners();
    if (!corners) return [];
    const low: Fractions = tile instanceof RealityTilePart ? tile.low : [0, 0, 0];
    const high: Fractions = tile instanceof RealityTilePart ? tile.high : [1, 1, 1];
    const lengths = [1, 2, 4].map((corner, axis) => corners[0].distance(corners[corner]) * (high[axis] - low[axis]));
    // A side is halved if it is longer than half the longest one. A box of 20000 by 20000 by 1 is
    // halved along x and y, but not along z.
    const isDivided = lengths.map((length) => length > Math.max(...lengths) / 2);
    const parts: RealityTilePart[] = [];
    for (let octant = 0; octant < 8; octant++) {
      const isUpper = [0, 1, 2].map((axis) => ((octant >> axis) & 1) === 1);
      // An upper half exists just along divided sides. For the flat box above, octants 0 to 3 give
      // four parts and 4 to 7 are skipped, as they ask for an upper half in z.
      if (isUpper.some((upper, axis) => upper && !isDivided[axis])) continue;
      const middle = (axis: number) => (low[axis] + high[axis]) / 2;
      const lowOf = (axis: number) => (isUpper[axis] ? middle(axis) : low[axis]);
      const highOf = (axis: number) => (isUpper[axis] || !isDivided[axis] ? high[axis] : middle(axis));
      const [partLow, partHigh]: [Fractions, Fractions] = [
        [lowOf(0), lowOf(1), lowOf(2)],
        [highOf(0), highOf(1), highOf(2)],
      ];
      parts.push(new RealityTilePart(tile, whole, corners, partLow, partHigh));
    }
    return parts;
  }

  override get loadableTile(): RealityTile {
    return this.whole;
  }

  override get isReady(): boolean {
    return this.whole.isReady;
  }

  override get isNotFound(): boolean {
    return this.whole.isNotFound;
  }

  override get hasGraphics(): boolean {
    return this.whole.hasGraphics;
  }

  protected override _loadChildren(
    resolve: (children: Tile[] | undefined) => void,
    reject: (error: Error) => void,
  ): void {
    // Children come from the geometry of the box, without the loader. The tree gets a copy of the
    // list, so `stepchildren` does not share its array with whoever receives the children.
    this.stepchildren = RealityTilePart.divide(this);
    this.tree.reprojectAndResolveChildren(this, [...this.stepchildren], resolve).catch(reject);
  }

  /** The whole tile has the geometry. */
  override collectTileGeometry(): void {}

  override drawGraphics(args: TileDrawArgs): void {
    const graphic = this.findGraphic(args.location);
    if (graphic) args.graphics.add(graphic);
    const rangeGraphic = this.getRangeGraphic(args.context);
    if (rangeGraphic) args.graphics.add(rangeGraphic);
  }

  override disposeContents(): void {
    this.disposePartGraphic();
    super.disposeContents();
  }

  /** @param location of the tree in the world, where clips are */
  private findGraphic(location: Transform): RenderGraphic | undefined {
    const source = this.whole.graphic;
    if (!source) return undefined;
    // Drawing asks for the graphic again and again, so the branch is made anew just for another
    // source graphic or another tree location, to which the clip is bound.
    if (this.partGraphic?.source !== source || !this.partGraphic.location.isAlmostEqual(location)) {
      this.disposePartGraphic();
      const branch = new GraphicBranch(false);
      branch.add(source);
      const { renderSystem } = AppServices;
      const clipVolume = renderSystem.createClipVolume(this.createClip(location));
      const graphic = renderSystem.createGraphicBranch(branch, this.reprojection, { clipVolume });
      // The location is cloned, since a later change to the caller's transform would otherwise
      // change the remembered one too and go unnoticed.
      this.partGraphic = { source, location: location.clone(), graphic };
    }
    return this.partGraphic?.graphic;
  }

  private disposePartGraphic(): void {
    this.partGraphic?.graphic?.dispose();
    this.partGraphic = undefined;
  }

  /** Cuts off what the other parts show. Nothing is cut at the sides of the whole tile, over which its content may reach. */
  private createClip(location: Transform) {
    const corners = location
      .multiplyTransformTransform(this.reprojection)
      .multiplyPoint3dArray(getPartCorners(this.wholeCorners, this.low, this.high));
    const planes: ClipPlaneLike[] = [];
    for (const axis of [0, 1, 2]) {
      // Indices of the corners at the ends of the two other sides. For axis 0 these are 2 and 4,
      // the ends of y and z, whose cross product is perpendicular to the side that is cut.
      const [along, across] = [1 << ((axis + 1) % 3), 1 << ((axis + 2) % 3)];
      const inward = corners[0].vectorTo(corners[1 << axis]);
      const normal = corners[0].vectorTo(corners[along]).unitCrossProduct(corners[0].vectorTo(corners[across]));
      if (!normal) continue;
      // The cross product may point either way, depending on how the box is turned or mirrored. It
      // has to point into the part, as the planes below keep what lies on that side.
      if (normal.dotProduct(inward) < 0) normal.scaleInPlace(-1);
      const add = (isLow: boolean) => {
        const inwardNormalRef = isLow ? normal : normal.negate();
        const point = corners[isLow ? 0 : 1 << axis];
        planes.push({ inwardNormalRef, distance: inwardNormalRef.dotProductXYZ(point.x, point.y, point.z) });
      };
      // A plane is needed just where another part adjoins. With x from 0 to 0.5, there is one at
      // 0.5 and none at 0.
      if (this.low[axis] > 0) add(true);
      if (this.high[axis] < 1) add(false);
    }
    const union = { convexSets: [{ planes }] };
    return { isValid: planes.length > 0, clips: [{ fetchClipPlanesRef: () => union }] };
  }
}

/** Corners have the order of `Npc`: x changes first, then y, then z. */
function getPartCorners(corners: readonly Point3d[], low: Fractions, high: Fractions): Point3d[] {
  // Corners 0, 1, 2 and 4 suffice, because the box is taken to have parallel sides. It may still
  // be turned or skewed.
  const [origin, endX, endY, , endZ] = corners;
  const [x, y, z] = [origin.vectorTo(endX), origin.vectorTo(endY), origin.vectorTo(endZ)];
  return Array.from({ length: 8 }, (_, corner) => {
    // Bit 0 of the corner number chooses the end in x, bit 1 in y and bit 2 in z. Corner 5 is thus
    // high in x, low in y and high in z.
    const at = (axis: number) => ((corner >> axis) & 1 ? high : low)[axis];
    return Point3d.createFrom(origin.plus3Scaled(x, at(0), y, at(1), z, at(2)));
  });
}
