import { Frustum } from "#common/frustum/Frustum.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { GraphicBuilder } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { Tile, type TileParams, type TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileGeometryCollector } from "#frontend/tiles/TileGeometryCollector.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { RealityTileContent, RealityTileGeometry } from "./RealityTileLoader.ts";
import type { RealityTileTree } from "./RealityTileTree.ts";
import type { TraversalDetails } from "./TraversalDetails.ts";

export interface RealityTileParams extends TileParams {
  /** From the coordinates of the range to those of the tree. */
  readonly transformToRoot?: Transform;
  /** Whether children add to what the tile shows, rather than replace it. The parent's if not given. */
  readonly additiveRefinement?: boolean;
  /** Whether the tile represents its children though it has nothing to draw. */
  readonly noContentButTerminateOnSelection?: boolean;
  /** The corners of an oriented box, in the order of `Npc`. */
  readonly rangeCorners?: readonly Point3d[];
  /** How far the content is from the truth, in metres. */
  readonly geometricError?: number;
  readonly contentUrl?: string;
}

/** The ends of a flat tile that is this large, in metres, lie half a metre over the round earth. */
const additiveRefinementThreshold = 5000;
/** Divided so often, a tile as large as the earth is small enough. */
const additiveRefinementDepthLimit = 20;

/** A tile of reality data: a photographed surface, terrain, a map. */
export class RealityTile extends Tile {
  declare readonly tree: RealityTileTree;
  readonly additiveRefinement: boolean | undefined;
  readonly noContentButTerminateOnSelection: boolean;
  readonly contentUrl: string | undefined;
  rangeCorners: Point3d[] | undefined;
  readonly geometricError: number | undefined;
  private reprojectionTransform: Transform | undefined;
  private reprojectedGraphic: RenderGraphic | undefined;
  private _geometry: RealityTileGeometry | undefined;
  /** The children that show this tile's own content. */
  protected stepchildren: readonly RealityTile[] = [];

  constructor(params: RealityTileParams, tree: RealityTileTree) {
    const { transformToRoot: toRoot } = params;
    const range = toRoot ? toRoot.multiplyRange(params.range) : params.range;
    const contentRange =
      toRoot && params.contentRange ? toRoot.multiplyRange(params.contentRange) : params.contentRange;
    super({ ...params, range, contentRange }, tree);
    const parent = params.parent instanceof RealityTile ? params.parent : undefined;
    this.additiveRefinement = params.additiveRefinement ?? parent?.additiveRefinement;
    this.noContentButTerminateOnSelection = params.noContentButTerminateOnSelection === true;
    this.geometricError = params.geometricError;
    this.contentUrl = params.contentUrl;
    const corners = params.rangeCorners;
    this.rangeCorners = corners && (toRoot ? toRoot.multiplyPoint3dArray(corners) : [...corners]);
  }

  get realityRoot(): RealityTileTree {
    return this.tree;
  }

  get realityParent(): RealityTile | undefined {
    return this.parent instanceof RealityTile ? this.parent : undefined;
  }

  get realityChildren(): readonly RealityTile[] | undefined {
    return this._children as RealityTile[] | undefined;
  }

  /** The triangles of the content, if the loader keeps them. */
  get geometry(): RealityTileGeometry | undefined {
    return this._geometry;
  }

  /** The tile whose content is shown for this one. */
  get loadableTile(): RealityTile {
    return this;
  }

  private get anyChildNotFound(): boolean {
    return this.realityChildren?.some((child) => child.isNotFound) === true;
  }

  override get channel(): TileRequestChannel {
    return this.tree.loader.getRequestChannel(this);
  }

  override requestContent(isCanceled: () => boolean): Promise<TileResponse> {
    return this.tree.loader.requestTileContent(this, isCanceled);
  }

  override readContent(
    response: NonNullable<TileResponse>,
    system: RenderSystem,
    isCanceled?: () => boolean,
  ): Promise<RealityTileContent> {
    return this.tree.loader.loadTileContent(this, response, system, isCanceled);
  }

  override setContent(content: RealityTileContent): void {
    super.setContent(content);
    this._geometry = content.geometry;
  }

  override disposeContents(): void {
    this.disposeReprojectedGraphic();
    this._geometry = undefined;
    super.disposeContents();
  }

  // Children

  protected override _loadChildren(
    resolve: (children: Tile[] | undefined) => void,
    reject: (error: Error) => void,
  ): void {
    const { tree } = this;
    tree.loader
      .loadChildren(this)
      .then((children = []) => {
        this.stepchildren = this.wantsAdditiveRefinementStepchildren() ? tree.divideTile(this) : [];
        return tree.reprojectAndResolveChildren(this, [...children, ...this.stepchildren], resolve);
      })
      .catch(reject);
  }

