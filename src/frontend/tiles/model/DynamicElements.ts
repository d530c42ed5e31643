/*
 * Draws the changed elements of a model as tiles of their own, while a provider hides them in the
 * model's tiles. `handleGeometryChanges` sorts changes into living elements and deleted ids. Each
 * living element requests graphics by tolerance as views select it, and falls back on older ones
 * until they arrive. An element is hidden in the model's tiles only once it has something ready to
 * draw, so it doesn't vanish in between; `hidingProvider` must therefore be read again as tiles
 * load.
 */
import type { ElementGeometryChange } from "#common/element/ElementGeometryChange.ts";
import type {
  AppearanceSource,
  FeatureAppearanceProvider,
  FeatureArguments,
} from "#common/render/FeatureAppearanceProvider.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Tile, type TileContent, type TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { readElementGraphics } from "#frontend/tiles/vxtl/readElementGraphics.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { VarnixTileTree } from "./VarnixTileTree.ts";

/** How fine curves of changed elements may get, as powers of ten of a metre. */
const [finestTolerance, coarsestTolerance] = [-4, 1];

/** The graphics of one element in one state, with one tolerance. */
class ElementGraphicsTile extends Tile {
  /**
   * Only narrows the type. Without `declare`, a field defined here could overwrite the value that
   * the base class has set.
   */
  declare readonly tree: VarnixTileTree;
  readonly toleranceLog10: number;
  private readonly elementId: Id64String;

  constructor(tree: VarnixTileTree, elementId: Id64String, version: number, range: Range3d, toleranceLog10: number) {
    // The version separates the states of an element and the tolerance its levels of detail: "0x1c
    // 2 -3" is the third state with curves to a millimetre.
    const contentId = `${elementId} ${version} ${toleranceLog10}`;
    super({ contentId, range, maximumSize: tree.tileScreenSize, isLeaf: true }, tree);
    this.elementId = elementId;
    this.toleranceLog10 = toleranceLog10;
  }

  override get channel(): TileRequestChannel {
    return this.tree.tileAdmin.channels.elementGraphics;
  }

  protected override _loadChildren(resolve: (children: undefined) => void): void {
    resolve(undefined);
  }

  override async requestContent(): Promise<TileResponse> {
    const { tileAdmin, varnix } = this.tree;
    const { elementId, toleranceLog10 } = this;
    const bytes = await tileAdmin.requestElementGraphics(varnix, { id: this.contentId, elementId, toleranceLog10 });
    // An element may have lost its geometry.
    return bytes ?? new Uint8Array();
  }

  override async readContent(response: NonNullable<TileResponse>, _system: RenderSystem): Promise<TileContent> {
    const isEmpty = !(response instanceof Uint8Array) || response.length === 0;
    if (isEmpty) return { isLeaf: true };
    const { varnix, modelId } = this.tree;
    const options = { tileId: this.contentId, timeline: this.tree.options.timeline };
    return { isLeaf: true, graphic: await readElementGraphics(response, varnix, modelId, options) };
  }
}

/** A changed element: its graphics now and, until they are there, those from before the last change. */
class ChangedElement {
  private readonly tree: VarnixTileTree;
  private readonly id: Id64String;
  private change: ElementGeometryChange;
  private range: Range3d;
  /**
   * Goes up with each change and into the content ids of tiles made afterwards.
   */
  private version = 0;
  /**
   * Tiles of the current state, at most one for each tolerance, made when a view first needs them.
   */
  private tiles: ElementGraphicsTile[] = [];
  /**
   * Ready tiles of the latest earlier state that had any.
   */
  private outdatedTiles: ElementGraphicsTile[] = [];

  constructor(tree: VarnixTileTree, change: ElementGeometryChange, range: Range3d) {
    this.tree = tree;
    this.id = change.id;
    this.change = change;
    this.range = range;
  }

  /** Whether there is something to draw in place of the model's own tiles. */
  get isReady(): boolean {
    return this.tiles.some((tile) => tile.isReady) || this.outdatedTiles.length > 0;
  }

  /**
   * Starts a new state without losing the picture of the old one. New tiles aren't made here but
   * when a view selects the element.
   */
  update(change: ElementGeometryChange, range: Range3d): void {
    // Scopes tell of all changes since they began each time.
    if (change === this.change) return;
    this.change = change;
    const ready = this.tiles.filter((tile) => tile.isReady);
    for (const tile of this.tiles) if (!tile.isReady) tile.dispose();
    // If nothing of the last state was ready, the older tiles stay. When states 1 and 2 follow
    // quickly on a ready state 0, that one is drawn until a tile of state 2 arrives.
    if (ready.length > 0) {
      for (const tile of this.outdatedTiles) tile.dispose();
      this.outdatedTiles = ready;
    }
    this.tiles = [];
    this.range = range;
    this.version++;
  }

