import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import {
  computeChildTileProps,
  computeChildTileRanges,
  computeTileChordTolerance,
  skipMultipliers,
} from "#common/tile/childTiles.ts";
import { estimateMaximumSize, findHidingDistance, minHidingCrowd } from "#common/tile/crowdedTiles.ts";
import { findEyeSides, hiddenModifier, isTileHidden } from "#common/tile/hiddenTiles.ts";
import type { TileProps } from "#common/tile/TileProps.ts";
import { noNode, OutlineKind, rootNode } from "#common/tile/TreeOutline.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import type { GraphicBuilder } from "#frontend/render/GraphicBuilder.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { addRangeGraphic, Tile, TileBoundingBoxes, type TileParams, TileVisibility } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileRequest } from "#frontend/tiles/TileRequest.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { CachedTileContent } from "#frontend/tiles/TileRequestChannels.ts";
import type { SceneViewport, TileUser } from "#frontend/tiles/TileUser.ts";
import { ParsedVxtl, type VxtlContent } from "#frontend/tiles/vxtl/readVxtlContent.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { VarnixTileTree } from "./VarnixTileTree.ts";

export interface VarnixTileParams extends TileParams {
  readonly sizeMultiplier?: number;
}

/** Reads what a tile is constructed from. */
export function varnixTileParamsFromJSON(props: TileProps, parent: VarnixTile | undefined): VarnixTileParams {
  const { contentId, maximumSize, isLeaf, sizeMultiplier } = props;
  return {
    contentId,
    maximumSize,
    isLeaf,
    sizeMultiplier,
    range: Range3d.fromJSON(props.range),
    contentRange: props.contentRange && Range3d.fromJSON(props.contentRange),
    parent,
  };
}

/** A tile that is coarser than wanted by more than this is loaded after those below it; tiles above show meanwhile. */
const skippedCoarseness = 3;

/** People don't wait for the tiles below one with more elements without seeing it. */
const maxSkippedElements = 50_000;

/** Tiles with fewer elements keep their detail while the view moves. */
const minCrowd = 600;

/** How many times finer a tile has to be where people look into its crowd from below, or through transparent elements. */
const openModifier = 3;
/** `openModifier` where a clip cuts through the crowd: people look at just that place. */
const cutModifier = 16;

/** A tile of a model, whose content the backend makes. Its children follow from its range and content. */
export class VarnixTile extends Tile {
  declare readonly tree: VarnixTileTree;
  private _sizeMultiplier: number | undefined;
  private emptySubRangeMask = 0;
  private reach: Range3d | undefined;
  /** How many times finer it would have to be for the view that last wanted more. */
  private missingDetail = 2;
  /** Whether it is loaded for the time until those below it are there, which may take long. */
  private isAwaited = false;
  /** The request that has brought its bytes, see `isArriving`. */
  private answeredRequest: TileRequest | undefined;
  /** Its number in the tree's outline. */
  private readonly node: number;
  /** From how far away the crowd around it hides it, in metres. */
  private hidingDistance = Number.POSITIVE_INFINITY;
  /** Whether others hide it from the side that the eye was on last. */
  private hidden: { readonly key: number; readonly isHidden: boolean } | undefined;
  /** Unless the outline knows better. */
  private isCrowded = true;
  /** Whether it may lack elements that lie deep within a crowd. */
  private isHollow = false;
  /** The features of the tile's graphic. */
  private _features: PackedFeatureTable | undefined;

  constructor(params: VarnixTileParams, tree: VarnixTileTree) {
    super(params, tree);
    this._sizeMultiplier = params.sizeMultiplier;
    this.node = params.parent ? (params.parent as VarnixTile).findChildNode(params.contentId) : rootNode;
    this.applyOutline();
    const { minimumSpatialTolerance } = tree.tileAdmin;
    if (this.isLeaf || this.isReady || !tree.is3d || minimumSpatialTolerance <= 0) return;
    if (computeTileChordTolerance(this, true, tree.tileScreenSize) <= minimumSpatialTolerance) this._isLeaf = true;
  }

