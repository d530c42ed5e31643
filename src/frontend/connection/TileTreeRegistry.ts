import { Dictionary } from "#core/collections/Dictionary.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** How far a tile tree, or the children of a tile, have been loaded. */
export const TileTreeLoadStatus = { NotLoaded: 0, Loading: 1, Loaded: 2, NotFound: 3 } as const;
export type TileTreeLoadStatus = (typeof TileTreeLoadStatus)[keyof typeof TileTreeLoadStatus];

/** What the registry knows of a tile tree; the trees themselves are made by the code that draws them. */
export interface RegisteredTree extends IDisposable {
  readonly id: string;
  readonly modelId: string;
  /** When the tree was last drawn or, if it never was, made. */
  readonly lastDrawn: QoTimePoint;
  /** Whether the tree follows the changes of its model by itself for now. */
  readonly isBeingEdited?: boolean;
}

/** Makes the tile trees of one kind. Suppliers are compared by identity, so a kind has one supplier object. */
export interface TileTreeSupplier<Id = never, Tree extends RegisteredTree = RegisteredTree> {
  /** Whether the trees depend on where on the earth the model lies. They are made again when that changes. */
  readonly isEcefDependent?: boolean;
  /** The order of tree ids; ids that compare as 0 share one tree. */
  compareTileTreeIds(lhs: Id, rhs: Id): number;
  /** Makes a tree; `undefined` when there is none for the id. */
  createTileTree(id: Id, connection: VarnixConnection): Promise<Tree | undefined>;
}

/** Holds the tile tree of one id, and loads it when it is first asked for. */
export class TileTreeOwner<Tree extends RegisteredTree = RegisteredTree, Id = unknown> implements IDisposable {
  readonly id: Id;
  readonly varnix: VarnixConnection;
  private readonly create: () => Promise<Tree | undefined>;
  private readonly onLoad: (owner: TileTreeOwner) => void;
  private status: TileTreeLoadStatus = TileTreeLoadStatus.NotLoaded;
  private tree: Tree | undefined;
  private _predecessor: Tree | undefined;
  private pending: Promise<Tree | undefined> | undefined;
  /** Counts loads and disposals, so that a load that ends knows whether it is still wanted. */
  private numAttempts = 0;

  /** `create` makes the tree; `onLoad` is called once it is there or known to be missing. */
  constructor(
    id: Id,
    varnix: VarnixConnection,
    create: () => Promise<Tree | undefined>,
    onLoad: (owner: TileTreeOwner) => void,
  ) {
    this.id = id;
    this.varnix = varnix;
    this.create = create;
    this.onLoad = onLoad;
  }

  get loadStatus(): TileTreeLoadStatus {
    return this.status;
  }

  /** The tree if it is loaded. Never starts to load it. */
  get tileTree(): Tree | undefined {
    return this.tree;
  }

  /** Returns the tree if it is loaded; otherwise starts to load it, unless that was tried before, and returns `undefined`. */
  load(): Tree | undefined {
    if (this.status === TileTreeLoadStatus.NotLoaded) void this.loadTree();
    return this.tree;
  }

  /** Loads the tree if needed. Resolves to `undefined` when there is none or it can't be loaded. */
  loadTree(): Promise<Tree | undefined> {
    if (this.status === TileTreeLoadStatus.Loaded || this.status === TileTreeLoadStatus.NotFound) {
      return Promise.resolve(this.tree);
    }
    this.status = TileTreeLoadStatus.Loading;
    this.pending ??= this.startLoading();
    return this.pending;
  }

  /** The tree from before `reload`, which is drawn until the new one can be. */
  get predecessor(): Tree | undefined {
    return this._predecessor;
  }

  /** Marks the tree as outdated, as its model has changed: the next use loads it again. */
  reload(): void {
    const { tree } = this;
    if (tree?.isBeingEdited) return;
    if (tree && !this._predecessor) {
      this._predecessor = tree;
      this.tree = undefined;
    }
    this.dropTree();
  }

  /** Called once the new tree can be drawn. */
  releasePredecessor(): void {
    this._predecessor?.dispose();
    this._predecessor = undefined;
  }

  /** Drops the tree; the next use loads it again. A load that is under way is given up. */
  dispose(): void {
    this.releasePredecessor();
    this.dropTree();
  }

  private dropTree(): void {
    this.tree?.dispose();
    this.tree = undefined;
    this.pending = undefined;
    this.numAttempts++;
    this.status = TileTreeLoadStatus.NotLoaded;
  }

