import { QoEvent } from "#core/events/QoEvent.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { varnixInitializationHandlers } from "#features/presentation/requests/varnixInitialization.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { FavoritePropertiesOrderInfo, IFavoritePropertiesStorage } from "./FavoritePropertiesStorage.ts";
import { getFieldInfos, getPropertyClassName } from "./favoriteNames.ts";

/** For what a property is a favourite. A question about a scope also counts the more general ones. */
export const FavoritePropertiesScope = { Global: 0, Daxel: 1, Varnix: 2 } as const;
export type FavoritePropertiesScope = (typeof FavoritePropertiesScope)[keyof typeof FavoritePropertiesScope];

/** The ids of a model and its project, as far as it has them. */
type ModelIds = Pick<VarnixConnection, "daxelId" | "varnixId">;

/** Knows which properties people want to see first, and in which order. */
export class FavoritePropertiesManager implements Disposable {
  readonly onFavoritesChanged = new QoEvent();
  private readonly storage: IFavoritePropertiesStorage;
  /** The names of a scope, by the ids of project and model. */
  private readonly names = new Map<string, Set<string>>();
  /** Keyed by the ids of project and model. */
  private readonly orders = new Map<string, FavoritePropertiesOrderInfo[]>();
  private readonly initializing = new Map<VarnixConnection, Promise<void>>();
  private readonly initializationHandler = {
    startInitialization: (varnix: VarnixConnection) => {
      // A failure is reported where the favourites are needed.
      this.ensureInitialized(varnix).catch(() => {});
    },
    ensureInitialized: (varnix: VarnixConnection) => this.ensureInitialized(varnix),
  };

  constructor({ storage }: { readonly storage: IFavoritePropertiesStorage }) {
    this.storage = storage;
    varnixInitializationHandlers.add(this.initializationHandler);
  }

  [Symbol.dispose](): void {
    varnixInitializationHandlers.delete(this.initializationHandler);
  }

  // Loading

  /** Loads the favourites of a model once. After a failure, the next call tries again. */
  async ensureInitialized(varnix: VarnixConnection): Promise<void> {
    if (this.orders.has(createKey(varnix))) return;
    const initializing = this.initializing.get(varnix) ?? this.initializeConnection(varnix);
    this.initializing.set(varnix, initializing);
    try {
      await initializing;
    } finally {
      this.initializing.delete(varnix);
    }
  }

  async initializeConnection(varnix: VarnixConnection): Promise<void> {
    const { daxelId, varnixId = "" } = varnix;
    for (const ids of getScopes(varnix)) {
      const key = createKey(ids);
      if (this.names.has(key)) continue;
      this.names.set(key, (await this.storage.loadProperties(ids.daxelId, ids.varnixId)) ?? new Set());
    }
    const order = (await this.storage.loadPropertiesOrder(daxelId, varnixId)) ?? [];
    this.orders.set(createKey(varnix), this.adjustOrder(varnix, order));
  }

  /** Throws unless the favourites of a model are loaded. */
  validateInitialization(varnix: VarnixConnection): void {
    if (this.orders.has(createKey(varnix))) return;
    throw new Error(
      `Favorite properties are not initialized for Varnix: '${varnix.varnixId}', in Daxel: '${varnix.daxelId}'. Call initializeConnection() with an VarnixConnection to initialize.`,
    );
  }

  // Questions

  /** Whether a field holds a favourite of a scope or of a more general one. */
  has(field: Field, varnix: VarnixConnection, scope: FavoritePropertiesScope): boolean {
    this.validateInitialization(varnix);
    const sets = getScopes(varnix)
      .slice(0, scope + 1)
      .map((ids) => this.names.get(createKey(ids)));
    return getFieldInfos(field).some(({ name }) => sets.some((names) => names?.has(name)));
  }

  async hasAsync(field: Field, varnix: VarnixConnection, scope: FavoritePropertiesScope): Promise<boolean> {
    await this.ensureInitialized(varnix);
    return this.has(field, varnix, scope);
  }

  /** Brings a list of fields into the order of favourites, and returns it. */
  sortFields(varnix: VarnixConnection, fields: Field[]): Field[] {
    this.validateInitialization(varnix);
    const { daxelId, varnixId } = varnix;
    const priorities = new Map(fields.map((field) => [field, this.getFieldPriority(field, daxelId, varnixId)]));
    const rank = (field: Field) => priorities.get(field) ?? -1;
    return fields.sort((a, b) => rank(b) - rank(a) || b.priority - a.priority || a.name.localeCompare(b.name));
  }

  async sortFieldsAsync(varnix: VarnixConnection, fields: Field[]): Promise<Field[]> {
    await this.ensureInitialized(varnix);
    return this.sortFields(varnix, fields);
  }