  /** Takes over what is known before the content is loaded. */
  private applyOutline(): void {
    const { node, tree } = this;
    if (!tree.outline || node === noNode || this.isReady) return;
    const kind = tree.outline.getKind(node);
    if (kind === OutlineKind.Divided) this.emptySubRangeMask = tree.outline.getEmptySubRangeMask(node);
    if (kind === OutlineKind.Refined) this._sizeMultiplier = 1;
    const elementCount = tree.outline.getElementCount(node);
    const wantedCount = tree.outline.getWantedCount(node);
    this._maximumSize = Math.min(
      this._maximumSize,
      estimateMaximumSize(this.range, elementCount, wantedCount, !tree.options.allowInstancing),
    );
    this.isHollow = tree.options.hidesSome && wantedCount < elementCount;
    if (this.isHollow) this.hidingDistance = findHidingDistance(this.range, elementCount, wantedCount);
    this.isCrowded = elementCount > minCrowd;
    this.isAwaited = !this.parent || elementCount > maxSkippedElements;
    if (this.parent) this._contentRange = tree.outline.readContentRange(node, this.range);
  }

  private findChildNode(contentId: string): number {
    const { outline } = this.tree;
    if (!outline || this.node === noNode) return noNode;
    const { i, j, k, multiplier } = this.tree.contentIdProvider.parse(contentId);
    if (multiplier < 1) return noNode;
    return outline.findChild(this.node, i % 2, j % 2, k % 2);
  }

  get varnixTree(): VarnixTileTree {
    return this.tree;
  }

  /** How many times finer than the tree asks the curves are; `undefined` for a tile that is divided in space. */
  get sizeMultiplier(): number | undefined {
    return this._sizeMultiplier;
  }

  /** Small bodies aren't cut: they may reach out of the tile by a little. */
  override get reachRange(): Range3d {
    if (!this.reach) {
      this.reach = this.range.clone();
      if (this.tree.is3d) this.reach.expandInPlace(this.radius / 32);
    }
    return this.reach;
  }

  private measureIn(args: TileDrawArgs): number {
    const size = args.getBoxPixelSize(this, this.isCrowded);
    if (size > this._maximumSize) return this.isHidden(args) ? size / hiddenModifier : size;
    return this.isHollow && cutModifier * size > this._maximumSize ? size * this.findOpenModifier(args) : size;
  }

  /** Returns how many times finer a tile has to be that only has the surface of its crowd: a view may show more of it. */
  private findOpenModifier(args: TileDrawArgs): number {
    const surroundings = this.range.clone();
    // A cut beside the tile opens it as well.
    surroundings.expandInPlace(this.radius / 4);
    if (args.isCutOpen(surroundings)) return cutModifier;
    const isBelow = args.viewpointInTree !== undefined && args.viewpointInTree.z < this.range.low.z;
    return isBelow || this.tree.isTransparentIn(args.context.viewport) ? openModifier : 1;
  }

  /** Whether the eye is among elements of which coarse tiles only have those at the surface. */
  private isSeenFromWithin({ viewpointInTree }: TileDrawArgs): boolean {
    const { options, outline, rootTile } = this.tree;
    const isCrowd = options.hidesSome && outline !== undefined && outline.getElementCount(rootNode) > minHidingCrowd;
    return isCrowd && viewpointInTree !== undefined && rootTile.range.containsPoint(viewpointInTree);
  }

  /** Whether others are known to hide it, before any of them is loaded. */
  private isHidden({ viewpointInTree, hasClip, appearanceProvider, context }: TileDrawArgs): boolean {
    const { outline, contentIdProvider, range, is3d, options } = this.tree;
    if (!outline || !is3d || !this.isCrowded || !viewpointInTree || hasClip) return false;
    // These hide and move elements.
    if (appearanceProvider || options.timeline) return false;
    if (this.range.distanceToPoint(viewpointInTree) > this.hidingDistance)
      return this.tree.isOpaqueIn(context.viewport);
    const sides = findEyeSides(this.range, viewpointInTree);
    const key = sides[0] + 3 * sides[1] + 9 * sides[2];
    if (this.hidden?.key !== key) {
      const { depth } = contentIdProvider.parse(this.contentId);
      this.hidden = { key, isHidden: isTileHidden(outline, range, this.range, depth, sides) };
    }
    return this.hidden.isHidden && this.tree.isOpaqueIn(context.viewport);
  }

