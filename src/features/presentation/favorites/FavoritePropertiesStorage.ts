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

export const DefaultFavoritePropertiesStorageTypes = {
  Noop: "Noop",
  BrowserLocalStorage: "BrowserLocalStorage",
} as const;
export type DefaultFavoritePropertiesStorageTypes =
  (typeof DefaultFavoritePropertiesStorageTypes)[keyof typeof DefaultFavoritePropertiesStorageTypes];

export function createFavoritePropertiesStorage(
  type: DefaultFavoritePropertiesStorageTypes,
): IFavoritePropertiesStorage {
  return type === DefaultFavoritePropertiesStorageTypes.Noop
    ? new NoopFavoritePropertiesStorage()
    : new BrowserLocalFavoritePropertiesStorage();
}

/** Forgets everything. */
export class NoopFavoritePropertiesStorage implements IFavoritePropertiesStorage {
  async loadProperties(): Promise<undefined> {}
  async saveProperties(): Promise<void> {}
  async loadPropertiesOrder(): Promise<undefined> {}
  async savePropertiesOrder(): Promise<void> {}
}

/** Keeps favourites on this machine, for this user of it. */
export class BrowserLocalFavoritePropertiesStorage implements IFavoritePropertiesStorage {
  private readonly storage: Storage;

  constructor(storage: Storage = window.localStorage) {
    this.storage = storage;
  }

  async loadProperties(daxelId?: string, varnixId?: string): Promise<Set<string> | undefined> {
    const names = this.load(createKey("favoriteProperties", daxelId, varnixId));
    return Array.isArray(names) ? new Set(names.filter((name) => typeof name === "string")) : undefined;
  }

  async saveProperties(properties: ReadonlySet<string>, daxelId?: string, varnixId?: string): Promise<void> {
    this.storage.setItem(createKey("favoriteProperties", daxelId, varnixId), JSON.stringify([...properties]));
  }

  async loadPropertiesOrder(
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<FavoritePropertiesOrderInfo[] | undefined> {
    const infos = this.load(createKey("favoritePropertiesOrder", daxelId, varnixId));
    return Array.isArray(infos) ? infos.flatMap((info) => readOrderInfo(info) ?? []) : undefined;
  }

  async savePropertiesOrder(
    orderInfos: readonly FavoritePropertiesOrderInfo[],
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<void> {
    this.storage.setItem(createKey("favoritePropertiesOrder", daxelId, varnixId), JSON.stringify(orderInfos));
  }

  /** What can't be read counts as missing: then people mark their favourites again. */
  private load(key: string): unknown {
    try {
      return JSON.parse(this.storage.getItem(key) ?? "null");
    } catch {
      return undefined;
    }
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
