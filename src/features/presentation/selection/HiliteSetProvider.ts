/*
 * Works out which models, sub-categories and elements stand out in views for a selection. The
 * selected instances are first sorted by what their class counts as, and the provider remembers
 * that for each class. What stands out by itself is yielded first. For what has to be looked up,
 * the queries of `relations` run side by side, and each that finds something gives one more part.
 * Callers have to add the parts together, since one alone may not be the whole answer.
 */
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { compressDecimals } from "#core/ids/compressDecimals.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { normalizeFullClassName } from "#features/presentation/access/classNames.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type { EntoSqlBinding, EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import { isSchemaMissing } from "#features/presentation/access/getClass.ts";
import { createMainThreadReleaseOnTimePassedHandler } from "#features/presentation/access/releaseMainThread.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import type { Selectables } from "./Selectables.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";

/** What stands out in the views of a model. */
export interface HiliteSet {
  readonly models: readonly Id64String[];
  readonly subCategories: readonly Id64String[];
  readonly elements: readonly Id64String[];
}

export interface HiliteSetProvider {
  /** Finds what stands out for selectables, part by part. */
  getHiliteSet(props: { readonly selectables: Selectables }): AsyncIterableIterator<HiliteSet>;
}

/** Base classes with what their instances count as. The first that fits holds. */
const typesOfClasses = [
  ["FundoCore.Subject", "subject"],
  ["FundoCore.Model", "model"],
  ["FundoCore.Category", "category"],
  ["FundoCore.SubCategory", "subCategory"],
  ["Functional.FunctionalElement", "functionalElement"],
  ["FundoCore.GroupInformationElement", "groupInformationElement"],
  ["FundoCore.GeometricElement", "geometricElement"],
  ["FundoCore.Element", "element"],
] as const;

export type InstanceType = (typeof typesOfClasses)[number][1] | "transient" | "unknown";

type IdsByType = ReadonlyMap<InstanceType, ReadonlySet<Id64String>>;

export interface HiliteSetProviderProps {
  readonly varnixAccess: EntoClassHierarchyInspector & EntoSqlQueryExecutor;
}

/**
 * Lights up the models of subjects, the sub-categories of categories, the members of groups, what fulfils functions, and
 * elements with all below them. The ruleset `HILITE_RULESET` says the same.
 */
export class HiliteSetProviderImpl implements HiliteSetProvider {
  private readonly access: HiliteSetProviderProps["varnixAccess"];
  private readonly componentId = Guid.createValue();
  /**
   * Holds a promise while a class is being looked up and the plain type afterwards. Callers that
   * ask in the meantime share the one lookup, and later ones needn't wait.
   */
  private readonly types = new Map<string, InstanceType | Promise<InstanceType>>();

  constructor({ varnixAccess }: HiliteSetProviderProps) {
    this.access = varnixAccess;
  }

  async *getHiliteSet(props: { readonly selectables: Selectables }): AsyncGenerator<HiliteSet, void, undefined> {
    // Copies each part into plain arrays, a cost that `findHiliteSets` spares.
    for await (const { models, subCategories, elements } of this.findHiliteSets(props))
      yield { models: [...models], subCategories: [...subCategories], elements: [...elements] };
  }

  /** The same as `getHiliteSet`, and faster for many ids. */
  async *findHiliteSets({
    selectables,
  }: {
    readonly selectables: Selectables;
  }): AsyncGenerator<Record<keyof HiliteSet, ReadonlySet<Id64String>>, void, undefined> {
    const ids = await this.getInstancesByType(selectables);
    const none: ReadonlySet<Id64String> = new Set();
    const idsOf = (type: InstanceType) => ids.get(type) ?? none;
    // These need no query. Types that have no place here and no relation either, such as
    // `unknown`, make nothing stand out.
    const known = {
      models: idsOf("model"),
      subCategories: idsOf("subCategory"),
      elements: CompactIdSet.join([idsOf("geometricElement"), idsOf("transient")]),
    };
    if (known.models.size + known.subCategories.size + known.elements.size > 0) yield known;

    // The queries start here, before the first result is awaited, and only for types that occur in
    // the selection.
    const related = relations
      .filter(({ type }) => ids.has(type))
      .map(async ({ type, kind, createQuery }) => ({ kind, found: await this.query(createQuery, idsOf(type)) }));
    // When one part fails, the failures of later ones are ignored.
    for (const part of related) part.catch(() => {});
    // Parts come in the order of `relations`, not in the order in which the queries finish. They
    // aren't compared with each other, so an id can come again in a later one.
    for (const part of related) {
      const { kind, found } = await part;
      if (found.size > 0) yield { models: none, subCategories: none, elements: none, [kind]: found };
    }
  }

