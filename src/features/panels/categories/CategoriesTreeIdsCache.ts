/*
 * Reads the categories, containers and sub-categories of a model once, and answers from memory
 * where each lies in the tree. `load` is the way to get an instance, as the constructor is
 * private; afterwards nothing changes, so a changed model needs a new cache. The maps go from
 * child to parent, and levels and paths are worked out from them on request. This relies on a
 * container and the model inside it having the same id: a parent model that is a key in the map of
 * containers is itself a container.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { ContentCounts } from "#features/panels/visibility/ContentCounts.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import {
  type CategoriesViewType,
  definitionContainerClass,
  getCategoryClasses,
  subCategoryClass,
} from "./categoryClasses.ts";

export interface CategoriesTreeHierarchyConfig {
  /** Whether categories without elements are listed. */
  readonly showEmptyCategories: boolean;
}

/**
 * One shared object, so a tree without a config of its own sees the same dependency at each
 * render.
 */
export const defaultCategoriesTreeHierarchyConfig: CategoriesTreeHierarchyConfig = { showEmptyCategories: false };

interface CategoriesTreeIdsCacheProps {
  readonly queryExecutor: EntoSqlQueryExecutor;
  readonly viewType: CategoriesViewType;
  readonly hierarchyConfig: CategoriesTreeHierarchyConfig;
  /** Counts of the elements that the kind of view shows. They are awaited together with what the cache reads itself. */
  readonly counts: ContentCounts | Promise<ContentCounts>;
}

export interface ContainerContent {
  readonly categories: readonly Id64String[];
  readonly definitionContainers: readonly Id64String[];
}

/**
 * From the id of an instance to the id of the model it lies in.
 */
type Parents = ReadonlyMap<Id64String, Id64String>;

/** Knows which categories of a model are listed, and what they lie in, without asking the backend again. */
export class CategoriesTreeIdsCache {
  readonly viewType: CategoriesViewType;
  readonly counts: ContentCounts;
  /** Whether the schema of the model has containers. Early ones don't. */
  readonly isDefinitionContainerSupported: boolean;
  /** The model that each listed category lies in. */
  private readonly categories: Parents;
  private readonly containers: Parents;
  /**
   * Holds sub-categories of unlisted and undivided categories too; go through `getSubCategories`
   * for those that have nodes.
   */
  private readonly subCategories: ReadonlyMap<Id64String, readonly Id64String[]>;

  private constructor(
    viewType: CategoriesViewType,
    counts: ContentCounts,
    categories: Parents,
    containers: Parents | undefined,
    subCategories: ReadonlyMap<Id64String, readonly Id64String[]>,
  ) {
    this.viewType = viewType;
    this.counts = counts;
    this.categories = categories;
    this.isDefinitionContainerSupported = containers !== undefined;
    // With an empty map no model counts as a container, so all categories end up at the root.
    this.containers = containers ?? new Map();
    this.subCategories = subCategories;
  }

  static async load(props: CategoriesTreeIdsCacheProps): Promise<CategoriesTreeIdsCache> {
    const { queryExecutor, viewType, hierarchyConfig } = props;
    const query = (entosql: string) =>
      collect(
        genericExecuteQuery({
          queryExecutor,
          query: { entosql },
          config: { rowFormat: "Indexes", limit: "unbounded" },
          parseQueryRow: (row) => [String(row[0]), String(row[1])] as const,
        }),
      );
    // `IS NOT TRUE` also keeps rows where the flag is null. Private sub-categories are dropped
    // here, before they are counted, so a category with one public and one private sub-category
    // shows none.
    const read = (className: string, parent: "Model" | "Parent") =>
      query(
        `SELECT EntoInstanceId, ${parent}.Id FROM ${className} WHERE IsPrivate IS NOT TRUE ORDER BY EntoInstanceId`,
      );
    // Looks the class up in the schema first, because selecting from a class that isn't there
    // would fail. `undefined` means no such class; an empty list means a model that has the class
    // but no containers.
    const readContainers = async () =>
      (await query(containerClassQuery)).length > 0 ? read(definitionContainerClass, "Model") : undefined;
    // If one of these fails, the whole load fails; a partly filled cache doesn't come about.
    const [counts, categories, containers, subCategories] = await Promise.all([
      props.counts,
      read(getCategoryClasses(viewType).category, "Model"),
      readContainers(),
      read(subCategoryClass, "Parent"),
    ]);
    // Uses the counts, which is why the filter has to wait for them although the categories are
    // already read.
    const isListed = ([id]: readonly [Id64String, Id64String]) =>
      hierarchyConfig.showEmptyCategories || counts.modelsWith(id).size > 0;
    const byCategory = Map.groupBy(subCategories, ([, category]) => category);
    return new CategoriesTreeIdsCache(
      viewType,
      counts,
      new Map(categories.filter(isListed)),
      containers && new Map(containers),
      new Map(byCategory.entries().map(([category, rows]) => [category, rows.map(([id]) => id)])),
    );
  }

