/*
 * Wraps another storage and holds in memory what could not be saved there while offline. Each save
 * reserves the entry of its scope before it writes, and afterwards settles the entry only if the
 * reservation still stands, so of overlapping saves the latest decides. Loads prefer a held value
 * to the wrapped storage. A change to Online sends the held values through the same save path
 * again.
 */
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { compareStrings } from "#core/collections/compare.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { ConnectivityInformationProvider } from "./ConnectivityInformationProvider.ts";
import { DictionaryWithReservations } from "./DictionaryWithReservations.ts";
import type { FavoritePropertiesOrderInfo, IFavoritePropertiesStorage } from "./FavoritePropertiesStorage.ts";

type Scope = readonly [daxelId: string | undefined, varnixId: string | undefined];

/**
 * Each call builds a new array for its scope, so scopes are compared by content. JSON turns an
 * undefined id into null, which keeps it distinct from an empty string.
 */
function compareScopes(a: Scope, b: Scope): number {
  return compareStrings(JSON.stringify(a), JSON.stringify(b));
}

export interface OfflineCachingFavoritePropertiesStorageProps {
  readonly impl: IFavoritePropertiesStorage;
  /**
   * Disposed together with the storage, even if the caller passed it in.
   */
  readonly connectivityInfo?: ConnectivityInformationProvider;
}

/** Keeps what another storage can't save without the internet, and saves it there when the page is online again. */
export class OfflineCachingFavoritePropertiesStorage implements IFavoritePropertiesStorage, Disposable {
  private readonly impl: IFavoritePropertiesStorage;
  private readonly connectivityInfo: ConnectivityInformationProvider;
  private readonly stopListening: () => void;
  private readonly unsavedProperties = new DictionaryWithReservations<Scope, ReadonlySet<string>>(compareScopes);
  private readonly unsavedOrders = new DictionaryWithReservations<Scope, readonly FavoritePropertiesOrderInfo[]>(
    compareScopes,
  );

  constructor({
    impl,
    connectivityInfo = new ConnectivityInformationProvider(),
  }: OfflineCachingFavoritePropertiesStorageProps) {
    this.impl = impl;
    this.connectivityInfo = connectivityInfo;
    this.stopListening = connectivityInfo.onInternetConnectivityChanged.addListener(({ status }) => {
      if (status === InternetConnectivityStatus.Online) this.saveUnsaved().catch(UnexpectedErrors.handle);
    });
  }

  [Symbol.dispose](): void {
    this.stopListening();
    this.connectivityInfo[Symbol.dispose]();
  }

  async loadProperties(daxelId?: string, varnixId?: string): Promise<Set<string> | undefined> {
    const unsaved = this.unsavedProperties.get([daxelId, varnixId]);
    // The copy keeps callers from changing the held set. An empty held set still counts, but an
    // entry that is only reserved gives undefined, so during a save the wrapped storage is asked.
    return unsaved ? new Set(unsaved) : this.impl.loadProperties(daxelId, varnixId);
  }

  saveProperties(properties: ReadonlySet<string>, daxelId?: string, varnixId?: string): Promise<void> {
    return this.save(this.unsavedProperties, [daxelId, varnixId], properties, () =>
      this.impl.saveProperties(properties, daxelId, varnixId),
    );
  }

  async loadPropertiesOrder(
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<FavoritePropertiesOrderInfo[] | undefined> {
    const unsaved = this.unsavedOrders.get([daxelId, varnixId]);
    return unsaved ? [...unsaved] : this.impl.loadPropertiesOrder(daxelId, varnixId);
  }

  savePropertiesOrder(
    orderInfos: readonly FavoritePropertiesOrderInfo[],
    daxelId: string | undefined,
    varnixId: string,
  ): Promise<void> {
    return this.save(this.unsavedOrders, [daxelId, varnixId], orderInfos, () =>
      this.impl.savePropertiesOrder(orderInfos, daxelId, varnixId),
    );
  }

  private async save<V>(
    unsaved: DictionaryWithReservations<Scope, V>,
    scope: Scope,
    value: V,
    write: () => Promise<void>,
  ): Promise<void> {
    // Has to be read before reserving, which drops the value. Otherwise a failed retry would lose
    // what it tried to save.
    const before = unsaved.get(scope);
    const reservation = unsaved.reserve(scope);
    try {
      await write();
      unsaved.reservedDelete(scope, reservation);
    } catch (error) {
      // Asked after the failure, so a connection lost during the write counts as offline too.
      const isOffline = this.connectivityInfo.status === InternetConnectivityStatus.Offline;
      // A failure while online leaves everything as it was.
      const kept = isOffline ? value : before;
      // If {a} is held and saving {b} fails while online, {a} is held again. If nothing was held,
      // the reservation is removed.
      if (kept === undefined) unsaved.reservedDelete(scope, reservation);
      else unsaved.reservedSet(scope, kept, reservation);
      // Offline the promise resolves, so to the caller a kept value looks like a saved one.
      if (!isOffline) throw error;
    }
  }

  private async saveUnsaved(): Promise<void> {
    // Collected first and started after the walk, because each save changes the dictionary that is
    // being walked.
    const saves: (() => Promise<void>)[] = [];
    this.unsavedProperties.forEach((scope, value) => {
      saves.push(() => this.saveProperties(value, ...scope));
    });
    this.unsavedOrders.forEach(([daxelId, varnixId = ""], value) => {
      saves.push(() => this.savePropertiesOrder(value, daxelId, varnixId));
    });
    // The saves run side by side. The first failure rejects the whole, but the others go on and
    // settle their own entries.
    await Promise.all(saves.map((save) => save()));
  }
}