  /** What an instance counts as. Each class is looked up once, unless that fails. */
  getType({ className }: Pick<InstanceKey, "className">): InstanceType | Promise<InstanceType> {
    if (className === TRANSIENT_ELEMENT_CLASSNAME) return "transient";
    const name = normalizeFullClassName(className);
    const known = this.types.get(name);
    if (known) return known;
    const type = this.findType(name);
    this.types.set(name, type);
    // Forgetting a failed lookup lets the next call try again. The second callback also keeps this
    // branch from ending in an unhandled rejection, while the caller still gets the error from
    // `type` itself.
    type.then(
      (found) => this.types.set(name, found),
      () => this.types.delete(name),
    );
    return type;
  }

  /** Sorts instances by what they count as, those that custom selectables represent too. */
  async getInstancesByType({ instanceKeys, custom }: Selectables): Promise<IdsByType> {
    // Several classes can count as the same type, so each type gathers a list of sets, which are
    // joined once at the end.
    const setsByType = new Map<InstanceType, ReadonlySet<Id64String>[]>();
    const add = (type: InstanceType, ids: ReadonlySet<Id64String>) => {
      const sets = setsByType.get(type);
      if (sets) sets.push(ids);
      else setsByType.set(type, [ids]);
    };
    const release = createMainThreadReleaseOnTimePassedHandler();
    // Gathers the ids of one selectable by type and adds them when all its keys are read. That
    // makes one set for each type, not one for each key.
    const addCustom = async (keys: AsyncIterable<InstanceKey>) => {
      const idsByType = new Map<InstanceType, Set<Id64String>>();
      for await (const key of keys) {
        const type = await this.getType(key);
        const ids = idsByType.get(type) ?? new Set();
        // `add` returns the set itself, so this line also stores a set that was only just made.
        idsByType.set(type, ids.add(key.id));
        await release();
      }
      for (const [type, ids] of idsByType) add(type, ids);
    };
    // Classes and custom selectables are handled side by side. If one of them fails, the whole
    // call fails and no part is yielded.
    await Promise.all([
      ...Array.from(instanceKeys, async ([className, ids]) => add(await this.getType({ className }), ids)),
      ...Array.from(custom.values(), (selectable) => addCustom(selectable.loadInstanceKeys())),
    ]);
    return new Map(Array.from(setsByType, ([type, sets]) => [type, CompactIdSet.join(sets)]));
  }

  private async findType(className: string): Promise<InstanceType> {
    // Asks one after the other, as the order decides: a class that derives from both
    // `FundoCore.GeometricElement` and `FundoCore.Element` is a `geometricElement`.
    for (const [baseClass, type] of typesOfClasses) if (await this.derivesFrom(className, baseClass)) return type;
    return "unknown";
  }

  private async derivesFrom(className: string, baseClass: string): Promise<boolean> {
    try {
      // The `await` is needed: a promise returned without it would reject outside of this `try`.
      return await this.access.classDerivesFrom(className, baseClass);
    } catch (error) {
      // Not every model has functions.
      if (isSchemaMissing(error, baseClass)) return false;
      throw error;
    }
  }

  private async query(createQuery: CreateQuery, ids: ReadonlySet<Id64String>): Promise<ReadonlySet<Id64String>> {
    const bindings: EntoSqlBinding[] = [];
    // Writing the query also fills `bindings`, so this has to come before the reader is created.
    const [ctes, query] = createQuery((property) => formIdBindings(property, ids, bindings));
    // One row is read much faster than one an id.
    const entosql = `SELECT group_concat(id) FROM (${query})`;
    // Several queries of one provider can run at once. The second Guid gives each a token of its
    // own.
    const restartToken = `HiliteSetProvider/${this.componentId}/${Guid.createValue()}`;
    // An aggregate without grouping gives one row even when nothing is found. Its value is then
    // null, which has to become an empty text and not the word "null".
    const [row] = await collect(
      this.access.createQueryReader({ ctes, entosql, bindings }, { restartToken, rowFormat: "Indexes" }),
    );
    return new CompactIdSet(compressDecimals(String(row[0] ?? "")));
  }
}