  private async startLoading(): Promise<Tree | undefined> {
    const attempt = ++this.numAttempts;
    let tree: Tree | undefined;
    try {
      tree = await this.create();
    } catch (error) {
      if (attempt === this.numAttempts && this.varnix.isOpen) {
        Logger.logError("frontend.tiles", `Can't load a tile tree: ${error}`, { treeId: this.id });
      }
    }
    if (attempt !== this.numAttempts) {
      // The owner was disposed of meanwhile, and perhaps asked again.
      tree?.dispose();
      return this.pending;
    }
    this.pending = undefined;
    this.tree = tree;
    this.status = tree ? TileTreeLoadStatus.Loaded : TileTreeLoadStatus.NotFound;
    this.onLoad(this);
    return tree;
  }
}

/** The tile trees of one connection: one owner for each supplier and tree id. */
export class TileTreeRegistry implements Iterable<TileTreeOwner>, IDisposable {
  /** Raised when a tree of any connection has been loaded, or turned out to be missing. */
  static readonly onTreeLoad = new QoEvent<(owner: TileTreeOwner) => void>();
  /** Raised with each tile that lacks something of elements, whose geometry is damaged, too large or of an unknown kind. */
  readonly onIncompleteElements = new QoEvent<(elementIds: readonly Id64String[]) => void>();
  /** Raised with each tile of a reality model that can't be read. */
  readonly onIncompleteRealityModel = new QoEvent<(modelId: Id64String) => void>();

  private readonly varnix: VarnixConnection;
  private readonly ownersBySupplier = new Map<
    Pick<TileTreeSupplier, "isEcefDependent">,
    Dictionary<unknown, TileTreeOwner>
  >();
  private isDisposed = false;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    varnix.onEcefLocationChanged.addListener(() => this.resetEcefDependentTrees());
  }

  /** Returns the one owner for this id and supplier. Nothing is loaded yet. */
  getTileTreeOwner<Id, Tree extends RegisteredTree>(
    id: Id,
    supplier: TileTreeSupplier<Id, Tree>,
  ): TileTreeOwner<Tree, Id> {
    let owners = this.findOwners(supplier);
    if (!owners) {
      owners = new Dictionary<Id, TileTreeOwner<Tree, Id>>((lhs, rhs) => supplier.compareTileTreeIds(lhs, rhs));
      this.ownersBySupplier.set(supplier, owners as unknown as Dictionary<unknown, TileTreeOwner>);
    }
    const present = owners.get(id);
    if (present) return present;
    const create = async () => (this.isDisposed ? undefined : supplier.createTileTree(id, this.varnix));
    const owner = new TileTreeOwner<Tree, Id>(id, this.varnix, create, (loaded) =>
      TileTreeRegistry.onTreeLoad.raiseEvent(loaded),
    );
    owners.set(id, owner);
    return owner;
  }

  /** Returns the owners made so far for the supplier. */
  getTreeOwnersForSupplier<Id, Tree extends RegisteredTree>(
    supplier: TileTreeSupplier<Id, Tree>,
  ): Iterable<TileTreeOwner<Tree, Id>> {
    return this.findOwners(supplier)?.values() ?? [];
  }

  /** Drops the tree of an id, so that its next use makes it again. */
  resetTileTreeOwner<Id, Tree extends RegisteredTree>(id: Id, supplier: TileTreeSupplier<Id, Tree>): void {
    this.findOwners(supplier)?.get(id)?.dispose();
  }

  private resetEcefDependentTrees(): void {
    for (const [supplier, owners] of this.ownersBySupplier) {
      if (supplier.isEcefDependent) for (const owner of owners.values()) owner.dispose();
    }
  }

  /** Marks the trees of a model as outdated, and those that are being loaded, which may be of any model. */
  reloadModel(modelId: string): void {
    for (const owner of this)
      if (owner.tileTree?.modelId === modelId || owner.loadStatus === TileTreeLoadStatus.Loading) owner.reload();
  }

  /** Drops the trees that are not in use and have not been drawn since the time given. */
  purge(olderThan: QoTimePoint, treesInUse?: { has(tree: RegisteredTree): boolean }): void {
    for (const owner of this) {
      const tree = owner.tileTree;
      if (tree?.lastDrawn.before(olderThan) && !treesInUse?.has(tree)) owner.dispose();
    }
  }

  /** Drops all trees. Nothing is loaded from here on. */
  dispose(): void {
    this.isDisposed = true;
    for (const owner of this) owner.dispose();
    this.ownersBySupplier.clear();
  }

  /** Each dictionary holds only ids and trees of its supplier. */
  private findOwners<Id, Tree extends RegisteredTree>(
    supplier: TileTreeSupplier<Id, Tree>,
  ): Dictionary<Id, TileTreeOwner<Tree, Id>> | undefined {
    return this.ownersBySupplier.get(supplier) as Dictionary<Id, TileTreeOwner<Tree, Id>> | undefined;
  }

  *[Symbol.iterator](): Iterator<TileTreeOwner> {
    for (const owners of this.ownersBySupplier.values()) yield* owners.values();
  }
}
