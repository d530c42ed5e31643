import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import { type CategoryInfo, SubCategoriesCache, type SubCategoryInfo } from "./SubCategoriesCache.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** The categories of a connection. What was asked for stays at hand. */
export class ConnectionCategories {
  readonly cache: SubCategoriesCache;

  constructor(varnix: VarnixConnection) {
    this.cache = new SubCategoriesCache(varnix);
  }

  /** Returns each of the categories with its sub-categories. */
  getCategoryInfo(categoryIds: Id64Arg): Promise<Map<Id64String, CategoryInfo>> {
    return this.cache.getCategoryInfo(categoryIds);
  }

  /** Returns some sub-categories of a category. */
  getSubCategoryInfo(args: {
    readonly category: Id64String;
    readonly subCategories: Id64Arg;
  }): Promise<Map<Id64String, SubCategoryInfo>> {
    return this.cache.getSubCategoryInfo(args.category, args.subCategories);
  }
}
