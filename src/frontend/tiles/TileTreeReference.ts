import { PlanarClipMaskPriority } from "#common/display/PlanarClipMaskSettings.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { TileTreeLoadStatus, type TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { EdgeDisplay } from "#frontend/render/RenderPlan.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { DisclosedTileTreeSet, TileTreeDiscloser } from "./DisclosedTileTreeSet.ts";
import type { SceneContext } from "./SceneContext.ts";
import { type TileDrawArgParams, TileDrawArgs } from "./TileDrawArgs.ts";
import type { TileGeometryCollector } from "./TileGeometryCollector.ts";
import type { TileTree } from "./TileTree.ts";

/** What a reference reads of the thing that the mouse is over. */
export interface TileHit {
  readonly modelId?: string;
  readonly sourceId: string;
  readonly varnix: object;
}

/** How one view draws one tile tree. Views hold references; the trees are shared by all views of a connection. */
export abstract class TileTreeReference implements TileTreeDiscloser {
  /** Loads the tree when it is first needed. */
  abstract get treeOwner(): TileTreeOwner<TileTree>;

  /** Adds the reference's tree, if it is loaded. */
  discloseTileTrees(trees: DisclosedTileTreeSet): void {
    const tree = this.treeOwner.tileTree;
    if (tree) trees.add(tree);
  }

  /** Selects the tiles that the view needs and adds them to its scene. Starts to load the tree if needed. */
  addToScene(context: SceneContext): void {
    const { treeOwner } = this;
    const tree = treeOwner.load();
    // A model that can't be drawn any more is missing: its old picture would be taken for the model as it is.
    const isMissing = tree ? tree.rootTile.isNotFound : treeOwner.loadStatus === TileTreeLoadStatus.NotFound;
    const standIn = isMissing ? undefined : this.findStandIn();
    if (standIn && !this.hasWantedTiles(context, tree)) {
      const params = this.createDrawArgParams(context, standIn);
      if (params) this.draw(new TileDrawArgs(params));
      return;
    }
    if (isMissing || tree?.rootTile.isReady) this.releaseStandIn();
    const args = this.createDrawArgs(context);
    if (args) this.draw(args);
  }

  /** Whether the tree can be drawn in all its detail. Asks for the tiles that it lacks. */
  private hasWantedTiles(context: SceneContext, tree: TileTree | undefined): boolean {
    if (!tree) return false;
    if (!tree.rootTile.isReady) {
      context.insertMissingTile(tree.rootTile);
      return false;
    }
    const params = this.createDrawArgParams(context, tree);
    if (!params) return false;
    const numMissing = context.missingTiles.size;
    tree.selectTiles(new TileDrawArgs(params));
    return context.missingTiles.size === numMissing;
  }

  /** Returns an older tree to draw until the right one has its tiles, so that nothing gets coarse or disappears meanwhile. */
  protected findStandIn(): TileTree | undefined {
    return this.treeOwner.predecessor;
  }

  /** Called when the right tree can be drawn, or is known to be missing. */
  protected releaseStandIn(): void {
    this.treeOwner.releasePredecessor();
  }

  draw(args: TileDrawArgs): void {
    args.tree.draw(args);
  }

  /** Returns what the tree needs to draw itself; `undefined` while it is not loaded. */
  createDrawArgs(context: SceneContext): TileDrawArgs | undefined {
    const params = this.createDrawArgParams(context);
    return params && new TileDrawArgs(params);
  }

  /** Returns what draw arguments are made of; `undefined` while the tree is not loaded. */
  createDrawArgParams(context: SceneContext, tree = this.treeOwner.load()): TileDrawArgParams | undefined {
    return (
      tree && {
        context,
        tree,
        now: QoTimePoint.now(),
        location: this.computeTransform(tree),
        viewFlagOverrides: { ...this.getViewFlagOverrides(tree), ...(!this.castsShadows && { shadows: false }) },
        clipVolume: this.getClipVolume(tree),
        parentsAndChildrenExclusive: tree.parentsAndChildrenExclusive,
        symbologyOverrides: this.getSymbologyOverrides(tree),
        appearanceProvider: this.getAppearanceProvider(tree),
        hiddenLineSettings: this.getHiddenLineSettings(tree),
        animationTransformNodeId: this.getAnimationTransformNodeId(tree),
        groupNodeId: this.getGroupNodeId(tree),
        transformFromVarnix: this.getTransformFromVarnix(),
      }
    );
  }

  /** Whether the tree is loaded, with what else the reference needs, or can't be loaded. */
  get isLoadingComplete(): boolean {
    switch (this.treeOwner.loadStatus) {
      case TileTreeLoadStatus.NotLoaded:
      case TileTreeLoadStatus.Loading:
        return false;
      case TileTreeLoadStatus.NotFound:
        return true;
      default:
        return this._isLoadingComplete;
    }
  }

  /** Whether everything apart from the tree is loaded. */
  protected get _isLoadingComplete(): boolean {
    return true;
  }