  override meetsScreenSpaceError(args: TileDrawArgs): boolean {
    return this.measureIn(args) <= this._maximumSize;
  }

  override get hasSizeMultiplier(): boolean {
    return this._sizeMultiplier !== undefined;
  }

  override get children(): readonly VarnixTile[] | undefined {
    return this._children as VarnixTile[] | undefined;
  }

  override get channel(): TileRequestChannel {
    return this.tree.tileAdmin.channels.varnixChannels.getChannelForTile(this);
  }

  override async requestContent(): Promise<Uint8Array | ParsedVxtl> {
    const { tree } = this;
    const { firstContent } = tree;
    tree.decoder.expectTile();
    if (!this.parent) tree.firstContent = undefined;
    const content = this.parent ? undefined : await firstContent;
    return content ?? tree.tileAdmin.generateTileContent(this);
  }

  override async readContent(
    response: unknown,
    system: RenderSystem,
    isCanceled: () => boolean = () => !this.isLoading,
  ): Promise<VxtlContent> {
    // Only content of this kind comes from there.
    if (response instanceof CachedTileContent) return response.content as VxtlContent;
    const { varnix, decoder, tileAdmin } = this.tree;
    const tile =
      response instanceof Uint8Array ? decoder.parse({ data: response, system, isFirst: !this.parent }) : response;
    if (!(tile instanceof ParsedVxtl)) throw new Error("The content of a model's tile is bytes");
    const { isValid, isLeaf, sizeMultiplier } = tile.header;
    // Others below a first tile wait for it. Those of many trees are rarely seen.
    if (!this.parent && isValid && !isLeaf && sizeMultiplier === undefined && !this.tree.isOneOfMany) {
      this.takeHeader(tile.header);
      this.answeredRequest = this.request;
      tileAdmin.sceneUpdates.notify(this.request?.users ?? [], false);
    }
    return decoder.decode({
      tile,
      options: { tileId: this.contentId },
      system,
      isCanceled,
      isReloaded: true,
      tileData: {
        ecefTransform: varnix.ecefLocation?.getTransform() ?? Transform.createIdentity(),
        range: this.range,
        layerClassifiers: this.tree.layerClassifiers,
      },
      schedule: (makeGraphics) =>
        tileAdmin.graphicsTimeSlices.run(makeGraphics, () => this.request?.priority ?? Number.MAX_VALUE),
    });
  }

  override onGraphicsLost(): void {
    this.disposeContents();
  }

  get features(): PackedFeatureTable | undefined {
    return this._features;
  }

  override disposeContents(): void {
    this._features = undefined;
    super.disposeContents();
  }

  override setContent(content: VxtlContent): void {
    super.setContent(content);
    this._features = content.features;
    if (!this.parent) this.tree.samples = content.features;
    this.takeHeader(content);
    if (content.graphic && this._maximumSize === 0) this._maximumSize = this.tree.tileScreenSize;
  }

  /** Takes over what the content says of the tile and of those below it. */
  private takeHeader({
    emptySubRangeMask,
    maximumSize,
    sizeMultiplier,
  }: Pick<VxtlContent, "emptySubRangeMask" | "maximumSize" | "sizeMultiplier">): void {
    this.emptySubRangeMask = emptySubRangeMask;
    // The content knows best for which size it was made.
    if (maximumSize > 0) this._maximumSize = maximumSize;
    // Tiles that were loaded before this one show the same, and may be on the screen.
    if (this.hasLoadedChildren) return;
    if (sizeMultiplier === undefined && this._sizeMultiplier !== undefined && !this.isLeaf) {
      // Its finer curves have become too many triangles for one tile.
      this._sizeMultiplier = undefined;
      this.forgetChildren();
    }
    if (sizeMultiplier === undefined || sizeMultiplier <= (this._sizeMultiplier ?? 0)) return;
    this._sizeMultiplier = sizeMultiplier;
    this._contentId = this.tree.contentIdProvider.idFromParentAndMultiplier(this._contentId, sizeMultiplier);
    // They were made for a tile that is divided in space.
    if (this._children && this._children.length > 1) this.forgetChildren();
  }

