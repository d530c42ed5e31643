import { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { EdgeDisplay } from "#frontend/render/RenderPlan.ts";
import type { RenderPlanarClassifier, RenderTextureDrape } from "#frontend/render/Scene.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { SceneContext } from "./SceneContext.ts";
import type { Tile } from "./Tile.ts";
import type { TileTree } from "./TileTree.ts";
import type { TileClip } from "./TileUser.ts";

export interface TileDrawArgParams {
  readonly context: SceneContext;
  readonly tree: TileTree;
  readonly now: QoTimePoint;
  /** From the coordinates of the tree to the world. */
  readonly location: Transform;
  /** How an animation has moved parts of the content in the world. */
  readonly partMovements?: Iterable<Transform>;
  readonly viewFlagOverrides: ViewFlagOverrides;
  readonly clipVolume?: RenderClipVolume;
  readonly parentsAndChildrenExclusive: boolean;
  readonly symbologyOverrides?: FeatureOverrides;
  readonly appearanceProvider?: FeatureAppearanceProvider;
  readonly hiddenLineSettings?: EdgeDisplay;
  readonly animationTransformNodeId?: number;
  readonly groupNodeId?: number;
  /** From the coordinates of the view's model to those of the tree's, when they come from different connections. */
  readonly transformFromVarnix?: Transform;
  /** Tiles outside it aren't drawn; in the coordinates of the tree. */
  readonly boundingRange?: Range3d;
  /** Only tiles that straddle it are drawn, to show the cut. */
  readonly intersectionClip?: TileClip;
  /** How many pixels a reality tile may be off; by default 16. */
  readonly maximumScreenSpaceError?: number;
}

/** What a tile tree needs to choose and draw its tiles for one view in one frame. */
export class TileDrawArgs {
  readonly context: SceneContext;
  readonly tree: TileTree;
  readonly now: QoTimePoint;
  readonly location: Transform;
  /** `location`, and where it would be for each part that an animation has moved. */
  readonly partLocations: readonly Transform[];
  readonly parentsAndChildrenExclusive: boolean;
  appearanceProvider: FeatureAppearanceProvider | undefined;
  readonly hiddenLineSettings: EdgeDisplay | undefined;
  readonly animationTransformNodeId: number | undefined;
  readonly groupNodeId: number | undefined;
  readonly transformFromVarnix: Transform | undefined;
  readonly maximumScreenSpaceError: number;
  readonly clipVolume: RenderClipVolume | undefined;
  readonly viewClip: TileClip | undefined;
  readonly intersectionClip: TileClip | undefined;
  boundingRange: Range3d | undefined;
  /** Collects the graphics to draw. */
  graphics = new GraphicBranch();
  planarClassifier: RenderPlanarClassifier | undefined;
  drape: RenderTextureDrape | undefined;
  secondaryClassifiers: Map<number, RenderPlanarClassifier> | undefined;
  /** The middle of what the eye sees first, in the world; only in 3D views with a camera. */
  private readonly nearFrontCenter: Point3d | undefined;
  private readonly eye: Point3d | undefined;
  private readonly eyeInTree: Point3d | undefined;
  /** Where the view looks from, in the coordinates of the tree: without a camera, from very far away. */
  readonly viewpointInTree: Point3d | undefined;
  private readonly frontDistance: number = 0;
  /** Up to here, what a moving view shows keeps its detail, in metres. */
  private readonly nearDistance: number;
  private readonly planes: FrustumPlanes;
  /** A unit vector in the world; only where what lies outside of the view casts shadows into it. */
  private readonly sunDirection: Vector3d | undefined;
  /** The factor from lengths in the tree to lengths in the world. */
  private readonly scale: number;

  constructor(params: TileDrawArgParams) {
    const { context, tree, location } = params;
    const { viewport } = context;
    this.context = context;
    this.tree = tree;
    this.now = params.now;
    this.location = location;
    const movements = [...(params.partMovements ?? [])];
    this.partLocations = [location, ...movements.map((movement) => movement.multiplyTransformTransform(location))];
    this.parentsAndChildrenExclusive = params.parentsAndChildrenExclusive;
    this.appearanceProvider = params.appearanceProvider;
    this.hiddenLineSettings = params.hiddenLineSettings;
    this.animationTransformNodeId = params.animationTransformNodeId;
    this.groupNodeId = params.groupNodeId;
    this.transformFromVarnix = params.transformFromVarnix;
    this.boundingRange = params.boundingRange;
    this.intersectionClip = params.intersectionClip;
    this.maximumScreenSpaceError = params.maximumScreenSpaceError ?? 16;
    this.clipVolume = params.clipVolume;
    const wantsViewClip = params.viewFlagOverrides.clipVolume ?? viewport.viewFlags.clipVolume;
    this.viewClip = wantsViewClip ? viewport.view.getViewClip() : undefined;
    this.graphics.setViewFlagOverrides(params.viewFlagOverrides);
    this.graphics.symbologyOverrides = params.symbologyOverrides;
    const frustum = viewport.getWorldFrustum();
    this.planes = FrustumPlanes.fromFrustum(frustum);
    if (viewport.isCameraOn && viewport.view.is3d()) {
      this.nearFrontCenter = frustum.frontCenter;
      this.eye = frustum.getEyePoint();
      this.eyeInTree = this.eye && location.inverse()?.multiplyPoint3d(this.eye);
      this.frontDistance = this.eye?.distance(frustum.frontCenter) ?? 0;
    }
    if (context.wantsAllShadows && params.viewFlagOverrides.shadows !== false) {
      const direction = viewport.view.displayStyle?.renderSettings?.lights?.solar.direction;
      this.sunDirection = direction && Vector3d.createFrom(direction).normalize();
    }
    this.viewpointInTree = this.eyeInTree ?? this.findFarViewpoint();
    this.planarClassifier = context.getPlanarClassifierForModel(tree.modelId);
    this.drape = context.getTextureDrapeForModel(tree.modelId);
    this.scale = getLargestScale(location) * this.computePixelSizeScaleFactor();
    this.nearDistance = Math.min(maxNearDistance, (this.scale * tree.range.diagonal().magnitude()) / 10) || 1;
  }

  /** The clip of the tree, in the world. */
  get clip(): TileClip | undefined {
    const clip = this.clipVolume?.clipVector;
    return clip && "classifyPointContainment" in clip ? (clip as TileClip) : undefined;
  }

  /** Whether tiles that are drawn may be coloured by other models. */
  get shouldCollectClassifierGraphics(): boolean {
    return true;
  }

  get frustumPlanes(): FrustumPlanes {
    return this.planes;
  }

  get worldToViewMap(): Map4d {
    return this.context.viewport.worldToViewMap;
  }

  /**
   * Returns how large the tile is in the view, in pixels from its middle to its furthest corner.
   * @param isCrowded see `SceneContext.adjustPixelSizeForLOD`
   */
  getPixelSize(tile: Tile, isCrowded = true): number {
    const projected = this.getPixelSizeFromProjection(tile);
    if (projected !== undefined) return projected;
    const radius = this.getTileRadius(tile);
    const metresPerPixel = this.computePixelSizeInMetersAtClosestPoint(this.getTileCenter(tile), radius);
    if (metresPerPixel === 0) return smallestPixelSize;
    return this.context.adjustPixelSizeForLOD(radius / metresPerPixel, 1, isCrowded);
  }

  /** Like `getPixelSize`, but by the point of the tile's box that is nearest to the eye: flat tiles aren't balls. */
  getBoxPixelSize(tile: Tile, isCrowded: boolean): number {
    if (!this.eye) return this.getPixelSize(tile, isCrowded);
    const distance = this.scale * tile.contentRange.distanceToPoint(this.eyeInTree ?? this.eye);
    const towardsEye = this.context.viewport.rotation.rowZ(scratchVector);
    scratchPoint.setFrom(this.eye);
    scratchPoint.addScaledInPlace(towardsEye, -Math.max(distance, this.frontDistance));
    const farness = Math.min(Math.max((distance / this.nearDistance - 1) / 2, 0), 1);
    const size = this.getTileRadius(tile) / this.getMetresPerPixel(scratchPoint);
    return this.context.adjustPixelSizeForLOD(size, farness, isCrowded);
  }

  /** Measures tiles that know the corners of their surface. `undefined` for others, and if a corner is behind the eye. */
  getPixelSizeFromProjection(tile: Tile): number | undefined {
    const corners = tile.getSizeProjectionCorners();
    if (!corners) return undefined;
    const x = Range1d.createNull();
    const y = Range1d.createNull();
    for (const corner of corners) {
      this.location.multiplyPoint3d(corner, scratchPoint);
      const point = this.worldToViewMap.transform0.multiplyPoint3d(scratchPoint, 1, scratchPoint4d);
      if (point.w < 0) return undefined;
      x.extendX(point.x / point.w);
      y.extendX(point.y / point.w);
    }
    const isEmpty = x.isNull || y.isNull || x.length() === 0;
    return isEmpty ? smallestPixelSize : this.context.adjustPixelSizeForLOD(Math.sqrt(x.length() * y.length()));
  }

  /** Returns how many metres a pixel covers at the point of the sphere that is nearest to the eye. */
  computePixelSizeInMetersAtClosestPoint(center: Point3d, radius: number): number {
    const point = scratchPoint;
    point.setFrom(center);
    if (this.nearFrontCenter) {
      const towardsEye = this.context.viewport.rotation.rowZ(scratchVector);
      const distance = towardsEye.dotProductStartEnd(center, this.nearFrontCenter);
      if (distance < radius) point.setFrom(this.nearFrontCenter);
      else point.addScaledInPlace(towardsEye, radius);
    }
    return this.getMetresPerPixel(point);
  }

  /** Returns how large a range in the coordinates of the tree is in the view, in pixels. */
  getRangePixelSize(range: Range3d): number {
    const box = this.location.multiplyRange(range);
    const metresPerPixel = this.getMetresPerPixel(box.center);
    return metresPerPixel === 0 ? smallestPixelSize : box.diagonal().magnitude() / metresPerPixel;
  }

  /** Returns how many times finer tiles must be because the view stretches the model across its longest side. */
  computePixelSizeScaleFactor(): number {
    const provider = this.context.viewport.view.modelDisplayTransformProvider;
    const transform = provider?.getModelDisplayTransform(this.tree.modelId);
    if (!transform) return 1;
    const { matrix } = transform;
    const scales = [matrix.columnX(), matrix.columnY(), matrix.columnZ()].map((column) => column.magnitude());
    if (scales.every((scale) => Math.abs(scale - scales[0]) <= Geometry.smallMetricDistance)) return 1;
    const diagonal = this.tree.range.diagonal();
    const longestScale = getLongestAxis(scales);
    return longestScale === getLongestAxis([diagonal.x, diagonal.y, diagonal.z]) ? 1 : scales[longestScale];
  }

  /** The radius of the tile's sphere in the world. */
  getTileRadius(tile: Tile): number {
    return this.scale * tile.radius;
  }

  getTileCenter(tile: Tile): Point3d {
    return this.location.multiplyPoint3d(tile.center);
  }

  /** Whether a clip may show what lies behind others. */
  get hasClip(): boolean {
    return this.viewClip !== undefined || this.clip !== undefined;
  }

  /** Whether a clip cuts a box open, in the coordinates of the tree. */
  isCutOpen(range: Range3d): boolean {
    if (!this.hasClip) return false;
    const corners = this.location.multiplyPoint3dArray(range.corners());
    const isCutBy = (clip?: TileClip) => clip?.classifyPointContainment(corners) === ClipPlaneContainment.Ambiguous;
    return isCutBy(this.clip) || isCutBy(this.viewClip);
  }

  /** Whether a box in the coordinates of the tree may cast a shadow into the view, which doesn't show it itself. */
  mayShade(range: Range3d): boolean {
    const { location, sunDirection } = this;
    if (!sunDirection || this.intersectionClip || this.boundingRange) return false;
    const corners = location.multiplyPoint3dArray(range.corners());
    // Shadows end at the lowest place of the model.
    const height = Math.max(...corners.map(({ z }) => z)) - location.multiplyRange(this.tree.range).low.z;
    const passage = this.planes.findPassage(corners, sunDirection);
    return passage !== undefined && passage.from <= height / Math.max(-sunDirection.z, lowestSun);
  }

  /** Notes that the tile was used, so that it stays loaded. */
  markUsed(tile: Tile): void {
    tile.usageMarker.mark(this.context.viewport, this.now);
    this.context.markTouched(tile);
  }

  /** Notes a tile that the view shows, or would show if it were loaded. */
  markSelected(tile: Tile): void {
    this.context.markSelected(tile);
  }

  /** Whether tiles that lie beside the view come into it when it turns about its eye. */
  get hasSurroundings(): boolean {
    return this.eye !== undefined && !this.hasClip;
  }

  /** Whether coarse tiles are wanted at once, as the view moves and shows what it didn't before. */
  get isInHaste(): boolean {
    return this.context.isLeaving;
  }

  /** Loads a tile once the view has all that it shows. */
  preloadLater(tile: Tile): void {
    this.context.preloadLater(tile);
  }

  insertMissing(tile: Tile): void {
    this.context.insertMissingTile(tile);
  }

  markChildrenLoading(): void {
    this.context.markChildrenLoading();
  }

  /** Returns one graphic of all that was collected; `undefined` if that is nothing. */
  produceGraphics(): RenderGraphic | undefined {
    return this._produceGraphicBranch(this.graphics);
  }

  /** Adds what was collected to the scene. */
  drawGraphics(): void {
    const graphic = this.produceGraphics();
    if (graphic) this.context.outputGraphic(graphic);
  }

  /**
   * Adds what was collected to the scene, with the appearance of its features reworked by a provider of its own, and begins
   * to collect again.
   */
  drawGraphicsWith(provider: FeatureAppearanceProvider): void {
    const own = this.appearanceProvider;
    this.appearanceProvider = own ? FeatureAppearanceProvider.chain(provider, own) : provider;
    this.drawGraphics();
    this.appearanceProvider = own;
    const { viewFlagOverrides, symbologyOverrides } = this.graphics;
    this.graphics = new GraphicBranch();
    this.graphics.setViewFlagOverrides(viewFlagOverrides);
    this.graphics.symbologyOverrides = symbologyOverrides;
  }

  protected _produceGraphicBranch(graphics: GraphicBranch): RenderGraphic | undefined {
    if (graphics.isEmpty) return undefined;
    let graphic = this.context.createGraphicBranch(graphics, this.location, {
      varnix: this.tree.varnix,
      transformFromVarnix: this.transformFromVarnix,
      clipVolume: this.clipVolume,
      classifierOrDrape: this.planarClassifier ?? this.drape,
      appearanceProvider: this.appearanceProvider,
      hline: this.hiddenLineSettings,
      secondaryClassifiers: this.secondaryClassifiers,
    });
    if (graphic && this.animationTransformNodeId !== undefined) {
      graphic = this.context.renderSystem.createAnimationTransformNode(graphic, this.animationTransformNodeId);
    }
    if (!graphic || this.groupNodeId === undefined) return graphic;
    const group = new GraphicBranch();
    group.groupNodeId = this.groupNodeId;
    group.add(graphic);
    return this.context.createBranch(group, Transform.createIdentity());
  }

  private findFarViewpoint(): Point3d | undefined {
    const { location, tree, context } = this;
    const point = location.multiplyPoint3d(tree.range.center);
    point.addScaledInPlace(context.viewport.rotation.rowZ(scratchVector), 1e6 * tree.range.diagonal().magnitude());
    return location.inverse()?.multiplyPoint3d(point);
  }

  /** The distance in the world between two points that are a pixel apart in the view, at the depth of `point`. */
  private getMetresPerPixel(point: Point3d): number {
    const { transform0: worldToView, transform1: viewToWorld } = this.worldToViewMap;
    const view = worldToView.multiplyPoint3dQuietNormalize(point, scratchViewPoint);
    const here = viewToWorld.multiplyPoint3dQuietNormalize(view, scratchHere);
    view.x += 1;
    return here.distance(viewToWorld.multiplyPoint3dQuietNormalize(view, scratchThere));
  }
}

/** In metres. */
const maxNearDistance = 20;

/** The sine of the least angle of the sun whose shadows are followed to their end. */
const lowestSun = 0.1;
/** What a tile counts for that has no size to speak of. */
const smallestPixelSize = 0.001;

function getLargestScale({ matrix }: Transform): number {
  return Math.max(matrix.columnX().magnitude(), matrix.columnY().magnitude(), matrix.columnZ().magnitude());
}

function getLongestAxis([x, y, z]: readonly number[]): number {
  if (x > y) return x > z ? 0 : 2;
  return y > z ? 1 : 2;
}

// None of these holds anything between calls.
const scratchPoint = Point3d.createZero();
const scratchViewPoint = Point3d.createZero();
const scratchHere = Point3d.createZero();
const scratchThere = Point3d.createZero();
const scratchVector = Vector3d.create();
const scratchPoint4d = Point4d.createZero();