  /** Which clip masks hide the tree's content: those of references with a greater number. */
  get planarClipMaskPriority(): number {
    return PlanarClipMaskPriority.DesignModel;
  }

  get castsShadows(): boolean {
    return true;
  }

  /** Returns the transform from the coordinates of the tree to the world, as this reference shows it. */
  protected computeTransform(tree: TileTree): Transform {
    return tree.location.clone();
  }

  protected getViewFlagOverrides(tree: TileTree): ViewFlagOverrides {
    return tree.viewFlagOverrides;
  }

  protected getClipVolume(tree: TileTree): RenderClipVolume | undefined {
    return tree.clipVolume;
  }

  protected getSymbologyOverrides(_tree: TileTree): FeatureOverrides | undefined {
    return undefined;
  }

  protected getAppearanceProvider(_tree: TileTree): FeatureAppearanceProvider | undefined {
    return undefined;
  }

  protected getHiddenLineSettings(_tree: TileTree): EdgeDisplay | undefined {
    return undefined;
  }

  protected getAnimationTransformNodeId(_tree: TileTree): number | undefined {
    return undefined;
  }

  protected getGroupNodeId(_tree: TileTree): number | undefined {
    return undefined;
  }

  protected getTransformFromVarnix(): Transform | undefined {
    return undefined;
  }

  /** Whether `getToolTip` may return a text for the hit. */
  canSupplyToolTip(_hit: TileHit): boolean {
    return false;
  }

  /** Resolves to the tool tip for what the mouse is over; to `undefined` if the reference has none for it. */
  async getToolTip(_hit: TileHit): Promise<HTMLElement | string | undefined> {
    return undefined;
  }

  /** Returns `getToolTip`'s promise, or `undefined` at once if there can be no tool tip. */
  getToolTipPromise(hit: TileHit): Promise<HTMLElement | string | undefined> | undefined {
    return this.canSupplyToolTip(hit) ? this.getToolTip(hit) : undefined;
  }

  /** Adds to the table of copyright notes that a viewport shows. */
  async addAttributions(_cards: HTMLTableElement, _viewport: object): Promise<void> {}

  /** Adds decorations that belong to the tree. */
  decorate(_context: object): void {}

  /** Hands the collector the geometry of loaded tiles. */
  collectTileGeometry(_collector: TileGeometryCollector): void {}

  /** A body for `collectTileGeometry` of references whose trees keep geometry. */
  protected _collectTileGeometry(collector: TileGeometryCollector): void {
    const tree = this.treeOwner.load();
    if (tree) tree.collectTileGeometry(collector);
    else if (this.treeOwner.loadStatus === TileTreeLoadStatus.Loading) collector.markLoading();
  }

  /** Returns what the tree's content covers in the world; an empty range without content, or while the tree is not loaded. */
  computeWorldContentRange(): Range3d {
    const tree = this.treeOwner.tileTree;
    if (!tree) return Range3d.createNull();
    const range = tree.contentRange ?? tree.range;
    return range.isNull ? Range3d.createNull() : this.computeTransform(tree).multiplyRange(range);
  }

  /** Returns the measured point that is drawn at a place in the world; `undefined` for trees without such points. */
  findPointAt(place: XYAndZ): Point3d | undefined {
    const tree = this.treeOwner.tileTree;
    const location = tree && this.computeTransform(tree);
    const inTree = location?.multiplyInversePoint3d(place);
    const found = inTree && tree?.findPointAt(inTree);
    return found && location?.multiplyPoint3d(found);
  }

  /** Extends a range in the world by the content, for a view to fit around. */
  unionFitRange(range: Range3d): void {
    const contentRange = this.computeWorldContentRange();
    if (!contentRange.isNull) range.extendRange(contentRange);
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    this.treeOwner.tileTree?.collectStatistics(statistics);
  }
}

/** Adds tile tree references of its own to a viewport, for example from another connection. */
export interface TiledGraphicsProvider {
  forEachTileTreeRef(viewport: object, visit: (reference: TileTreeReference) => void): void;
  /** Replaces `addToScene` of the references. */
  addToScene?(context: SceneContext): void;
  isLoadingComplete?(viewport: object): boolean;
}

/** Functions over what providers may leave out. */
export const TiledGraphicsProvider = {
  isLoadingComplete(provider: TiledGraphicsProvider, viewport: object): boolean {
    if (provider.isLoadingComplete && !provider.isLoadingComplete(viewport)) return false;
    let isComplete = true;
    provider.forEachTileTreeRef(viewport, (reference) => {
      isComplete &&= reference.isLoadingComplete;
    });
    return isComplete;
  },
  addToScene(provider: TiledGraphicsProvider, context: SceneContext): void {
    if (provider.addToScene) provider.addToScene(context);
    else provider.forEachTileTreeRef(context.viewport, (reference) => reference.addToScene(context));
  },
};
