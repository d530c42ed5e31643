import { Frustum } from "#common/frustum/Frustum.ts";
import { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Logger } from "#core/logging/Logger.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import type { GraphicBuilder } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { BoundingSphere } from "#geometry/foundation/BoundingSphere.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { SceneContext } from "./SceneContext.ts";
import type { TileDrawArgs } from "./TileDrawArgs.ts";
import type { TileGeometryCollector } from "./TileGeometryCollector.ts";
import type { TileRequest } from "./TileRequest.ts";
import type { TileRequestChannel } from "./TileRequestChannel.ts";
import type { TileTree } from "./TileTree.ts";
import { TileUsageMarker } from "./TileUsageMarker.ts";
import type { SceneViewport, TileClip, TileUser } from "./TileUser.ts";

/** How far the content of a tile has been loaded. */
export const TileLoadStatus = { NotLoaded: 0, Queued: 1, Loading: 2, Ready: 3, NotFound: 4, Abandoned: 5 } as const;
export type TileLoadStatus = (typeof TileLoadStatus)[keyof typeof TileLoadStatus];

/** What a view does with a tile. */
export const TileVisibility = {
  OutsideFrustum: 0,
  /** The tile is too coarse for its size in the view: its children are drawn instead. */
  TooCoarse: 1,
  Visible: 2,
} as const;
export type TileVisibility = (typeof TileVisibility)[keyof typeof TileVisibility];

/** Which boxes of tiles a viewport draws, to look into problems with tiles. */
export const TileBoundingBoxes = {
  None: 0,
  Volume: 1,
  ChildVolumes: 2,
  Content: 3,
  Both: 4,
  Sphere: 5,
} as const;
export type TileBoundingBoxes = (typeof TileBoundingBoxes)[keyof typeof TileBoundingBoxes];

/** What a tile is constructed from. */
export interface TileParams {
  readonly contentId: string;
  readonly range: Range3d;
  /** Up to how many pixels the content is sharp enough; 0 for a tile that has no content of its own. */
  readonly maximumSize: number;
  readonly isLeaf?: boolean;
  readonly parent?: Tile;
  readonly contentRange?: Range3d;
}

/** What reading the content of a tile yields. */
export interface TileContent {
  readonly graphic?: RenderGraphic;
  readonly isLeaf?: boolean;
  readonly contentRange?: Range3d;
}

/** The response to a request: bytes, or what a tile of that kind reads. `undefined`: there is no such content. */
export type TileResponse = Uint8Array | string | object | undefined;

/** After how many requests without an answer the content of a tile counts as missing. */
const maxFailedRequests = 3;

const ContentState = { NotReady: 0, Ready: 1, NotFound: 2, Abandoned: 3 } as const;
type ContentState = (typeof ContentState)[keyof typeof ContentState];

/** A box of space in a tile tree. Its graphic is loaded on demand, and its children show the same box more finely. */
export abstract class Tile implements IDisposable {
  readonly tree: TileTree;
  readonly parent: Tile | undefined;
  /** 0 for the root. */
  readonly depth: number;
  /** In the coordinates of the tree. */
  readonly range: Range3d;
  readonly boundingSphere: BoundingSphere;
  readonly usageMarker = new TileUsageMarker();
  /** The request that loads the content, while there is one. */
  request: TileRequest | undefined;
  /** Loads the content in place of the usual channel. */
  requestChannel: TileRequestChannel | undefined;

  protected _maximumSize: number;
  protected _contentRange: Range3d | undefined;
  protected _contentId: string;
  protected _isLeaf: boolean;
  protected _childrenLoadStatus: TileTreeLoadStatus;
  protected _children: Tile[] | undefined;
  protected _graphic: RenderGraphic | undefined;
  private contentState: ContentState = ContentState.NotReady;
  private numFailedRequests = 0;
  private rangeGraphic: { readonly mode: TileBoundingBoxes; readonly graphic?: RenderGraphic } | undefined;

