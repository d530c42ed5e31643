/*
 * Writes the queries that list the nodes of the models tree, one level at a time.
 * defineHierarchyLevel hands a request to a predicate-based definition, which picks a method by
 * the class of the parent. The methods give defineLevel a class, a condition and columns, from
 * which it assembles the statement. What one level puts into extendedData steers the next:
 * parseNode adds modelIds and elementCount to a category, and defineElements reads both. Which
 * subjects and categories are listed is decided by the ids cache, not by a query.
 */
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import {
  createPredicateBasedHierarchyDefinition,
  type DefineInstanceNodeChildrenProps,
} from "#features/panels/hierarchy/definition/createPredicateBasedHierarchyDefinition.ts";
import type {
  DefineHierarchyLevelProps,
  HierarchyDefinition,
  HierarchyLevelDefinition,
  HierarchyNodesDefinition,
  ParseNode,
} from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import {
  createNodesQueryClauseFactory,
  type NodeSelectClauseProps,
  type NodesQueryClauseFactory,
} from "#features/panels/hierarchy/definition/NodesQueryClauseFactory.ts";
import { quoteClassName } from "#features/panels/hierarchy/definition/quoteClassName.ts";
import { defaultNodesParser } from "#features/panels/hierarchy/reading/readNodes.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoSqlBinding } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { type ModelsTreeHierarchyConfig, modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

export interface ModelsTreeDefinitionProps {
  readonly varnixAccess: VarnixAccess;
  /**
   * Must be loaded already, since parseNode and the level methods read it without waiting.
   */
  readonly idsCache: ModelsTreeIdsCache;
  readonly hierarchyConfig: ModelsTreeHierarchyConfig;
}

/** With more elements than this, a category shows them only in groups, if there are several. */
const maxElements = 1000;
const maxGroupedElements = 10_000;

/**
 * What sets one level apart. Properties that aren't named here go to the select clause as they
 * are, on top of the defaults in defineLevel.
 */
interface LevelQuery extends Partial<NodeSelectClauseProps> {
  readonly from: string;
  /** A condition on the alias "this", which may add bindings. */
  readonly where: (bindings: EntoSqlBinding[]) => string;
  readonly filter?: GenericInstanceFilter;
}

/**
 * The tree of models: subjects, the models of each, the categories that a model uses, and their elements with all that
 * these consist of. An element that is modelled in more detail has the categories of that model below it.
 */
export class ModelsTreeDefinition implements HierarchyDefinition {
  private readonly access: VarnixAccess;
  private readonly idsCache: ModelsTreeIdsCache;
  private readonly config: ModelsTreeHierarchyConfig;
  private readonly elementClass: string;
  private readonly clauses: NodesQueryClauseFactory;
  private readonly levels: HierarchyDefinition;

  constructor({ varnixAccess, idsCache, hierarchyConfig }: ModelsTreeDefinitionProps) {
    this.access = varnixAccess;
    this.idsCache = idsCache;
    this.config = hierarchyConfig;
    this.elementClass = quoteClassName(hierarchyConfig.elementClassSpecification);
    this.clauses = createNodesQueryClauseFactory({ varnixAccess });
    this.levels = createPredicateBasedHierarchyDefinition({
      classHierarchyInspector: varnixAccess,
      hierarchy: {
        rootNodes: async () => {
          const root = [Varnix.rootSubjectId];
          return hierarchyConfig.hideRootSubject ? this.defineBelowSubjects(root) : [await this.defineSubjects(root)];
        },
        childNodes: [
          {
            parentInstancesNodePredicate: modelsTreeClasses.subject,
            definitions: ({ parentNodeInstanceIds }) => this.defineBelowSubjects(parentNodeInstanceIds),
          },
          {
            parentInstancesNodePredicate: modelsTreeClasses.model,
            definitions: (props) => this.defineCategories(props),
          },
          {
            parentInstancesNodePredicate: modelsTreeClasses.category,
            definitions: (props) => this.defineElements(props),
          },
          {
            parentInstancesNodePredicate: modelsTreeClasses.element,
            definitions: (props) => this.defineParts(props),
          },
        ],
      },
    });
  }

  defineHierarchyLevel(props: DefineHierarchyLevelProps): Promise<HierarchyLevelDefinition> {
    return this.levels.defineHierarchyLevel(props);
  }