  selectTiles(selected: Tile[], args: TileDrawArgs): void {
    if (this.range.isNull) return;
    const tile = this.findTile(args);
    // Comes before the tile is marked or requested, so elements out of view load nothing.
    if (tile.isRegionCulled(args)) return;
    args.markUsed(tile);
    args.markSelected(tile);
    if (!tile.isReady) args.insertMissing(tile);
    // The wanted tile is best, then another tolerance of the same state, and only then an outdated
    // one.
    const drawn = tile.isReady ? tile : (this.tiles.find(({ isReady }) => isReady) ?? this.outdatedTiles[0]);
    if (drawn) selected.push(drawn);
    // Outdated tiles go only when the wanted tile is ready. That tile is then the one drawn, so
    // none that was just selected is disposed.
    if (!tile.isReady || this.outdatedTiles.length === 0) return;
    for (const outdated of this.outdatedTiles) outdated.dispose();
    this.outdatedTiles = [];
  }

  /** Returns the tile whose curves are off by less than a pixel. */
  private findTile(args: TileDrawArgs): ElementGraphicsTile {
    const box = args.location.multiplyRange(this.range);
    const radius = box.diagonal().magnitude() / 2;
    // The closest point of the sphere around the box has the smallest pixels, so the tolerance
    // suits the part seen largest.
    const metresPerPixel = args.computePixelSizeInMetersAtClosestPoint(box.center, radius);
    // Rounded down to stay below a pixel: 0.03 metres per pixel gives floor(-1.52) = -2, a
    // centimetre. A size of 0 counts as 1 metre, as its logarithm would be infinite. The next line
    // keeps the power from -4 to 1.
    const wanted = Math.floor(Math.log10(metresPerPixel || 1));
    const tolerance = Math.min(coarsestTolerance, Math.max(finestTolerance, wanted));
    let tile = this.tiles.find(({ toleranceLog10 }) => toleranceLog10 === tolerance);
    if (!tile) {
      tile = new ElementGraphicsTile(this.tree, this.id, this.version, this.range, tolerance);
      this.tiles.push(tile);
    }
    return tile;
  }

  dispose(): void {
    for (const tile of [...this.tiles, ...this.outdatedTiles]) tile.dispose();
    this.tiles = [];
    this.outdatedTiles = [];
  }
}

/** The elements of a model that have changed since an editing scope began, drawn one by one. */
export class DynamicElements {
  private readonly tree: VarnixTileTree;
  private readonly elements = new Map<Id64String, ChangedElement>();
  /**
   * These have no graphics to wait for, so they are hidden at once.
   */
  private readonly deletedIds = new Set<Id64String>();
  private hidden: { readonly ids: string; readonly provider: FeatureAppearanceProvider } | undefined;

  constructor(tree: VarnixTileTree) {
    this.tree = tree;
  }

  /**
   * Applies changes in their order, so the last one for an id counts. One without a range means
   * that the element has no geometry left.
   */
  handleGeometryChanges(changes: Iterable<ElementGeometryChange>): void {
    for (const change of changes) {
      const { id, range } = change;
      const element = this.elements.get(id);
      if (!range) {
        element?.dispose();
        this.elements.delete(id);
        this.deletedIds.add(id);
        continue;
      }
      // An element that was deleted may come back, for instance when the deletion is undone.
      this.deletedIds.delete(id);
      if (element) element.update(change, range);
      else this.elements.set(id, new ChangedElement(this.tree, change, range));
    }
  }

  selectTiles(selected: Tile[], args: TileDrawArgs): void {
    for (const element of this.elements.values()) element.selectTiles(selected, args);
  }

  /** Hides, in the model's own tiles, what is drawn apart or gone. The same object as long as those elements are the same. */
  get hidingProvider(): FeatureAppearanceProvider {
    // With 0x5 deleted, 0x7 ready and 0x9 still loading, the key is "0x5,0x7". Once 0x9 is ready
    // the key differs, and a new provider tells callers that appearances have changed.
    const ids = [...this.deletedIds];
    for (const [id, element] of this.elements) if (element.isReady) ids.push(id);
    const key = ids.join();
    if (this.hidden?.ids !== key) this.hidden = { ids: key, provider: createHidingProvider(new Uint32Set(ids)) };
    return this.hidden.provider;
  }

  dispose(): void {
    for (const element of this.elements.values()) element.dispose();
    this.elements.clear();
  }
}

/**
 * An undefined appearance hides a feature; all others get the one from `source`. The first two
 * arguments are the halves of the element id, as the set looks them up.
 */
function createHidingProvider(ids: Uint32Set): FeatureAppearanceProvider {
  return {
    getFeatureAppearance: (source: AppearanceSource, ...feature: FeatureArguments) =>
      ids.has(feature[0], feature[1]) ? undefined : source.getAppearance(...feature),
  };
}