  constructor(params: TileParams, tree: TileTree) {
    this.tree = tree;
    this.parent = params.parent;
    this.depth = params.parent ? params.parent.depth + 1 : 0;
    this.range = params.range;
    const center = params.range.low.interpolate(0.5, params.range.high);
    this.boundingSphere = new BoundingSphere(center, 0.5 * params.range.low.distance(params.range.high));
    this._maximumSize = params.maximumSize;
    this._contentRange = params.contentRange;
    this._contentId = params.contentId;
    const mayHaveChildren = tree.maxDepth === undefined || this.depth < tree.maxDepth;
    this._isLeaf = params.isLeaf === true || !mayHaveChildren;
    if (params.maximumSize <= 0) this.contentState = ContentState.Ready;
    this._childrenLoadStatus = mayHaveChildren ? TileTreeLoadStatus.NotLoaded : TileTreeLoadStatus.Loaded;
  }

  /** Starts to load the children. Calls `resolve` or `reject` once, at once or later. */
  protected abstract _loadChildren(
    resolve: (children: Tile[] | undefined) => void,
    reject: (error: Error) => void,
  ): void;

  /** Where requests for the content wait and run. */
  abstract get channel(): TileRequestChannel;

  /** Fetches the content. `isCanceled` turns true when it isn't needed any longer. */
  abstract requestContent(isCanceled: () => boolean): Promise<TileResponse>;

  /** Makes the content from what was fetched. Throws if it can't be read. */
  abstract readContent(
    response: NonNullable<TileResponse>,
    system: RenderSystem,
    isCanceled?: () => boolean,
  ): Promise<TileContent>;

  /** Adds what the tile holds in addition to its graphic. */
  protected _collectStatistics(_statistics: RenderMemoryStatistics): void {}

  get contentId(): string {
    return this._contentId;
  }

  /** Around all that it and the tiles below it may show. */
  get reachRange(): Range3d {
    return this.range;
  }

  /** The tighter box of the content, if one is known; else the range of the tile. */
  get contentRange(): Range3d {
    return this._contentRange ?? this.range;
  }

  get hasContentRange(): boolean {
    return this._contentRange !== undefined;
  }

  get maximumSize(): number {
    return this._maximumSize;
  }

  get isLeaf(): boolean {
    return this._isLeaf;
  }

  get children(): readonly Tile[] | undefined {
    return this._children;
  }

  get childrenLoadStatus(): TileTreeLoadStatus {
    return this._childrenLoadStatus;
  }

  get graphic(): RenderGraphic | undefined {
    return this._graphic;
  }

  get center(): Point3d {
    return this.boundingSphere.center;
  }

  get radius(): number {
    return this.boundingSphere.radius;
  }

  get loadPriority(): number {
    return this.tree.priority;
  }

  get loadStatus(): TileLoadStatus {
    switch (this.contentState) {
      case ContentState.Ready:
        return TileLoadStatus.Ready;
      case ContentState.NotFound:
        return TileLoadStatus.NotFound;
      case ContentState.Abandoned:
        return TileLoadStatus.Abandoned;
      default:
        if (!this.request) return TileLoadStatus.NotLoaded;
        return this.request.isLoading ? TileLoadStatus.Loading : TileLoadStatus.Queued;
    }
  }

  get isReady(): boolean {
    return this.contentState === ContentState.Ready;
  }

  get isLoading(): boolean {
    return this.loadStatus === TileLoadStatus.Loading;
  }

  get isQueued(): boolean {
    return this.loadStatus === TileLoadStatus.Queued;
  }

  get isNotFound(): boolean {
    return this.contentState === ContentState.NotFound;
  }

  get isAbandoned(): boolean {
    return this.contentState === ContentState.Abandoned;
  }

  /** Whether the tile covers nothing, or is a leaf that turned out to hold nothing. */
  get isEmpty(): boolean {
    return this.range.isNull || (this.isReady && !this.hasGraphics && !this.hasChildren);
  }

  /** Whether the tile has content of its own. Otherwise its children are drawn at every size. */
  get isDisplayable(): boolean {
    return this._maximumSize > 0;
  }

  get hasGraphics(): boolean {
    return this._graphic !== undefined;
  }

  /** Whether the tile has children, loaded or not. */
  get hasChildren(): boolean {
    return !this._isLeaf;
  }

  /** Takes the result of a request. The tile owns the graphic from here on. */
  setContent(content: TileContent): void {
    this.setGraphic(content.graphic);
    if (content.isLeaf !== undefined && content.isLeaf !== this._isLeaf) {
      if (content.isLeaf) this.setLeaf();
      else this._isLeaf = false;
    }
    const { contentRange } = content;
    // Where all is too small to be seen, it may lie anywhere in the tile.
    if (contentRange && (this._isLeaf || !contentRange.isNull)) this._contentRange = contentRange;
    this.setIsReady();
  }

