import { BatchType } from "#common/render/BatchType.ts";
import { toFeatureArguments } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { PackedFeature, type PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { RenderMode, type ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { defaultTileScreenSize } from "#common/tile/childTiles.ts";
import { defaultTileOptions, getMaximumMajorTileFormatVersion } from "#common/tile/TileOptions.ts";
import type { TileProps, VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { TreeOutline } from "#common/tile/TreeOutline.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { GraphicalEditingScope } from "#frontend/connection/GraphicalEditingScope.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { TileLoadPriority, TileTree, type TileTreeParams } from "#frontend/tiles/TileTree.ts";
import type { SceneViewport } from "#frontend/tiles/TileUser.ts";
import type { ParsedVxtl } from "#frontend/tiles/vxtl/readVxtlContent.ts";
import { acquireVxtlDecoder, type VxtlDecoder } from "#frontend/tiles/vxtl/VxtlDecoder.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { DynamicElements } from "./DynamicElements.ts";
import { FarTiles } from "./FarTiles.ts";
import { VarnixTile, varnixTileParamsFromJSON } from "./VarnixTile.ts";

/** What the page decides about a tree, in addition to what the backend says of it. */
export interface VarnixTileTreeOptions {
  readonly is3d: boolean;
  readonly batchType: BatchType;
  /** Whether tiles come with edges. */
  readonly edges: boolean;
  /** Whether bodies that are repeated in a tile may come as one body with many places. */
  readonly allowInstancing: boolean;
  /** Whether tiles of crowds lack what lies deep within. */
  readonly hidesSome: boolean;
  /** Splits the tiles by the animation nodes of the model. */
  readonly timeline?: ModelTimeline;
}

export interface VarnixTileTreeParams extends TileTreeParams {
  readonly formatVersion: number | undefined;
  readonly rootTile: TileProps;
  readonly contentIdQualifier: string | undefined;
  readonly maxInitialTilesToSkip: number | undefined;
  readonly geometryGuid: string | undefined;
  readonly tileScreenSize: number;
  readonly contentRange: Range3d | undefined;
  readonly outline: TreeOutline | undefined;
  readonly options: VarnixTileTreeOptions;
}

/** Reads what a tree is constructed from. */
export function varnixTileTreeParamsFromJSON(
  props: VarnixTileTreeProps,
  varnix: VarnixConnection,
  modelId: string,
  options: VarnixTileTreeOptions,
): VarnixTileTreeParams {
  const { formatVersion, id, rootTile, contentIdQualifier, maxInitialTilesToSkip, geometryGuid } = props;
  return {
    formatVersion,
    id,
    rootTile,
    contentIdQualifier,
    maxInitialTilesToSkip,
    geometryGuid,
    location: Transform.fromJSON(props.location),
    tileScreenSize: props.tileScreenSize ?? defaultTileScreenSize,
    outline: props.outline && new TreeOutline(props.outline),
    contentRange: props.contentRange && Range3d.fromJSON(props.contentRange),
    priority: options.batchType === BatchType.Primary ? TileLoadPriority.Primary : TileLoadPriority.Classifier,
    varnix,
    modelId,
    options,
  };
}

/** From more trees than this on, most views show each of them small. */
const manyTrees = 100;
/** The number of trees of each connection. */
const treeCounts = new WeakMap<VarnixConnection, number>();

/** People hardly see through a crowd of which at least this part is drawn opaque. */
const opaqueShare = 0.9;

/** What a tree needs of a `GraphicalEditingScope`. */
export type TreeEditingScope = Pick<GraphicalEditingScope, "onGeometryChanges" | "onExiting">;

function drawTiles(tiles: readonly Tile[], args: TileDrawArgs): void {
  for (const tile of tiles) {
    args.markSelected(tile);
    tile.drawGraphics(args);
  }
}

/** The tiles of a model of the open database. */
export class VarnixTileTree extends TileTree {
  readonly decoder: VxtlDecoder;
  readonly contentIdProvider: ContentIdProvider;
  readonly tileScreenSize: number;
  readonly options: VarnixTileTreeOptions;
  /** Where it has tiles, as far as that is known before they are loaded. */
  readonly outline: TreeOutline | undefined;
  /** The classifiers of map layers that are draped onto the model, by the index of the layer. */
  layerClassifiers: ReadonlyMap<number, object> | undefined;
  /** The content of the root tile, which was asked for together with the tree. The tile takes it once. */
  firstContent: Promise<ParsedVxtl | undefined> | undefined;
  /** The features of the first tile, which represent all. */
  samples: PackedFeatureTable | undefined;
  /** Which part of them the view that was last asked for showed opaque. */
  private opacity: { readonly overrides: FeatureOverrides; readonly share: number } | undefined;
  private readonly params: VarnixTileTreeParams;
  private readonly root: VarnixTile;
  private readonly farTiles: FarTiles;
  private editingScope: { readonly removeListeners: readonly (() => void)[] } | undefined;
  private dynamicElements: DynamicElements | undefined;
  private readonly removeScopeListener: () => void;

  constructor(params: VarnixTileTreeParams) {
    super(params);
    const { options } = params;
    this.params = params;
    this.options = options;
    this.outline = params.outline;
    this.tileScreenSize = params.tileScreenSize;
    this.contentIdProvider = ContentIdProvider.create(
      options.allowInstancing,
      defaultTileOptions,
      getMaximumMajorTileFormatVersion(defaultTileOptions.maximumMajorTileFormatVersion, params.formatVersion),
    );
    this.decoder = acquireVxtlDecoder({
      varnix: params.varnix,
      batchModelId: params.modelId,
      type: options.batchType,
      omitEdges: !options.edges,
      timeline: options.timeline,
    });
    // The id says which kind of content the page wants, so it can't be the one in the backend's record.
    const rootTile = { ...params.rootTile, contentId: this.contentIdProvider.rootContentId };
    this.root = new VarnixTile(varnixTileParamsFromJSON(rootTile, undefined), this);
    this.farTiles = new FarTiles(this.root);
    treeCounts.set(this.varnix, (treeCounts.get(this.varnix) ?? 0) + 1);
    this.removeScopeListener = GraphicalEditingScope.onEnter.addListener((scope) => {
      if (scope.varnix === this.varnix) this.enterEditingScope(scope);
    });
    const { varnix } = params;
    const scope = varnix instanceof BriefcaseConnection ? varnix.editingScope : undefined;
    if (scope) this.enterEditingScope(scope);
  }

  get rootTile(): VarnixTile {
    return this.root;
  }

  /** Whether its connection has so many trees, or is about to, that most views show each of them small. */
  get isOneOfMany(): boolean {
    return (treeCounts.get(this.varnix) ?? 0) + this.tileAdmin.numWaitingTrees > manyTrees;
  }

  /** Whether a view draws all elements, and none of them transparent: else it shows those behind them too. */
  isOpaqueIn(viewport: SceneViewport): boolean {
    return viewport.viewFlags.renderMode !== RenderMode.Wireframe && this.measureOpacity(viewport) === 1;
  }

  /** Whether a view is known to draw many elements transparent or not at all, so that it shows those behind them. */
  isTransparentIn(viewport: SceneViewport): boolean {
    return (this.measureOpacity(viewport) ?? 1) < opaqueShare;
  }

  /** Which part of the elements a view draws, and not transparent; `undefined` while that isn't known. */
  private measureOpacity({ featureOverrides: overrides }: SceneViewport): number | undefined {
    const { samples } = this;
    if (!overrides || !samples) return undefined;
    if (this.opacity?.overrides === overrides) return this.opacity.share;
    let share = 1;
    if (samples.numFeatures > 0 && !overrides.areUnchanged(samples)) {
      const isOpaque = (feature: PackedFeature) => {
        const appearance = overrides.getAppearance(...toFeatureArguments(feature, samples.type));
        return appearance !== undefined && !appearance.transparency;
      };
      let count = 0;
      for (const feature of samples.iterable(PackedFeature.createWithIndex())) if (isOpaque(feature)) count++;
      share = count / samples.numFeatures;
    }
    this.opacity = { overrides, share };
    return share;
  }

  get is3d(): boolean {
    return this.options.is3d;
  }

  get maxDepth(): number {
    return 32;
  }

  get viewFlagOverrides(): ViewFlagOverrides {
    return {};
  }

  override get geometryGuid(): string | undefined {
    return this.params.geometryGuid;
  }

  override get contentIdQualifier(): string | undefined {
    return this.params.contentIdQualifier;
  }

  override get contentRange(): Range3d | undefined {
    // The tile of a model without elements lies anywhere.
    return this.params.contentRange ?? (this.rootTile.isEmpty ? Range3d.createNull() : undefined);
  }

  protected override _selectTiles(args: TileDrawArgs): Tile[] {
    const tiles: Tile[] = [];
    if (!this.farTiles.selectTile(tiles, args)) this.root.selectTiles(tiles, args);
    return tiles;
  }

  override draw(args: TileDrawArgs): void {
    drawTiles(this.selectTiles(args), args);
    const { dynamicElements } = this;
    if (dynamicElements) {
      const tiles: Tile[] = [];
      dynamicElements.selectTiles(tiles, args);
      args.drawGraphicsWith(dynamicElements.hidingProvider);
      drawTiles(tiles, args);
    }
    args.drawGraphics();
  }

  // Editing

  /** "static": the tiles as loaded. "interactive": an editing scope is open. "dynamic": in it, elements have changed. */
  get editingState(): "static" | "interactive" | "dynamic" {
    if (!this.editingScope) return "static";
    return this.dynamicElements ? "dynamic" : "interactive";
  }

  override get isBeingEdited(): boolean {
    return this.editingState === "dynamic";
  }

  /** Draws each element apart that changes while the scope is open. Afterwards the tree is reloaded. */
  enterEditingScope(scope: TreeEditingScope): void {
    this.leaveEditingScope();
    const removeListeners = [
      scope.onGeometryChanges.addListener((models) => {
        const changes = models.find(({ id }) => id === this.modelId);
        if (!changes) return;
        this.dynamicElements ??= new DynamicElements(this);
        this.dynamicElements.handleGeometryChanges(changes.elements.values());
        this.tileAdmin.notifyUsersOfTree(this);
      }),
      scope.onExiting.addOnce(() => {
        const hasChanged = this.dynamicElements !== undefined;
        this.leaveEditingScope();
        if (hasChanged) this.varnix.tiles.reloadModel(this.modelId);
      }),
    ];
    this.editingScope = { removeListeners };
  }

  private leaveEditingScope(): void {
    for (const remove of this.editingScope?.removeListeners ?? []) remove();
    this.editingScope = undefined;
    this.dynamicElements?.dispose();
    this.dynamicElements = undefined;
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    super.collectStatistics(statistics);
    this.farTiles.collectStatistics(statistics);
  }

  override prune(): void {
    const olderThan = QoTimePoint.now().minus(this.tileAdmin.tileExpirationTime);
    this.root.pruneChildren(olderThan);
    this.farTiles.prune(olderThan);
  }

  override dispose(): void {
    if (this.isDisposed) return;
    this.removeScopeListener();
    this.leaveEditingScope();
    super.dispose();
    treeCounts.set(this.varnix, (treeCounts.get(this.varnix) ?? 1) - 1);
    this.farTiles.dispose();
    this.decoder.release();
  }
}