  /** Says how many elements stand below models and categories. Their parts stand below them, and aren't counted. */
  readonly parseNode: ParseNode = (row) => {
    const node = defaultNodesParser(row);
    const { extendedData } = node;
    const [{ id }] = node.key.instanceKeys;
    const { topCounts } = this.idsCache.counts;
    if (extendedData?.isModel) {
      // Sums over the categories of the model: with 3 and 4 top elements in two categories it is
      // 7, and it is 0 for a model without an entry in topCounts.
      const elementCount = [...(topCounts.get(id)?.values() ?? [])].reduce((sum, count) => sum + count, 0);
      // A new object, since parseJson shares one among rows with the same text; writing into that
      // would give several models the count of the last one.
      return { ...node, extendedData: { ...extendedData, elementCount } };
    }
    if (!extendedData?.isCategory) return node;
    // defineCategories put modelId into the row. It is wrapped in a list because defineElements
    // expects modelIds. A category without an entry in the counts gets an undefined elementCount.
    const modelId = String(extendedData.modelId);
    const elementCount = topCounts.get(modelId)?.get(id);
    return { ...node, extendedData: { ...extendedData, modelIds: [modelId], elementCount } };
  };

  private async defineBelowSubjects(parents: readonly Id64String[]): Promise<HierarchyLevelDefinition> {
    // getChildSubjectIds also gives subjects without models, which the filter drops. Lists that
    // end up empty get no definition, so no query is made for them.
    const shown = this.idsCache.getParentSubjectIds();
    const subjects = this.idsCache.getChildSubjectIds(parents).filter((id) => shown.has(id));
    const models = this.idsCache.getChildSubjectModelIds(parents);
    return Promise.all([
      ...(subjects.length > 0 ? [this.defineSubjects(subjects)] : []),
      ...(models.length > 0 ? [this.defineModels(models)] : []),
    ]);
  }

  private defineSubjects(ids: readonly Id64String[]): Promise<HierarchyNodesDefinition> {
    const isRoot = ids.includes(Varnix.rootSubjectId);
    // One id is enough to tell. Either ids is the root alone, or defineBelowSubjects has already
    // kept only subjects with models below them, for which this is true.
    const hasChildren = this.idsCache.getParentSubjectIds().has(ids[0]);
    return this.defineLevel({
      from: modelsTreeClasses.subject,
      where: (bindings) => formIdBindings("this.EntoInstanceId", [...ids], bindings),
      hasChildren,
      autoExpand: isRoot,
      extendedData: { imageId: isRoot ? "icon-varnix-hollow-2" : "icon-folder", isSubject: true },
    });
  }

  private defineModels(ids: readonly Id64String[]): Promise<HierarchyNodesDefinition> {
    const hasElements = `EXISTS (SELECT 1 FROM ${this.elementClass} e WHERE e.Model.Id = this.EntoInstanceId)`;
    return this.defineLevel({
      from: modelsTreeClasses.model,
      where: (bindings) => formIdBindings("this.EntoInstanceId", [...ids], bindings),
      hasChildren: { selector: hasElements },
      extendedData: { imageId: "icon-model", isModel: true },
    });
  }

  private async defineCategories({
    parentNodeInstanceIds: models,
  }: DefineInstanceNodeChildrenProps): Promise<HierarchyLevelDefinition> {
    // One query for each model, because modelId goes into the rows as a constant. A category used
    // by two models thus gets a row from each, with the modelId that belongs to it.
    const levels = models.map((modelId) => {
      const used = [...(this.idsCache.counts.topCounts.get(modelId)?.keys() ?? [])];
      return this.defineLevel({
        from: modelsTreeClasses.category,
        where: (bindings) => formIdBindings("this.EntoInstanceId", used, bindings),
        hasChildren: true,
        supportsFiltering: true,
        extendedData: { imageId: "icon-layers", isCategory: true, modelId },
      });
    });
    return Promise.all(levels);
  }

  private async defineElements({
    parentNode,
    parentNodeInstanceIds: categories,
    instanceFilter,
  }: DefineInstanceNodeChildrenProps): Promise<HierarchyLevelDefinition> {
    const models = parentNode.extendedData?.modelIds as readonly Id64String[];
    const where = (bindings: EntoSqlBinding[]) => {
      // Formed first, so that its bindings precede those of the categories, in the order of the
      // conditions in the text.
      const isInModel = formIdBindings("this.Model.Id", [...models], bindings);
      // Parts are left out here, as defineParts lists them below their parents.
      return `${isInModel} AND ${formIdBindings("this.Category.Id", [...categories], bindings)} AND this.Parent.Id IS NULL`;
    };
    const level = await this.defineElementLevel(instanceFilter, where);
    // A missing count becomes NaN, for which both comparisons fail, so the level gets no limit of
    // its own. 1000 elements aren't large, 1001 to 10000 are, and from 10001 on the limit isn't
    // set either.
    const count = Number(parentNode.extendedData?.elementCount);
    const isLarge = count > maxElements && count <= maxGroupedElements;
    // The query for classes runs only for large categories. Without groups, the raised limit would
    // put thousands of elements into one list.
    return [isLarge && (await this.haveSeveralClasses(where)) ? { ...level, limit: maxGroupedElements } : level];
  }