  setIsReady(): void {
    this.contentState = ContentState.Ready;
  }

  setNotFound(): void {
    this.contentState = ContentState.NotFound;
  }

  /** Counts a request that got no answer, or whose answer nobody could read. Returns whether it is worth another try. */
  onRequestFailed(): boolean {
    return ++this.numFailedRequests < maxFailedRequests;
  }

  setAbandoned(): void {
    for (const child of this._children ?? []) child.setAbandoned();
    this.contentState = ContentState.Abandoned;
  }

  /** Takes the place of the tile's graphic, which is disposed of. */
  setGraphic(graphic: RenderGraphic | undefined): void {
    if (graphic !== this._graphic) this._graphic?.dispose();
    this._graphic = graphic;
  }

  /** Makes the tile a leaf and disposes of its children. */
  setLeaf(): void {
    this.disposeChildren();
    this._isLeaf = true;
    this._childrenLoadStatus = TileTreeLoadStatus.Loaded;
  }

  disposeChildren(): void {
    for (const child of this._children ?? []) child.dispose();
    this._children = undefined;
  }

  /** Frees the content; it is requested again when a view needs it. */
  disposeContents(): void {
    this.request?.cancel();
    this.request = undefined;
    this.setGraphic(undefined);
    this.disposeRangeGraphic();
    if (this._maximumSize > 0) this.contentState = ContentState.NotReady;
    this.tree.tileAdmin.onTileContentDisposed(this);
  }

  /** Frees content to stay within the memory limit. */
  freeMemory(): void {
    this.disposeContents();
  }

  /** Called after the graphics card has lost everything. Tiles that keep no copy of their graphics have them reloaded. */
  onGraphicsLost(): void {}

  /** Frees the tile with everything below it. A load that is under way is given up. */
  dispose(): void {
    this.disposeContents();
    this.disposeChildren();
    this.contentState = ContentState.Abandoned;
  }

  /** Adds the memory of the tile and, by default, of all tiles below it. */
  collectStatistics(statistics: RenderMemoryStatistics, includeChildren = true): void {
    this._graphic?.collectStatistics(statistics);
    this._collectStatistics(statistics);
    if (!includeChildren) return;
    for (const child of this._children ?? []) child.collectStatistics(statistics, true);
  }

  /** Starts to load the children, unless that was done before, and returns how far they are loaded. */
  loadChildren(): TileTreeLoadStatus {
    if (this._childrenLoadStatus !== TileTreeLoadStatus.NotLoaded) return this._childrenLoadStatus;
    this._childrenLoadStatus = TileTreeLoadStatus.Loading;
    let isLater = false;
    const finish = () => {
      this.tree.tileAdmin.onTileChildrenLoad.raiseEvent(this);
      // The caller sees the children at once, unless they come later.
      if (isLater) this.tree.tileAdmin.notifyUsersOfTree(this.tree);
    };
    const fail = (error: Error) => {
      if (this.isAbandoned) return;
      Logger.logError("frontend.tiles", `Can't load the children of a tile: ${error.message}`, this.getLogIds());
      this.setLeaf();
      this._childrenLoadStatus = TileTreeLoadStatus.NotFound;
      finish();
    };
    const succeed = (children: Tile[] | undefined) => {
      if (this.takeChildren(children)) finish();
    };
    try {
      this._loadChildren(succeed, fail);
    } catch (error) {
      fail(error instanceof Error ? error : new Error(String(error)));
    }
    isLater = true;
    return this._childrenLoadStatus;
  }

  /** Returns false if the tile is gone, and its children with it. */
  private takeChildren(children: Tile[] | undefined): boolean {
    if (this.isAbandoned) {
      for (const child of children ?? []) child.dispose();
      return false;
    }
    this._children = children;
    this._childrenLoadStatus = TileTreeLoadStatus.Loaded;
    if (!children || children.length === 0) this.setLeaf();
    return true;
  }

  /** What log records say to find the tile again. */
  getLogIds(): { modelId: string; treeId: string; contentId: string } {
    return { modelId: this.tree.modelId, treeId: this.tree.id, contentId: this.contentId };
  }

