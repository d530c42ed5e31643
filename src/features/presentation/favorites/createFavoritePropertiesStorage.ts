/*
 * Builds the favourites storage for one of three string kinds, so that callers depend on the
 * shared interface and not on a concrete class.
 */
import {
  BrowserLocalFavoritePropertiesStorage,
  type IFavoritePropertiesStorage,
  NoopFavoritePropertiesStorage,
  VarnixAppFavoritePropertiesStorage,
} from "./FavoritePropertiesStorage.ts";
import { OfflineCachingFavoritePropertiesStorage } from "./OfflineCachingFavoritePropertiesStorage.ts";

export const DefaultFavoritePropertiesStorageTypes = {
  Noop: "Noop",
  BrowserLocalStorage: "BrowserLocalStorage",
  UserPreferencesStorage: "UserPreferencesStorage",
} as const;
export type DefaultFavoritePropertiesStorageTypes =
  (typeof DefaultFavoritePropertiesStorageTypes)[keyof typeof DefaultFavoritePropertiesStorageTypes];

export function createFavoritePropertiesStorage(
  type: DefaultFavoritePropertiesStorageTypes,
): IFavoritePropertiesStorage {
  // There is no default case: under strict null checks, a kind that is added above but not here
  // fails to compile, because the function could end without returning.
  switch (type) {
    case "Noop":
      return new NoopFavoritePropertiesStorage();
    case "BrowserLocalStorage":
      return new BrowserLocalFavoritePropertiesStorage();
    case "UserPreferencesStorage":
      // Only this kind is wrapped: the caching storage gets the other one as its `impl`.
      return new OfflineCachingFavoritePropertiesStorage({ impl: new VarnixAppFavoritePropertiesStorage() });
  }
}