  /** What is loaded below it may be on the screen: it goes once nobody has used it for a while. */
  override setLeaf(): void {
    if (this.hasLoadedChildren) this._isLeaf = true;
    else super.setLeaf();
  }

  /** Whether anything below it is loaded. */
  private get hasLoadedChildren(): boolean {
    return this.children?.some((child) => child.isReady || child.hasLoadedChildren) === true;
  }

  protected override _loadChildren(resolve: (children: Tile[]) => void, reject: (error: Error) => void): void {
    try {
      const { tree } = this;
      const { children, numEmpty } = computeChildTileProps(this.toParentProps(), tree.contentIdProvider, tree);
      tree.tileAdmin.onTilesElided(numEmpty);
      resolve(children.map((props) => new VarnixTile(varnixTileParamsFromJSON(props, this), tree)));
    } catch (error) {
      reject(error instanceof Error ? error : new Error(String(error)));
    }
  }

  private toParentProps(): Parameters<typeof computeChildTileProps>[0] {
    const { contentId, range, isLeaf, emptySubRangeMask, missingDetail } = this;
    const sizeMultiplier = this.sizeMultiplier && skipMultipliers(this.sizeMultiplier, missingDetail);
    return { contentId, range, isLeaf, sizeMultiplier, emptySubRangeMask };
  }

  /**
   * Adds the tiles that a view draws within this one. A tile stays until all of its children are ready, so that nothing
   * disappears meanwhile. Returns false if something is missing: then a tile above has to stay, if it has anything to draw.
   */
  selectTiles(selected: Tile[], args: TileDrawArgs): boolean {
    const visibility = this.computeVisibility(args);
    if (visibility === TileVisibility.OutsideFrustum) {
      // When the view turns, its neighbours needn't become coarser until this one is there.
      if (!this.isEmpty && args.hasSurroundings) args.preloadLater(this);
      this.selectCasters(selected, args);
      return true;
    }
    args.markUsed(this);
    if (args.context.omitsHidden && this.isHidden(args)) return true;
    if (!this.isReady) return this.selectInstead(selected, args);
    if (visibility === TileVisibility.TooCoarse) {
      const numSelected = selected.length;
      // The first picture needn't wait until those below the first tile are chosen.
      const isAlone = !this.parent && !this.children && this.hasGraphics && args.context.postponeTiles();
      if (!isAlone && this.selectChildren(selected, args)) return true;
      if (!this.hasGraphics) return false;
      // From within a crowd, it shows hardly anything: what is there already is seen beside it.
      if (!this.isSeenFromWithin(args)) selected.length = numSelected;
    }
    if (this.hasGraphics) selected.push(this);
    return true;
  }

  /** Adds what is loaded of a tile outside of the view, if it may cast shadows into it. */
  private selectCasters(selected: Tile[], args: TileDrawArgs): void {
    if (this.isEmpty || !args.mayShade(this.contentRange)) return;
    if (this.isReady) {
      args.markUsed(this);
      if (this.hasGraphics) selected.push(this);
    } else if (this.hasLoadedChildren) {
      for (const child of this.children ?? []) child.selectCasters(selected, args);
    } else args.preloadLater(this);
  }

  /** Whether its bytes are there, and its graphics are being made: those below it can be loaded meanwhile. */
  private get isArriving(): boolean {
    return this.request !== undefined && this.request === this.answeredRequest;
  }

  /** While this tile isn't ready. */
  private selectInstead(selected: Tile[], args: TileDrawArgs): boolean {
    if (this.mayBeSkipped(args)) {
      const isFirst = !this.parent && !this.hasLoadedChildren;
      if (isFirst && !this.isArriving && !this.isNotFound && !this.isAbandoned) {
        // Others would only delay the first picture.
        args.insertMissing(this);
        return false;
      }
      this.loadChildren();
      const numSelected = selected.length;
      const { missingTiles } = args.context;
      const numMissing = missingTiles.size;
      const areReady = this.selectAll(this.children, selected, args);
      // The first tile shows all of the model until the others are there.
      if (!areReady && !this.parent) selected.length = numSelected;
      // When those below it can't be loaded, it stays in their place.
      const isLasting = missingTiles.size === numMissing;
      if (!areReady && (args.isInHaste || this.isAwaited || isLasting)) args.insertMissing(this);
      else args.preloadLater(this);
      return areReady;
    }
    if (this.selectFinerTiles(selected, args)) {
      args.preloadLater(this);
      return true;
    }
    // Only the content tells which children there are.
    args.insertMissing(this);
    args.markSelected(this);
    return false;
  }