  /**
   * Whether a box in tree coordinates lies outside the view or outside a clip.
   * With `testClipIntersection`, also whether it doesn't straddle the arguments' `intersectionClip`.
   */
  isFrustumCulled(box: Frustum, args: TileDrawArgs, testClipIntersection: boolean, sphere?: BoundingSphere): boolean {
    // Parts that an animation has moved may be in the view though their tile isn't.
    return args.partLocations.every((location) => {
      const worldBox = box.transformBy(location, scratchWorldFrustum);
      return isCulledInWorld(worldBox, args, testClipIntersection, sphere?.transformBy(location, scratchWorldSphere));
    });
  }

  /** Whether the tile lies outside the view or a clip. */
  isRegionCulled(args: TileDrawArgs): boolean {
    return this.isFrustumCulled(Frustum.fromRange(this.reachRange, scratchFrustum), args, true, this.boundingSphere);
  }

  /** Whether the content lies outside the view or a clip, though the tile may not. */
  isContentCulled(args: TileDrawArgs): boolean {
    return this.isFrustumCulled(Frustum.fromRange(this.contentRange, scratchFrustum), args, true);
  }

  /** Whether the tile is fine enough for its size in the view. */
  meetsScreenSpaceError(args: TileDrawArgs): boolean {
    return args.getPixelSize(this) <= this._maximumSize;
  }

  computeVisibility(args: TileDrawArgs): TileVisibility {
    if (this.isEmpty) return TileVisibility.OutsideFrustum;
    if (args.boundingRange && !args.boundingRange.intersectsRange(this.range)) return TileVisibility.OutsideFrustum;
    if (this.isRegionCulled(args)) return TileVisibility.OutsideFrustum;
    if (!this.isDisplayable) return TileVisibility.TooCoarse;
    if (this.isLeaf) {
      const isCulled = this.hasContentRange && this.isContentCulled(args);
      return isCulled ? TileVisibility.OutsideFrustum : TileVisibility.Visible;
    }
    return this.meetsScreenSpaceError(args) ? TileVisibility.Visible : TileVisibility.TooCoarse;
  }

  /** Whether tiles that are drawn already change when the content of this one arrives. */
  get isDrawnByOthers(): boolean {
    return false;
  }

  /**
   * The order in which requests of one priority class are sent: the smallest number first. Coarse tiles come before
   * fine ones, as they show more and tell of their children, and among equals those near to where the user looks.
   */
  computeLoadPriority(viewports: Iterable<SceneViewport>, _users: Iterable<TileUser>): number {
    let nearest = 1;
    for (const viewport of viewports) {
      const location = this.tree.location;
      location.multiplyPoint3d(this.center, scratchPoint);
      nearest = Math.min(nearest, getRelativeDistance(viewport, scratchPoint));
    }
    return this.depth + nearest;
  }

  /**
   * Extends a range of points after the projection `matrix` by the content of the tile, or by that of its children.
   * Content that lies outside the frustum planes, if there are any, is left out.
   */
  extendRangeForContent(range: Range3d, matrix: Matrix4d, treeTransform: Transform, planes?: FrustumPlanes): void {
    if (this.isEmpty || this.contentRange.isNull) return;
    const box = Frustum.fromRange(this.contentRange, scratchFrustum).transformBy(treeTransform, scratchWorldFrustum);
    if (planes?.computeFrustumContainment(box) === FrustumPlanes.Containment.Outside) return;
    if (this._children) {
      for (const child of this._children) child.extendRangeForContent(range, matrix, treeTransform, planes);
      return;
    }
    for (const corner of box.points) {
      const projected = matrix.multiplyPoint3d(corner, 1, scratchPoint4d);
      if (projected.w > 1e-4) range.extendXYZW(projected.x, projected.y, projected.z, projected.w);
      else range.high.z = Math.max(1, range.high.z);
    }
  }

  /** Returns the corners of the surface that the tile covers, for tiles that are measured by them and not by a sphere. */
  getSizeProjectionCorners(): readonly Point3d[] | undefined {
    return undefined;
  }

  /** Returns the graphic to draw; `undefined` for a tile without one. */
  produceGraphics(): RenderGraphic | undefined {
    return this._graphic;
  }