  /**
   * Whether the tile has children that show its own content part by part. That takes a tile that stays when its other
   * children are drawn, and is too large to be moved to the model's projection as a whole.
   */
  wantsAdditiveRefinementStepchildren(): boolean {
    const { rangeCorners: corners, depth } = this;
    const diagonal = corners ? corners[0].distance(corners[3]) : 0;
    if (!this.additiveRefinement || !this.isDisplayable || diagonal <= additiveRefinementThreshold) return false;
    return depth < additiveRefinementDepthLimit && this.tree.doReprojectChildren(this);
  }

  /** Returns the corners before the tile was moved to the model's projection. */
  getOriginalCorners(): Point3d[] | undefined {
    return this.rangeCorners && this.reprojection.multiplyInversePoint3dArray(this.rangeCorners);
  }

  /** From where a plane earth has the tile to where the model's projection does. */
  protected get reprojection(): Transform {
    return this.reprojectionTransform ?? Transform.createIdentity();
  }

  /** Moves the tile from where a plane earth has it to where the model's projection does. */
  reproject(transform: Transform): void {
    this.reprojectionTransform = transform;
    transform.multiplyRange(this.range, this.range);
    transform.multiplyPoint3d(this.boundingSphere.center, this.boundingSphere.center);
    if (this._contentRange) this._contentRange = transform.multiplyRange(this._contentRange);
    if (this.rangeCorners) this.rangeCorners = transform.multiplyPoint3dArray(this.rangeCorners);
  }

  // Choosing

  /**
   * Returns how fine the tile is for its size in the view: 1 or more if it is fine enough, below 1 if its children are
   * wanted, and a negative number if it isn't seen.
   */
  computeVisibilityFactor(args: TileDrawArgs): number {
    if (this.isEmpty) return -1;
    const box = Frustum.fromRange(this.range, scratchFrustum);
    if (this.rangeCorners) for (const [i, corner] of this.rangeCorners.entries()) box.points[i].setFrom(corner);
    if (this.isFrustumCulled(box, args, true, this.boundingSphere)) return -1;
    if (this._maximumSize === 0) return 0;
    if (this.isLeaf) return this.hasContentRange && this.isContentCulled(args) ? -1 : 1;
    if (this.geometricError === undefined) return this._maximumSize / args.getPixelSize(this);
    const metresPerPixel = args.computePixelSizeInMetersAtClosestPoint(
      args.getTileCenter(this),
      args.getTileRadius(this),
    );
    return args.maximumScreenSpaceError / (this.geometricError / metresPerPixel);
  }

  /** Adds the tiles to draw for this one to `details`, and asks for those that are missing. */
  selectRealityTiles(context: SceneContext, args: TileDrawArgs, details: TraversalDetails): void {
    const factor = this.computeVisibilityFactor(args);
    if (factor < 0) return;
    args.markUsed(this);
    const isFineEnough = factor >= 1 && (this.isDisplayable || this.noContentButTerminateOnSelection);
    if (isFineEnough || this.isLeaf || this.anyChildNotFound) {
      this.selectSelf(args, details);
      return;
    }
    this.selectRealityChildren(context, args, details);
    if (!this.isDisplayable) return;
    if (this.additiveRefinement) {
      if (!this.children || this.stepchildren.length === 0) this.selectSelf(args, details);
    } else if (details.shouldSelectParent && this.isReady) {
      details.queuedChildren = [this];
      details.shouldSelectParent = false;
      details.childrenSelected = true;
    } else if (details.shouldSelectParent) {
      // Something coarse soon is better than something fine later.
      args.insertMissing(this.loadableTile);
    }
  }

  private selectSelf(args: TileDrawArgs, details: TraversalDetails): void {
    details.childrenSelected = true;
    args.markSelected(this);
    if (this.isReady) {
      details.queuedChildren.push(this);
      return;
    }
    args.insertMissing(this.loadableTile);
    // Finer tiles that are still there from before stand in for this one.
    const substitutes: RealityTile[] = [];
    if (this.getLoadedRealityChildren(args, substitutes)) details.queuedChildren.push(...substitutes);
    else details.shouldSelectParent = true;
  }

  selectRealityChildren(context: SceneContext, args: TileDrawArgs, details: TraversalDetails): void {
    if (this.loadChildren() === TileTreeLoadStatus.Loading) {
      args.markChildrenLoading();
      details.shouldSelectParent = true;
      return;
    }
    if (!this.realityChildren) return;
    const children = this.tree.getTraversalChildren(this.depth);
    children.initialize();
    for (const [index, child] of this.realityChildren.entries()) {
      child.selectRealityTiles(context, args, children.getChildDetail(index));
    }
    children.combine(details);
  }

