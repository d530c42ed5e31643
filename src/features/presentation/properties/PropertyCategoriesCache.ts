import type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
import { favoriteCategoryName, type PropertyCategory } from "#ui/property/grid/PropertyData.ts";

/** A category of the grid, and what it is in. */
export interface CategoryEntry {
  readonly category: CategoryDescription;
  readonly parentName?: string | undefined;
}

/** Knows the categories of a descriptor, and that of the favourites. */
export class PropertyCategoriesCache {
  private readonly favorites: CategoryDescription;
  private readonly entries = new Map<string, CategoryEntry>();

  /** `wantNestedCategories` keeps categories within others; else all stand side by side. */
  constructor(
    categories: readonly CategoryDescription[],
    {
      favoritesLabel,
      wantNestedCategories,
    }: { readonly favoritesLabel: string; readonly wantNestedCategories: boolean },
  ) {
    this.favorites = { name: favoriteCategoryName, label: favoritesLabel, priority: Number.MAX_SAFE_INTEGER };
    for (const category of [this.favorites, ...categories])
      this.entries.set(category.name, {
        category,
        parentName: wantNestedCategories ? category.parent?.name : undefined,
      });
  }

  getEntry(name: string): CategoryEntry | undefined {
    return this.entries.get(name);
  }

  /** The category in which favourites of a category are shown: one list for all. */
  getFavoriteCategory(_category: CategoryDescription): CategoryDescription {
    return this.favorites;
  }

  /** Makes the categories that have records in them or below them, in the order that `sort` brings them into. */
  createPropertyCategories(
    isUsed: (name: string) => boolean,
    sort: (categories: CategoryDescription[]) => void,
  ): PropertyCategory[] {
    const create = (parentName: string | undefined): PropertyCategory[] => {
      const inside = [...this.entries.values()].filter((entry) => entry.parentName === parentName);
      const categories = inside.map(({ category }) => category);
      sort(categories);
      return categories.flatMap(({ name, label }) => {
        const childCategories = create(name);
        if (!isUsed(name) && childCategories.length === 0) return [];
        return { name, label, expand: true, ...(childCategories.length > 0 && { childCategories }) };
      });
    };
    return create(undefined);
  }
}