  /** Adds the tile's graphic, and its boxes if the viewport shows them, to those that the arguments draw. */
  drawGraphics(args: TileDrawArgs): void {
    const graphic = this.produceGraphics();
    if (graphic) args.graphics.add(graphic);
    const rangeGraphic = this.getRangeGraphic(args.context);
    if (rangeGraphic) args.graphics.add(rangeGraphic);
  }

  /** Hands the collector the geometry of the tile or of tiles below it. Only some kinds of tiles keep geometry. */
  collectTileGeometry(_collector: TileGeometryCollector): void {}

  /** Returns a graphic of the boxes that the viewport shows of its tiles. The tile owns it. */
  getRangeGraphic(context: SceneContext): RenderGraphic | undefined {
    const mode = context.viewport.debugBoundingBoxes;
    if (mode === (this.rangeGraphic?.mode ?? TileBoundingBoxes.None)) return this.rangeGraphic?.graphic;
    this.disposeRangeGraphic();
    if (mode === TileBoundingBoxes.None) return undefined;
    const builder = context.createSceneGraphicBuilder();
    if (!builder) return undefined;
    this.addRangeGraphic(builder, mode);
    this.rangeGraphic = { mode, graphic: builder.finish() };
    return this.rangeGraphic.graphic;
  }

  addRangeGraphic(builder: GraphicBuilder, mode: TileBoundingBoxes): void {
    if (mode === TileBoundingBoxes.Both || mode === TileBoundingBoxes.Content) {
      builder.setSymbology(ColorDef.red, ColorDef.red, 1);
      if (this._contentRange) addRangeGraphic(builder, this._contentRange, this.tree.is2d);
      if (mode === TileBoundingBoxes.Content) return;
    }
    const color = this.hasSizeMultiplier ? ColorDef.red : this.isLeaf ? ColorDef.blue : ColorDef.green;
    builder.setSymbology(color, color, 1);
    addRangeGraphic(builder, this.range, this.tree.is2d);
  }

  /** Whether the content is a refined form of the parent's, for the same box. */
  get hasSizeMultiplier(): boolean {
    return false;
  }

  private disposeRangeGraphic(): void {
    this.rangeGraphic?.graphic?.dispose();
    this.rangeGraphic = undefined;
  }
}

/** Adds the outline of a range: a box or, in 2D, a rectangle at z = 0. */
export function addRangeGraphic(builder: GraphicBuilder, range: Range3d, is2d: boolean): void {
  if (!is2d) {
    builder.addRangeBox(range);
    return;
  }
  const { low, high } = range;
  const corners = [low.x, low.y, high.x, low.y, high.x, high.y, low.x, high.y, low.x, low.y];
  const points: Point3d[] = [];
  for (let i = 0; i < corners.length; i += 2) points.push(Point3d.create(corners[i], corners[i + 1], 0));
  builder.addLineString(points);
}

function isCulledInWorld(
  worldBox: Frustum,
  args: TileDrawArgs,
  testClipIntersection: boolean,
  worldSphere?: BoundingSphere,
): boolean {
  if (args.frustumPlanes.computeFrustumContainment(worldBox, worldSphere) === FrustumPlanes.Containment.Outside) {
    return true;
  }
  if (isOutsideClip(args.clip, worldBox) || isOutsideClip(args.viewClip, worldBox)) return true;
  if (!testClipIntersection || !args.intersectionClip) return false;
  return args.intersectionClip.classifyPointContainment(worldBox.points) !== ClipPlaneContainment.Ambiguous;
}

function isOutsideClip(clip: TileClip | undefined, box: Frustum): boolean {
  return clip?.classifyPointContainment(box.points) === ClipPlaneContainment.StronglyOutside;
}

/** How far a point lies from where the user looks: 0 there, and towards 1 for points far away. */
function getRelativeDistance(viewport: SceneViewport, point: Point3d): number {
  const { frontCenter, rearCenter } = viewport.getWorldFrustum();
  const focus = viewport.isCameraOn ? frontCenter : frontCenter.interpolate(0.5, rearCenter);
  const distance = focus.distance(point);
  return distance / (distance + frontCenter.distance(rearCenter) + Number.MIN_VALUE);
}

// None of these holds anything between calls.
const scratchFrustum = new Frustum();
const scratchWorldFrustum = new Frustum();
const scratchWorldSphere = new BoundingSphere();
const scratchPoint = Point3d.createZero();
const scratchPoint4d = Point4d.createZero();