  /** Returns the sub-categories that people can tell apart: none for a category with a single one. */
  getSubCategories(category: Id64String): readonly Id64String[] {
    // A single sub-category adds nothing to its category, so two is the least that gives nodes.
    const ids = this.subCategories.get(category) ?? [];
    return ids.length > 1 ? ids : [];
  }

  /** What lies right in a container, or in none. Containers without categories are left out. */
  getContent(container: Id64String | undefined): ContainerContent {
    // At the root the test is that the parent isn't a known container, rather than a comparison
    // with one fixed model.
    const isIn = ([, model]: readonly [Id64String, Id64String]) =>
      container === undefined ? !this.containers.has(model) : model === container;
    return {
      categories: [...this.categories].filter(isIn).map(([id]) => id),
      definitionContainers: [...this.containers]
        .filter(isIn)
        .map(([id]) => id)
        .filter((id) => this.getAllContainedCategories([id]).length > 0),
    };
  }

  /** The categories in some containers, at any depth. */
  getAllContainedCategories(definitionContainerIds: readonly Id64String[]): Id64String[] {
    // Climbs from a model through the containers around it. For a category in B, with B in A, and
    // A asked for: B isn't A, the map gives A for B, and A matches. The climb ends with false when
    // a model isn't a container, as the map then gives `undefined`.
    const isWithin = (model: Id64String | undefined): boolean =>
      model !== undefined && (definitionContainerIds.includes(model) || isWithin(this.containers.get(model)));
    // Goes through all listed categories, so each appears once even when the given containers lie
    // in one another.
    return [...this.categories].filter(([, model]) => isWithin(model)).map(([id]) => id);
  }

  /** The way to a node from the root; `undefined` when it isn't in the tree. */
  getInstanceKeyPath({ className, id }: VarnixInstanceKey): readonly VarnixInstanceKey[] | undefined {
    const { category: categoryClass } = getCategoryClasses(this.viewType);
    if (className === subCategoryClass) {
      // The map goes from category to sub-categories, so finding the category takes a search
      // through the entries.
      const category = this.subCategories.entries().find(([, ids]) => ids.includes(id))?.[0];
      if (category === undefined || !this.getSubCategories(category).includes(id)) return undefined;
      // Gives `undefined` when the category isn't listed, and the sub-category then has no path
      // either.
      const above = this.getInstanceKeyPath({ className: categoryClass, id: category });
      return above && [...above, { className, id }];
    }
    const isCategory = className === categoryClass;
    const model = (isCategory ? this.categories : this.containers).get(id);
    // The same rule as in `getContent`: a container without listed categories has no node, so it
    // must have no path.
    if (model === undefined || (!isCategory && this.getAllContainedCategories([id]).length === 0)) return undefined;
    // Goes up one container per call until the model isn't a container; there the empty list
    // starts the path.
    const above = this.containers.has(model)
      ? this.getInstanceKeyPath({ className: definitionContainerClass, id: model })
      : [];
    // An empty list is truthy, so a node at the root gets a path with just itself; only
    // `undefined` stops here.
    return above && [...above, { className, id }];
  }
}

const [schemaName, className] = definitionContainerClass.split(".");
/**
 * Selects two columns because the shared row parser reads two; only whether there is a row
 * matters.
 */
const containerClassQuery = `SELECT c.Name, s.Name
  FROM meta.EntoSchemaDef s JOIN meta.EntoClassDef c ON c.Schema.Id = s.EntoInstanceId
  WHERE s.Name = '${schemaName}' AND c.Name = '${className}'`;
