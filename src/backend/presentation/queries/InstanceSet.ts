import type { Classes } from "#common/presentation/Ruleset.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { ClassType } from "#schema/view/SchemaViewData.ts";
import { entoSql, IdSet, joinTexts, type QueryText } from "./entoSql.ts";
import { type QueriedModel, toFullName, writeClass } from "./QueriedModel.ts";

/**
 * Instances of a model, described by a condition: nothing is read of them until a query asks. The condition calls the
 * instance `this`, and reads only what the root class has. So it also holds for each class that derives from that.
 */
export interface InstanceSet {
  /** A class without a base class, such as `FundoCore:Element`. */
  readonly root: SchemaViewClass;
  readonly condition: QueryText;
  /** The ids of all instances, where the condition names them one by one. Some may be gone. */
  readonly ids?: CompressedId64Set;
}

/** How many instances of each class there are, by the full names of the classes, in their order. */
export type ClassCounts = ReadonlyMap<string, number>;

export interface FromOptions {
  /** Leaves out the instances of all other classes. */
  readonly onlyClass?: SchemaViewClass | undefined;
  /** What the query joins with `this`. */
  readonly joins?: QueryText;
}

/** Writes what stands behind the columns of a query for the instances of a set. */
export function writeFrom({ root, condition }: InstanceSet, { onlyClass, joins }: FromOptions = {}): QueryText {
  const source = onlyClass ? entoSql`ONLY ${writeClass(onlyClass)}` : writeClass(root);
  return entoSql`FROM ${source} this${joins ?? entoSql``} WHERE ${condition}`;
}

/** Writes the condition that an instance is one of some. */
export function writeIdTest(ids: Iterable<Id64String> | CompressedId64Set): QueryText {
  return entoSql`InVirtualSet(${new IdSet(ids)}, this.EntoInstanceId)`;
}

/** The instances with some ids. */
export function selectIds(root: SchemaViewClass, ids: Iterable<Id64String> | CompressedId64Set): InstanceSet {
  const compressed = new IdSet(ids).ids;
  return { root, condition: writeIdTest(compressed), ids: compressed };
}

/** Leaves out the instances for which a condition on `this` doesn't hold. */
export function narrow(set: InstanceSet, ...conditions: readonly QueryText[]): InstanceSet {
  if (conditions.length === 0) return set;
  const all = [set.condition, ...conditions].map((condition) => entoSql`(${condition})`);
  return { root: set.root, condition: joinTexts(all, " AND ") };
}

/** Leaves out the instances for which a condition holds. */
export function exclude(set: InstanceSet, condition: QueryText): InstanceSet {
  return narrow(set, entoSql`(${condition}) IS NOT TRUE`);
}

/** Makes one set of those under the same root. */
export function uniteSets(sets: readonly InstanceSet[]): InstanceSet[] {
  return Array.from(Map.groupBy(sets, ({ root }) => root.idx).values(), (group) => {
    if (group.length === 1) return group[0];
    const conditions = group.map(({ condition }) => entoSql`(${condition})`);
    return { root: group[0].root, condition: joinTexts(conditions, " OR ") };
  });
}

/** The instances that are in one of `sets` and in one of `others`. */
export function intersectSets(sets: readonly InstanceSet[], others: readonly InstanceSet[]): InstanceSet[] {
  return sets.flatMap((set) =>
    others.filter(({ root }) => root.idx === set.root.idx).map(({ condition }) => narrow(set, condition)),
  );
}

export async function countClasses(model: QueriedModel, set: InstanceSet): Promise<ClassCounts> {
  const query = entoSql`SELECT this.EntoClassId, count(*) ${writeFrom(set)} GROUP BY 1`;
  const rows = await model.query<[className: string, count: number]>(query);
  return new Map(
    rows.map(([className, count]) => [toFullName(className), count] as const).sort(([a], [b]) => (a < b ? -1 : 1)),
  );
}

export async function hasInstances(model: QueriedModel, set: InstanceSet): Promise<boolean> {
  return (await model.query(entoSql`SELECT 1 ${writeFrom(set)} LIMIT 1`)).length > 0;
}

/** The instances of some classes. Classes that the model doesn't have are left out. */
export function selectClasses(model: QueriedModel, classes: Classes): InstanceSet[] {
  const roots = new Map<number, SchemaViewClass>();
  for (const { schemaName, classNames } of [classes].flat()) {
    for (const className of classNames) {
      const found = model.schemas.findClass(`${schemaName}:${className}`);
      const root = found && findRoot(found);
      if (root) roots.set(root.idx, root);
    }
  }
  const condition = model.writeClassTest(entoSql`this.EntoClassId`, classes);
  return [...roots.values()].map((root) => ({ root, condition }));
}

/** The full names of the classes that have instances, among some classes and those that derive from them. */
export async function findOccurringClasses(model: QueriedModel, classNames: readonly string[]): Promise<string[]> {
  const classes = classNames.map((fullName) => {
    const [schemaName, className] = fullName.split(/[.:]/);
    return { schemaName, classNames: [className], arePolymorphic: true };
  });
  const counts = await Promise.all(selectClasses(model, classes).map((set) => countClasses(model, set)));
  return counts.flatMap((found) => [...found.keys()]);
}

/** The class that all others of a hierarchy derive from. Mixins are for elements. */
export function findRoot(entoClass: SchemaViewClass): SchemaViewClass {
  const isMixin = entoClass.type === ClassType.Mixin;
  let root = (isMixin ? entoClass.view.findClass("FundoCore:Element") : undefined) ?? entoClass;
  for (let base = root.baseClass; base; base = root.baseClass) root = base;
  return root;
}