  /** -1 for a field that has no place in the order. */
  getFieldPriority(field: Field, daxelId: string | undefined, varnixId: string | undefined): number {
    const infos = getFieldOrderInfos(field, this.orders.get(createKey({ daxelId, varnixId })) ?? []);
    const latest = infos.toSorted((a, b) => b.orderedTimestamp.getTime() - a.orderedTimestamp.getTime()).at(0);
    return latest?.priority ?? -1;
  }

  // Changes

  async add(field: Field, varnix: VarnixConnection, scope: FavoritePropertiesScope): Promise<void> {
    await this.ensureInitialized(varnix);
    const names = getFieldInfos(field).map(({ name }) => name);
    await this.changeNames(varnix, [getScopes(varnix)[scope]], (known) => new Set([...known, ...names]));
  }

  /** Also takes the field out of the more general scopes: there it would still be a favourite. */
  async remove(field: Field, varnix: VarnixConnection, scope: FavoritePropertiesScope): Promise<void> {
    await this.ensureInitialized(varnix);
    const names = new Set(getFieldInfos(field).map(({ name }) => name));
    await this.changeNames(varnix, getScopes(varnix).slice(0, scope + 1), (known) => known.difference(names));
  }

  async clear(varnix: VarnixConnection, scope: FavoritePropertiesScope): Promise<void> {
    await this.ensureInitialized(varnix);
    await this.changeNames(varnix, [getScopes(varnix)[scope]], () => new Set());
  }

  /** Moves a favourite behind another one, or to the top. */
  async changeFieldPriority(varnix: VarnixConnection, field: Field, afterField: Field | undefined): Promise<void> {
    await this.ensureInitialized(varnix);
    const order = this.orders.get(createKey(varnix)) ?? [];
    const moved = createFieldOrderInfos(field).filter(({ name }) => order.some((info) => info.name === name));
    const others = order.filter(({ name }) => !moved.some((info) => info.name === name));
    const after = afterField ? getFieldOrderInfos(afterField, others) : [];
    const position = Math.max(-1, ...after.map((info) => others.indexOf(info))) + 1;
    await this.changeOrder(varnix, others.toSpliced(position, 0, ...moved));
  }

  private async changeNames(
    varnix: VarnixConnection,
    scopes: readonly ModelIds[],
    change: (names: ReadonlySet<string>) => Set<string>,
  ): Promise<void> {
    for (const ids of scopes) {
      const key = createKey(ids);
      const before = this.names.get(key) ?? new Set();
      const names = change(before);
      if (names.size === before.size && names.isSubsetOf(before)) continue;
      await this.storage.saveProperties(names, ids.daxelId, ids.varnixId);
      this.names.set(key, names);
    }
    await this.changeOrder(varnix, this.orders.get(createKey(varnix)) ?? []);
  }

  private async changeOrder(varnix: VarnixConnection, order: readonly FavoritePropertiesOrderInfo[]): Promise<void> {
    const adjusted = this.adjustOrder(varnix, order);
    await this.storage.savePropertiesOrder(adjusted, varnix.daxelId, varnix.varnixId ?? "");
    this.orders.set(createKey(varnix), adjusted);
    this.onFavoritesChanged.raiseEvent();
  }

  /** Drops what is no longer a favourite, adds what is new, and counts down to 1. */
  private adjustOrder(
    varnix: VarnixConnection,
    order: readonly FavoritePropertiesOrderInfo[],
  ): FavoritePropertiesOrderInfo[] {
    const missing = new Set(getScopes(varnix).flatMap((ids) => [...(this.names.get(createKey(ids)) ?? [])]));
    // If several entries have one name, the last stays.
    const kept = order.toReversed().filter(({ name }) => missing.delete(name));
    const added = Array.from(missing, (name) => createOrderInfo(name, getPropertyClassName(name)));
    const all = [...kept.reverse(), ...added];
    return all.map((info, index) => ({ ...info, priority: all.length - index }));
  }
}

/** Returns the scopes from the most general one on: everything, the project, the model. */
function getScopes({ daxelId, varnixId }: ModelIds): ModelIds[] {
  return [
    { daxelId: undefined, varnixId: undefined },
    { daxelId, varnixId: undefined },
    { daxelId, varnixId },
  ];
}

function createKey({ daxelId, varnixId }: ModelIds): string {
  return JSON.stringify([daxelId, varnixId]);
}

/** Fresh entries of the order for a field. */
export function createFieldOrderInfos(field: Field): FavoritePropertiesOrderInfo[] {
  return getFieldInfos(field).map(({ name, parentClassName }) => createOrderInfo(name, parentClassName));
}

/** The entries of a field, as far as the order has them. */
export function getFieldOrderInfos(
  field: Field,
  order: readonly FavoritePropertiesOrderInfo[],
): FavoritePropertiesOrderInfo[] {
  return getFieldInfos(field).flatMap(({ name }) => order.find((info) => info.name === name) ?? []);
}

function createOrderInfo(name: string, parentClassName: string | undefined): FavoritePropertiesOrderInfo {
  return { name, ...(parentClassName && { parentClassName }), priority: 0, orderedTimestamp: new Date() };
}
