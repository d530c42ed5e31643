import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { normalizeFullClassName } from "#features/presentation/access/classNames.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type { EntoSqlBinding, EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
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
  private readonly types = new Map<string, InstanceType | Promise<InstanceType>>();

  constructor({ varnixAccess }: HiliteSetProviderProps) {
    this.access = varnixAccess;
  }

  async *getHiliteSet({
    selectables,
  }: {
    readonly selectables: Selectables;
  }): AsyncGenerator<HiliteSet, void, undefined> {
    const ids = await this.getInstancesByType(selectables);
    const idsOf = (type: InstanceType) => ids.get(type) ?? new Set();
    const known: HiliteSet = {
      models: [...idsOf("model")],
      subCategories: [...idsOf("subCategory")],
      elements: [...idsOf("geometricElement"), ...idsOf("transient")],
    };
    if (known.models.length + known.subCategories.length + known.elements.length > 0) yield known;

    const related = relations
      .filter(({ type }) => ids.has(type))
      .map(async ({ type, kind, createQuery }) => ({ kind, found: await this.query(createQuery, idsOf(type)) }));
    // Those behind one that fails are left alone.
    for (const part of related) part.catch(() => {});
    for (const part of related) {
      const { kind, found } = await part;
      if (found.length > 0) yield { models: [], subCategories: [], elements: [], [kind]: found };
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
    type.then(
      (found) => this.types.set(name, found),
      () => this.types.delete(name),
    );
    return type;
  }

  /** Sorts instances by what they count as, those that custom selectables stand for too. */
  async getInstancesByType({ instanceKeys, custom }: Selectables): Promise<IdsByType> {
    const idsByType = new Map<InstanceType, Set<Id64String>>();
    const idsOf = (type: InstanceType) => {
      const ids = idsByType.get(type) ?? new Set();
      idsByType.set(type, ids);
      return ids;
    };
    const addClass = async (className: string, classIds: ReadonlySet<Id64String>) => {
      const ids = idsOf(await this.getType({ className }));
      for (const id of classIds) ids.add(id);
    };
    const release = createMainThreadReleaseOnTimePassedHandler();
    const addCustom = async (keys: AsyncIterable<InstanceKey>) => {
      for await (const key of keys) {
        idsOf(await this.getType(key)).add(key.id);
        await release();
      }
    };
    await Promise.all([
      ...Array.from(instanceKeys, ([className, ids]) => addClass(className, ids)),
      ...Array.from(custom.values(), (selectable) => addCustom(selectable.loadInstanceKeys())),
    ]);
    return idsByType;
  }

  private async findType(className: string): Promise<InstanceType> {
    for (const [baseClass, type] of typesOfClasses) if (await this.derivesFrom(className, baseClass)) return type;
    return "unknown";
  }

  private async derivesFrom(className: string, baseClass: string): Promise<boolean> {
    try {
      return await this.access.classDerivesFrom(className, baseClass);
    } catch (error) {
      // Not every model has functions.
      if (isSchemaMissing(error)) return false;
      throw error;
    }
  }

  private async query(createQuery: CreateQuery, ids: ReadonlySet<Id64String>): Promise<Id64String[]> {
    const bindings: EntoSqlBinding[] = [];
    const [ctes, entosql] = createQuery((property) => formIdBindings(property, ids, bindings));
    const rows = genericExecuteQuery({
      queryExecutor: this.access,
      query: { ctes, entosql, bindings },
      config: { restartToken: `HiliteSetProvider/${this.componentId}/${Guid.createValue()}`, rowFormat: "Indexes" },
      parseQueryRow: (row) => String(row[0]),
    });
    const found: Id64String[] = [];
    for await (const id of rows) found.push(id);
    return found;
  }
}

/** Writes a query whose rows have an id. `isGiven` writes the condition that a property is one of the ids given. */
type CreateQuery = (isGiven: (property: string) => string) => readonly [ctes: readonly string[], entosql: string];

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
    createQuery: (isGiven) => [
      [
        `Subjects(id) AS (
          SELECT s.EntoInstanceId FROM FundoCore.Subject s WHERE ${isGiven("s.EntoInstanceId")}
          UNION
          SELECT s.EntoInstanceId FROM Subjects p JOIN FundoCore.Subject s ON s.Parent.Id = p.id
        )`,
      ],
      `SELECT m.EntoInstanceId FROM Subjects s
       JOIN FundoCore.InformationPartitionElement p ON p.Parent.Id = s.id
       JOIN FundoCore.Model m ON m.ModeledElement.Id = p.EntoInstanceId`,
    ],
  },
  {
    type: "category",
    kind: "subCategories",
    createQuery: (isGiven) => [
      [],
      `SELECT s.EntoInstanceId FROM FundoCore.SubCategory s WHERE ${isGiven("s.Parent.Id")}`,
    ],
  },
  {
    type: "geometricElement",
    kind: "elements",
    createQuery: (isGiven) => [
      [withAllBelow("Parts", `SELECT e.EntoInstanceId FROM FundoCore.Element e WHERE ${isGiven("e.Parent.Id")}`)],
      "SELECT id FROM Parts",
    ],
  },
  {
    type: "groupInformationElement",
    kind: "elements",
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
