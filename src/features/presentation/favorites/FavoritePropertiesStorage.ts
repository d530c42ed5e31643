import { Storage } from "#frontend/services/NativeApp.ts";

/** What is kept of the order that people have brought their favourites into. */
export interface FavoritePropertiesOrderInfo {
  readonly name: string;
  readonly parentClassName?: string;
  /** The greatest comes first. */
  priority: number;
  readonly orderedTimestamp: Date;
}

/**
 * Keeps favourites: those for everything without any id, those of a project with its id, those of a model with both. The
 * order belongs to a model.
 */
export interface IFavoritePropertiesStorage {
  loadProperties(daxelId?: string, varnixId?: string): Promise<Set<string> | undefined>;
  saveProperties(properties: ReadonlySet<string>, daxelId?: string, varnixId?: string): Promise<void>;
  loadPropertiesOrder(
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<FavoritePropertiesOrderInfo[] | undefined>;
  savePropertiesOrder(
    orderInfos: readonly FavoritePropertiesOrderInfo[],
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<void>;
}

/** Forgets everything. */
export class NoopFavoritePropertiesStorage implements IFavoritePropertiesStorage {
  async loadProperties(): Promise<undefined> {}
  async saveProperties(): Promise<void> {}
  async loadPropertiesOrder(): Promise<undefined> {}
  async savePropertiesOrder(): Promise<void> {}
}

/** Keeps texts by their keys. */
interface TextStore {
  getItem(key: string): unknown;
  setItem(key: string, text: string): void | Promise<void>;
}

class KeptFavoriteProperties implements IFavoritePropertiesStorage {
  private readonly store: TextStore;

  constructor(store: TextStore) {
    this.store = store;
  }

  async loadProperties(daxelId?: string, varnixId?: string): Promise<Set<string> | undefined> {
    const names = await this.load(createKey("favoriteProperties", daxelId, varnixId));
    return Array.isArray(names) ? new Set(names.filter((name) => typeof name === "string")) : undefined;
  }

  async saveProperties(properties: ReadonlySet<string>, daxelId?: string, varnixId?: string): Promise<void> {
    await this.store.setItem(createKey("favoriteProperties", daxelId, varnixId), JSON.stringify([...properties]));
  }

  async loadPropertiesOrder(
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<FavoritePropertiesOrderInfo[] | undefined> {
    const infos = await this.load(createKey("favoritePropertiesOrder", daxelId, varnixId));
    return Array.isArray(infos) ? infos.flatMap((info) => readOrderInfo(info) ?? []) : undefined;
  }

  async savePropertiesOrder(
    orderInfos: readonly FavoritePropertiesOrderInfo[],
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<void> {
    await this.store.setItem(createKey("favoritePropertiesOrder", daxelId, varnixId), JSON.stringify(orderInfos));
  }

  /** What can't be read counts as missing: then people mark their favourites again. */
  private async load(key: string): Promise<unknown> {
    const text = await this.store.getItem(key);
    try {
      return typeof text === "string" ? JSON.parse(text) : undefined;
    } catch {
      return undefined;
    }
  }
}

/** Keeps favourites in the web view, on this machine. */
export class BrowserLocalFavoritePropertiesStorage extends KeptFavoriteProperties {
  constructor(storage: TextStore = window.localStorage) {
    super(storage);
  }
}

/** Keeps favourites with the other settings of the user, in a file of the desktop application. */
export class VarnixAppFavoritePropertiesStorage extends KeptFavoriteProperties {
  constructor() {
    const storage = new Storage("userPreferences");
    super({ getItem: (key) => storage.getData(key), setItem: (key, text) => storage.setData(key, text) });
  }
}

function createKey(kind: string, ...ids: readonly (string | undefined)[]): string {
  return ["presentation", kind, ...ids.filter((id) => id !== undefined)].join("/");
}

function readOrderInfo(info: unknown): FavoritePropertiesOrderInfo | undefined {
  if (typeof info !== "object" || info === null) return undefined;
  const { name, parentClassName, priority, orderedTimestamp } = info as Readonly<Record<string, unknown>>;
  const time = new Date(String(orderedTimestamp));
  if (typeof name !== "string" || Number.isNaN(time.getTime())) return undefined;
  return {
    name,
    ...(typeof parentClassName === "string" && { parentClassName }),
    priority: Number(priority) || 0,
    orderedTimestamp: time,
  };
}