  /** Collects loaded tiles that cover this one; returns false if something is missing. */
  getLoadedRealityChildren(args: TileDrawArgs, loaded: RealityTile[]): boolean {
    if (this.childrenLoadStatus !== TileTreeLoadStatus.Loaded || !this.realityChildren) return false;
    for (const child of this.realityChildren) {
      if (child.isReady && child.computeVisibilityFactor(args) > 0) loaded.push(child);
      else if (!child.getLoadedRealityChildren(args, loaded)) return false;
    }
    return true;
  }

  // Loading ahead of need

  preloadRealityTilesAtDepth(depth: number, context: SceneContext, args: TileDrawArgs): void {
    if (this.depth === depth) {
      context.preload(this);
      return;
    }
    this.loadChildren();
    for (const child of this.realityChildren ?? []) child.preloadRealityTilesAtDepth(depth, context, args);
  }

  /** Loads the neighbours of what is drawn, so that a view that turns finds them. Returns whether the tile is protected. */
  preloadProtectedTiles(args: TileDrawArgs, context: SceneContext): boolean {
    const children = this.additiveRefinement ? [] : (this.realityChildren ?? []);
    let hasProtectedChild = false;
    for (const child of children) if (child.preloadProtectedTiles(args, context)) hasProtectedChild = true;
    if (hasProtectedChild) {
      for (const child of children) if (child.isDisplayable && !child.isReady) context.preload(child.loadableTile);
      return true;
    }
    if (!this.parent) {
      context.preload(this.loadableTile);
      return true;
    }
    return context.selected.has(this);
  }

  // Freeing

  /**
   * Frees the content of tiles that were not used since the time given.
   * @param useProtectedTiles Whether to keep what covers holes while a view moves.
   */
  purgeContents(olderThan: QoTimePoint, useProtectedTiles: boolean): void {
    const tiles = new Set<RealityTile>();
    if (useProtectedTiles && !this.additiveRefinement) this.getTilesToPurge(olderThan, tiles);
    else this.getTilesToPurgeWithoutProtection(olderThan, tiles);
    for (const tile of tiles) tile.disposeContents();
  }

  /** Returns whether the tile is protected: it is used, or one below it. */
  private getTilesToPurge(olderThan: QoTimePoint, tiles: Set<RealityTile>): boolean {
    const children = this.realityChildren ?? [];
    let hasProtectedChild = false;
    for (const child of children) if (child.getTilesToPurge(olderThan, tiles)) hasProtectedChild = true;
    if (hasProtectedChild) {
      for (const child of children) child.removeFirstDisplayable(tiles);
      return true;
    }
    const isInUse = this.usageMarker.getIsTileInUse();
    if (!isInUse && this.usageMarker.isTimestampExpired(olderThan)) tiles.add(this);
    return isInUse;
  }

  private removeFirstDisplayable(tiles: Set<RealityTile>): void {
    if (this.isDisplayable) tiles.delete(this);
    else for (const child of this.realityChildren ?? []) child.removeFirstDisplayable(tiles);
  }

  private getTilesToPurgeWithoutProtection(olderThan: QoTimePoint, tiles: Set<RealityTile>): void {
    for (const child of this.realityChildren ?? []) child.getTilesToPurgeWithoutProtection(olderThan, tiles);
    if (this.usageMarker.isExpired(olderThan)) tiles.add(this);
  }

  // Drawing

  override produceGraphics(): RenderGraphic | undefined {
    if (!this.reprojectionTransform || !this._graphic) return super.produceGraphics();
    if (!this.reprojectedGraphic) {
      const branch = new GraphicBranch(false);
      branch.add(this._graphic);
      this.reprojectedGraphic = AppServices.renderSystem.createBranch(branch, this.reprojectionTransform);
    }
    return this.reprojectedGraphic;
  }

  protected disposeReprojectedGraphic(): void {
    this.reprojectedGraphic?.dispose();
    this.reprojectedGraphic = undefined;
  }

  /** Adds the outline of the tile. */
  addBoundingGraphic(builder: GraphicBuilder, color: ColorDef): void {
    builder.setSymbology(color, color, 3);
    builder.addRangeBoxFromCorners(this.rangeCorners ?? this.range.corners());
  }

  override collectTileGeometry(collector: TileGeometryCollector): void {
    const verdict = collector.collectTile(this);
    if (verdict === "reject") return;
    if (verdict === "continue" && !this.isLeaf && !this.anyChildNotFound) {
      if (this.loadChildren() === TileTreeLoadStatus.Loading) collector.markLoading();
      else for (const child of this.realityChildren ?? []) child.collectTileGeometry(collector);
      if (!this.additiveRefinement) return;
    }
    if (!this.isReady) collector.addMissingTile(this.loadableTile);
    else collector.polyfaces.push(...(this.geometry?.polyfaces ?? []));
  }
}

/** Scratch space: each call overwrites it. */
const scratchFrustum = new Frustum();