/** Writes a query whose rows have an `id`. `isGiven` writes the condition that a property is one of the ids given. */
type CreateQuery = (isGiven: (property: string) => string) => readonly [ctes: readonly string[], entosql: string];

/**
 * Leads from the selected instances of one type to what stands out for them. The ids that the
 * query finds go into the set that `kind` names.
 */
interface Relation {
  readonly type: InstanceType;
  readonly kind: keyof HiliteSet;
  readonly createQuery: CreateQuery;
}

/** A table of elements with all below them. */
const withAllBelow = (name: string, elements: string) => `${name}(id) AS (
  ${elements}
  UNION
  SELECT e.EntoInstanceId FROM ${name} p JOIN FundoCore.Element e ON e.Parent.Id = p.id
)`;

const relations: readonly Relation[] = [
  {
    type: "subject",
    kind: "models",
    // Starts with the given subjects and adds those below them, level by level. `UNION` drops rows
    // that are already there, so the recursion comes to an end. The models are those of partitions
    // whose parent is one of these subjects.
    createQuery: (isGiven) => [
      [
        `Subjects(id) AS (
          SELECT s.EntoInstanceId FROM FundoCore.Subject s WHERE ${isGiven("s.EntoInstanceId")}
          UNION
          SELECT s.EntoInstanceId FROM Subjects p JOIN FundoCore.Subject s ON s.Parent.Id = p.id
        )`,
      ],
      `SELECT m.EntoInstanceId id FROM Subjects s
       JOIN FundoCore.InformationPartitionElement p ON p.Parent.Id = s.id
       JOIN FundoCore.Model m ON m.ModeledElement.Id = p.EntoInstanceId`,
    ],
  },
  {
    type: "category",
    kind: "subCategories",
    // One step leads from a category to its sub-categories, so no recursive table is needed.
    createQuery: (isGiven) => [
      [],
      `SELECT s.EntoInstanceId id FROM FundoCore.SubCategory s WHERE ${isGiven("s.Parent.Id")}`,
    ],
  },
  {
    type: "geometricElement",
    kind: "elements",
    // Starts with the children, as the given elements themselves are already in the first part
    // that `findHiliteSets` yields.
    createQuery: (isGiven) => [
      [withAllBelow("Parts", `SELECT e.EntoInstanceId FROM FundoCore.Element e WHERE ${isGiven("e.Parent.Id")}`)],
      "SELECT id FROM Parts",
    ],
  },
  {
    type: "groupInformationElement",
    kind: "elements",
    // Starts with the members, so a group itself is in the result only if it is also reached as a
    // member or below one.
    createQuery: (isGiven) => [
      [
        withAllBelow(
          "Members",
          `SELECT r.TargetEntoInstanceId FROM FundoCore.ElementGroupsMembers r WHERE ${isGiven("r.SourceEntoInstanceId")}`,
        ),
      ],
      "SELECT id FROM Members",
    ],
  },
  {
    type: "functionalElement",
    kind: "elements",
    // Goes down twice: first from the given functions to those below them, then from the elements
    // that fulfil any of these to all that is below those. In the relationship the physical
    // element is the source and the function is the target.
    createQuery: (isGiven) => [
      [
        withAllBelow(
          "Functions",
          `SELECT f.EntoInstanceId FROM FundoCore.Element f WHERE ${isGiven("f.EntoInstanceId")}`,
        ),
        withAllBelow(
          "Parts",
          `SELECT r.SourceEntoInstanceId FROM Functions f
           JOIN Functional.PhysicalElementFulfillsFunction r ON r.TargetEntoInstanceId = f.id`,
        ),
      ],
      "SELECT id FROM Parts",
    ],
  },
];