  /** Whether to load the tiles below this one first, as it is far too coarse. Only content tells where there is nothing. */
  private mayBeSkipped(args: TileDrawArgs): boolean {
    const { outline } = this.tree;
    if (outline && this.node !== noNode && outline.getKind(this.node) !== OutlineKind.Unknown) {
      this.missingDetail = this.measureIn(args) / this._maximumSize;
      return this.missingDetail > 1;
    }
    const { parent } = this;
    const isNearContent = parent && !this.hasSizeMultiplier && (parent.isReady || parent.parent?.isReady);
    return isNearContent === true && this.measureIn(args) > skippedCoarseness * this._maximumSize;
  }

  /** What covers more of a view comes first: that is what is near the eye, and coarse tiles before the fine ones in them. */
  override computeLoadPriority(viewports: Iterable<SceneViewport>, users: Iterable<TileUser>): number {
    let cover = 0;
    for (const viewport of viewports) cover = Math.max(cover, this.measureCover(viewport));
    return 1 - cover + super.computeLoadPriority(viewports, users) / 1000;
  }

  /** Returns which part of a view's width the tile takes, about; 1 around the eye. */
  private measureCover(viewport: SceneViewport): number {
    const center = this.tree.location.multiplyPoint3d(this.center, scratchCenter);
    const { points, frontCenter } = viewport.getWorldFrustum();
    const distance = viewport.isCameraOn ? frontCenter.distance(center) : points[0].distance(points[1]) / 2;
    return this.radius / Math.max(this.radius, distance);
  }

  /** Adds tiles below this one that are loaded, if they show all that the view sees of it. */
  private selectFinerTiles(selected: Tile[], args: TileDrawArgs): boolean {
    if (!this.children) return false;
    const numSelected = selected.length;
    for (const child of this.children) {
      if (child.isEmpty || child.isRegionCulled(args)) continue;
      args.markUsed(child);
      if (child.isReady) {
        if (child.hasGraphics) selected.push(child);
      } else if (!child.selectFinerTiles(selected, args)) {
        selected.length = numSelected;
        return false;
      }
    }
    return true;
  }

  private selectAll(tiles: readonly VarnixTile[] | undefined, selected: Tile[], args: TileDrawArgs): boolean {
    if (!tiles) return false;
    let areReady = true;
    for (const tile of tiles) if (!tile.selectTiles(selected, args)) areReady = false;
    return areReady;
  }

  private selectChildren(selected: Tile[], args: TileDrawArgs): boolean {
    this.missingDetail = this.measureIn(args) / this._maximumSize;
    if (this.loadChildren() === TileTreeLoadStatus.Loading) args.markChildrenLoading();
    return this.selectAll(this.children, selected, args);
  }

  /** Frees the tiles below this one that nobody has used since the time given. */
  pruneChildren(olderThan: QoTimePoint): void {
    if (!this.children) return;
    if (this.children.every((child) => child.usageMarker.isExpired(olderThan))) this.forgetChildren();
    else for (const child of this.children) child.pruneChildren(olderThan);
  }

  private forgetChildren(): void {
    this.disposeChildren();
    if (!this.isLeaf) this._childrenLoadStatus = TileTreeLoadStatus.NotLoaded;
  }

  override addRangeGraphic(builder: GraphicBuilder, mode: TileBoundingBoxes): void {
    if (mode !== TileBoundingBoxes.ChildVolumes) {
      super.addRangeGraphic(builder, mode);
      return;
    }
    for (const { range, isEmpty } of computeChildTileRanges(this.toParentProps(), this.tree)) {
      const color = isEmpty ? ColorDef.blue : ColorDef.green;
      builder.setSymbology(color, color, isEmpty ? 1 : 2, isEmpty ? LinePixels.Solid : LinePixels.HiddenLine);
      addRangeGraphic(builder, range, this.tree.is2d);
    }
  }
}

const scratchCenter = Point3d.createZero();
