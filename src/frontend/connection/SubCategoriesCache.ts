import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { Id64, type Id64Arg, type Id64Set, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** A load that is under way. */
export interface SubCategoriesRequest {
  readonly missingCategoryIds: Id64Set;
  /** Resolves to whether the answer was taken into the cache. Never rejects. */
  readonly promise: Promise<boolean>;
  cancel(): void;
}

export interface SubCategoryInfo {
  readonly id: Id64String;
  readonly categoryId: Id64String;
  readonly appearance: SubCategoryAppearance;
}

export interface CategoryInfo {
  readonly id: Id64String;
  readonly subCategories: ReadonlyMap<Id64String, SubCategoryInfo>;
}

/** Keeps the sub-categories of a connection's categories, and what they look like. */
export class SubCategoriesCache {
  private readonly varnix: VarnixConnection;
  private readonly byCategoryId = new Map<Id64String, Id64Set>();
  private readonly appearances = new Map<Id64String, SubCategoryAppearance>();
  /** Categories that have changed since they were loaded. */
  private readonly staleCategoryIds = new Set<Id64String>();
  /** Answers to questions from before the last change are out of date. */
  private generation = 0;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  /** `undefined` while the category isn't loaded. */
  getSubCategories(categoryId: Id64String): ReadonlySet<Id64String> | undefined {
    return this.byCategoryId.get(categoryId);
  }

  /** `undefined` while the sub-category isn't loaded. */
  getSubCategoryAppearance(subCategoryId: Id64String): SubCategoryAppearance | undefined {
    return this.appearances.get(subCategoryId);
  }

  /** Loads what is missing. `undefined` when nothing is. */
  load(categoryIds: Id64Arg): SubCategoriesRequest | undefined {
    const missingCategoryIds = this.getMissing(categoryIds);
    if (!missingCategoryIds) return undefined;
    let isCanceled = false;
    const cancel = () => {
      isCanceled = true;
    };
    return { missingCategoryIds, promise: this.loadMissing(missingCategoryIds, () => isCanceled), cancel };
  }

  /** Takes over the sub-categories of categories as they are now. */
  addLoaded(categoryIds: Iterable<Id64String>, rows: readonly SubCategoryProps[]): void {
    this.processResults(rows, new Set(categoryIds));
  }

  /** Loads the sub-categories of all categories that elements in space belong to. */
  async loadAllUsedSpatialSubCategories(): Promise<void> {
    if (!this.varnix.isOpen) return;
    const generation = this.generation;
    try {
      const rows = await this.varnix.read.queryAllUsedSpatialSubCategories(this.varnix.getRpcProps());
      if (generation !== this.generation) return;
      const stale = new Set(this.staleCategoryIds);
      for (const row of rows)
        this.add(row.parentId, row.id, createSubCategoryAppearance(row.appearance), stale.has(row.parentId));
      // They may have lost sub-categories, which only a load of their own finds out.
      for (const id of stale) this.staleCategoryIds.add(id);
    } catch (error) {
      Logger.logError(FrontendLoggerCategory.VarnixConnection, error);
    }
  }

  /** Returns each of the categories with its sub-categories. */
  async getCategoryInfo(categoryIds: Id64Arg): Promise<Map<Id64String, CategoryInfo>> {
    await this.load(categoryIds)?.promise;
    const infos = new Map<Id64String, CategoryInfo>();
    for (const id of Id64.iterable(categoryIds)) {
      const subCategories = this.mapSubCategories(id, this.byCategoryId.get(id) ?? []);
      infos.set(id, { id, subCategories });
    }
    return infos;
  }

  async getSubCategoryInfo(categoryId: Id64String, subCategoryIds: Id64Arg): Promise<Map<Id64String, SubCategoryInfo>> {
    await this.load(categoryId)?.promise;
    return this.mapSubCategories(categoryId, Id64.iterable(subCategoryIds));
  }

  /** Forgets what is known of categories, or of all categories without an argument. */
  invalidate(categoryIds?: Iterable<Id64String>): void {
    this.generation++;
    for (const id of categoryIds ?? this.byCategoryId.keys()) this.staleCategoryIds.add(id);
  }

  /** Finds the categories that sub-categories belong to, among those that are loaded. */
  findCategoriesOf(subCategoryIds: ReadonlySet<Id64String>): Id64String[] {
    const categoryIds: Id64String[] = [];
    for (const [categoryId, ids] of this.byCategoryId)
      if (!ids.isDisjointFrom(subCategoryIds)) categoryIds.push(categoryId);
    return categoryIds;
  }

  /** Adds one sub-category. `override` replaces an appearance that is known already. */
  add(categoryId: Id64String, subCategoryId: Id64String, appearance: SubCategoryAppearance, override: boolean): void {
    let ids = this.byCategoryId.get(categoryId);
    if (!ids) {
      ids = new Set();
      this.byCategoryId.set(categoryId, ids);
    }
    ids.add(subCategoryId);
    this.staleCategoryIds.delete(categoryId);
    if (override || !this.appearances.has(subCategoryId)) this.appearances.set(subCategoryId, appearance);
  }

  private getMissing(categoryIds: Id64Arg): Id64Set | undefined {
    const missing: Id64Set = new Set();
    for (const id of Id64.iterable(categoryIds))
      if (Id64.isValid(id) && (!this.byCategoryId.has(id) || this.staleCategoryIds.has(id))) missing.add(id);
    return missing.size > 0 ? missing : undefined;
  }

  private async loadMissing(categoryIds: Id64Set, isCanceled: () => boolean): Promise<boolean> {
    try {
      while (this.varnix.isOpen && !isCanceled()) {
        const generation = this.generation;
        const rows = await this.varnix.read.querySubCategories(this.varnix.getRpcProps(), [...categoryIds]);
        if (isCanceled()) return false;
        // An edit has overtaken the answer: ask again, or the category's elements would stay hidden.
        if (generation !== this.generation) continue;
        this.processResults(rows, categoryIds);
        return true;
      }
    } catch (error) {
      if (this.varnix.isOpen) Logger.logError(FrontendLoggerCategory.VarnixConnection, error);
    }
    return false;
  }

  private processResults(rows: readonly SubCategoryProps[], refreshedCategoryIds: Id64Set): void {
    const former = new Map<Id64String, Id64Set | undefined>();
    for (const id of refreshedCategoryIds) {
      former.set(id, this.byCategoryId.get(id));
      this.byCategoryId.set(id, new Set());
      this.staleCategoryIds.delete(id);
    }
    for (const row of rows) this.add(row.parentId, row.id, createSubCategoryAppearance(row.appearance), true);
    for (const [categoryId, formerIds] of former)
      for (const id of formerIds ?? []) if (!this.byCategoryId.get(categoryId)?.has(id)) this.appearances.delete(id);
  }

  private mapSubCategories(categoryId: Id64String, ids: Iterable<Id64String>): Map<Id64String, SubCategoryInfo> {
    const infos = new Map<Id64String, SubCategoryInfo>();
    for (const id of ids) {
      const appearance = this.appearances.get(id);
      if (appearance) infos.set(id, { id, categoryId, appearance });
    }
    return infos;
  }
}

/** What can't be read looks like a sub-category without settings: its elements are still to be seen. */
function createSubCategoryAppearance(json: string | undefined): SubCategoryAppearance {
  try {
    return new SubCategoryAppearance(json ? JSON.parse(json) : undefined);
  } catch (error) {
    Logger.logWarning(FrontendLoggerCategory.VarnixConnection, `Unreadable appearance: ${error}`);
    return SubCategoryAppearance.defaults;
  }
}

/** The loads that one viewport waits for. Its callbacks run in the order of the pushes. */
export class SubCategoriesQueue {
  private readonly requests = new Set<SubCategoriesRequest>();
  private last: Promise<void> | undefined;
  private isDisposed = false;

  get isEmpty(): boolean {
    return this.last === undefined;
  }

  /** Calls back once the categories are loaded, at once if they are, with whether any sub-categories were loaded. */
  push(cache: SubCategoriesCache, categoryIds: Id64Arg, callback: (anyLoaded: boolean) => void): void {
    if (this.isDisposed) return;
    const request = cache.load(categoryIds);
    if (!request && !this.last) {
      callback(false);
      return;
    }
    if (request) this.requests.add(request);
    const previous = this.last;
    const finish = async () => {
      await previous;
      const anyLoaded = (await request?.promise) ?? false;
      if (request) this.requests.delete(request);
      if (this.last === current) this.last = undefined;
      if (!this.isDisposed) callback(anyLoaded);
    };
    // Not at once: `finish` compares with `current`.
    const current: Promise<void> = Promise.resolve().then(finish);
    this.last = current;
  }

  dispose(): void {
    this.isDisposed = true;
    for (const request of this.requests) request.cancel();
    this.requests.clear();
  }
}