  /** Whether elements come in groups by class. */
  private async haveSeveralClasses(where: LevelQuery["where"]): Promise<boolean> {
    if (!this.config.elementClassGrouping) return false;
    const bindings: EntoSqlBinding[] = [];
    // Two rows are enough to know. The list of bindings is a separate one, since where adds to the
    // list that it is given at each call.
    const entosql = `SELECT DISTINCT this.EntoClassId FROM ${this.elementClass} this WHERE ${where(bindings)} LIMIT 2`;
    return (await collect(this.access.createQueryReader({ entosql, bindings }, { rowFormat: "Indexes" }))).length > 1;
  }

  private async defineParts({
    parentNodeInstanceIds: elements,
    instanceFilter,
  }: DefineInstanceNodeChildrenProps): Promise<HierarchyLevelDefinition> {
    const modeled = elements.filter((id) => this.idsCache.counts.isModeled(id));
    return Promise.all([
      this.defineElementLevel(instanceFilter, (bindings) => formIdBindings("this.Parent.Id", [...elements], bindings)),
      ...(modeled.length > 0 ? [this.createISubModeledElementChildrenQuery(modeled)] : []),
    ]);
  }

  /** The models of elements aren't shown themselves: their categories stand right below the elements. */
  private createISubModeledElementChildrenQuery(elements: readonly Id64String[]): Promise<HierarchyNodesDefinition> {
    // The node remains as a hidden step: its class leads to defineCategories, whose nodes take its
    // place. It needs no label, as nobody sees it.
    return this.defineLevel({
      from: modelsTreeClasses.model,
      where: (bindings) => formIdBindings("this.ModeledElement.Id", [...elements], bindings),
      nodeLabel: "",
      hasChildren: true,
      hideNodeInHierarchy: true,
      extendedData: { isModel: true },
    });
  }

  private defineElementLevel(
    filter: GenericInstanceFilter | undefined,
    where: LevelQuery["where"],
  ): Promise<HierarchyNodesDefinition> {
    const hasParts = `EXISTS (SELECT 1 FROM ${this.elementClass} p WHERE p.Parent.Id = this.EntoInstanceId)`;
    // The join demands an element in the model, so an empty model doesn't count as children. IS
    // NOT TRUE also lets through models whose IsPrivate is null.
    const isModeled = `EXISTS (SELECT 1 FROM ${modelsTreeClasses.model} m JOIN ${this.elementClass} d
      ON d.Model.Id = m.EntoInstanceId WHERE m.ModeledElement.Id = this.EntoInstanceId AND m.IsPrivate IS NOT TRUE)`;
    // If the counts know of no modelled elements, the second check is left out, which spares a
    // join for each row. The grouping drops a class group that would stand alone at its level.
    return this.defineLevel({
      from: this.config.elementClassSpecification.replace(":", "."),
      where,
      filter,
      hasChildren: { selector: `(${hasParts}${this.idsCache.counts.hasModeledElements ? ` OR ${isModeled}` : ""})` },
      supportsFiltering: true,
      extendedData: {
        imageId: "icon-item",
        modelId: { selector: "IdToHex(this.Model.Id)" },
        categoryId: { selector: "IdToHex(this.Category.Id)" },
      },
      ...(this.config.elementClassGrouping && { grouping: { byClass: { hideIfNoSiblings: true } } }),
    });
  }

  private async defineLevel({ from, where, filter, ...columns }: LevelQuery): Promise<HierarchyNodesDefinition> {
    // The level's own columns come last, so that they can replace the default label, as the hidden
    // models do with an empty one.
    const select = await this.clauses.createSelectClause({
      entoClassId: { selector: "this.EntoClassId" },
      entoInstanceId: { selector: "this.EntoInstanceId" },
      nodeLabel: { classAlias: "this", className: from },
      ...columns,
    });
    const filtered = await this.clauses.createFilterClauses({
      filter,
      contentClass: { fullName: from, alias: "this" },
    });
    // Filled by where while the statement is put together. The same list then goes out with the
    // query, so each call needs a new one.
    const bindings: EntoSqlBinding[] = [];
    const entosql = `SELECT ${select} FROM ${filtered.from} this WHERE ${where(bindings)} AND ${filtered.where}`;
    return { fullClassName: from, query: { entosql, bindings } };
  }
}
