import { entoSql, joinTexts, type QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { findOwner } from "#backend/presentation/queries/findOwner.ts";
import { type InstanceSet, narrow, selectIds, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import type { PropertyField } from "./createFields.ts";
import type { SetMembers } from "./readMembers.ts";

/** Instances under one root class that are compared. */
export interface ComparedInstances {
  readonly set: InstanceSet;
  readonly members: SetMembers;
}

export interface FirstInstance {
  readonly entoClass: SchemaViewClass;
  readonly id: Id64String;
}

/** Of more instances than five times these, a few are compared first. */
const sampleSize = 50;

/**
 * Finds the fields in which instances differ from one of them: the file itself compares, and only the result is read. In
 * most fields a few of many instances differ already. Others are the same in the whole model, which also takes less time to
 * find out than to look at many instances one by one.
 */
export async function findDifferences(
  model: QueriedModel,
  instances: readonly ComparedInstances[],
  first: FirstInstance,
  fields: readonly PropertyField[],
): Promise<ReadonlySet<string>> {
  const total = instances.reduce((sum, { members }) => sum + countIds(members), 0);
  if (total <= 5 * sampleSize) return compare(model, instances, first, fields);

  const share = sampleSize / total;
  const samples = instances.map(({ set, members }) => takeSample(set, members, share));
  const found = await compare(model, samples, first, fields);
  const others = fields.filter(({ props }) => !found.has(props.name));
  return found.union(await compare(model, instances, first, others));
}

function countIds({ ids }: SetMembers): number {
  return [...ids.values()].reduce((sum, text) => sum + CompressedId64Set.count(text), 0);
}

function takeSample({ root }: InstanceSet, { ids }: SetMembers, share: number): ComparedInstances {
  const samples = Array.from(ids, ([className, text]) => [className, takeIds(text, share)] as const);
  const all = samples.flatMap(([, sample]) => sample);
  const idsByClass = new Map(samples.map(([name, sample]) => [name, CompressedId64Set.sortAndCompress(sample)]));
  return { set: selectIds(root, all), members: { ids: idsByClass, areMost: false } };
}

/** Takes ids from all over a set, at least one. */
function takeIds(text: CompressedId64Set, share: number): Id64String[] {
  const ids = CompressedId64Set.toNumbers(text) ?? [...CompressedId64Set.iterable(text)];
  const step = Math.min(ids.length, Math.floor(1 / share));
  const sample: Id64String[] = [];
  for (let i = step - 1; i < ids.length; i += step) {
    const id = ids[i];
    sample.push(typeof id === "number" ? `0x${id.toString(16)}` : id);
  }
  return sample;
}

/** Returns the names of the fields in which an instance differs from the first one. */
async function compare(
  model: QueriedModel,
  instances: readonly ComparedInstances[],
  first: FirstInstance,
  fields: readonly PropertyField[],
): Promise<Set<string>> {
  const tables = instances.flatMap((compared) => findTables(model, compared, fields));
  const comparing = tables.map(async ({ set, superset, onlyClass, columns }) => {
    const suspects = superset ? await findDifferent(model, { set: superset, columns }, first) : columns;
    return findDifferent(model, { set, onlyClass, columns: suspects }, first);
  });
  const found = await Promise.all(comparing);
  return new Set(found.flat().map(({ field }) => field.props.name));
}

interface ComparedColumn {
  readonly field: PropertyField;
  readonly property: SchemaViewProperty;
}

/** Properties that one query compares. */
interface ComparedTable {
  readonly set: InstanceSet;
  /** Contains all instances of the set. What is the same there needs no other look. */
  readonly superset?: InstanceSet | undefined;
  readonly onlyClass?: SchemaViewClass | undefined;
  readonly columns: readonly ComparedColumn[];
}

/** Returns the columns in which an instance of the set differs from the first one. */
async function findDifferent(
  model: QueriedModel,
  { set, onlyClass, columns }: Omit<ComparedTable, "superset">,
  first: FirstInstance,
): Promise<readonly ComparedColumn[]> {
  if (columns.length === 0) return columns;
  const tests = columns.map(({ field, property }) => writeDifference(property, field, first));
  const maxima = tests.map((test) => entoSql`max(${test})`);
  const differing: InstanceSet = { root: set.root, condition: joinTexts(tests, " OR ") };
  const from = writeFrom(narrow(differing, set.condition), { onlyClass });
  const [row] = await model.query(entoSql`SELECT ${joinTexts(maxima, ", ")} ${from}`);
  return columns.filter((_, index) => row[index]);
}

/** What all classes inherit from one is compared at once, where that one declares it, and only the rest class by class. */
function findTables(
  model: QueriedModel,
  { set, members: { ids, areMost } }: ComparedInstances,
  fields: readonly PropertyField[],
): ComparedTable[] {
  const tables = new Map<string, ComparedTable & { readonly columns: ComparedColumn[] }>();
  const add = (table: Omit<ComparedTable, "columns">, column: ComparedColumn) => {
    const key = `${table.onlyClass !== undefined} ${table.set.root.fullName}`;
    const known = tables.get(key) ?? { ...table, columns: [] };
    tables.set(key, known);
    known.columns.push(column);
  };
  const classes = [...ids.keys()].flatMap((className) => model.schemas.findClass(className) ?? []);
  for (const field of fields) {
    const columns = classes.flatMap((entoClass) => {
      const property = field.properties.get(entoClass.fullName);
      return property ? [{ entoClass, property, owner: findOwner(entoClass, property) }] : [];
    });
    const owner = columns.at(0)?.owner;
    if (owner && columns.every((column) => column.owner.idx === owner.idx)) {
      const superset = areMost ? selectAll(owner, classes) : undefined;
      add({ set: { root: owner, condition: set.condition }, superset }, { field, property: columns[0].property });
    } else
      for (const { entoClass, property } of columns) {
        const own = selectIds(entoClass, ids.get(entoClass.fullName) ?? []);
        add({ set: own, onlyClass: entoClass }, { field, property });
      }
  }
  return [...tables.values()];
}

/** All instances of some classes. Written so that SQLite reads them in the order of their ids and not class by class. */
function selectAll(root: SchemaViewClass, classes: readonly SchemaViewClass[]): InstanceSet {
  const names = classes.map((entoClass) => entoSql`ONLY ${writeClass(entoClass)}`);
  return { root, condition: entoSql`NOT (this.EntoClassId IS NOT (${joinTexts(names, ",")}))` };
}

/** Writes the test whether `this` has another value than the first instance. */
function writeDifference(property: SchemaViewProperty, { properties }: PropertyField, first: FirstInstance): QueryText {
  const firstProperty = properties.get(first.entoClass.fullName);
  if (!firstProperty) return entoSql`TRUE`;
  const owner = writeClass(findOwner(first.entoClass, firstProperty));
  const expected = writeParts(firstProperty, entoSql`expected`);
  const tests = writeParts(property, entoSql`this`).map(
    (part, index) => entoSql`${part} IS NOT
      (SELECT ${expected[index]} FROM ${owner} expected WHERE expected.EntoInstanceId=${first.id})`,
  );
  return tests.length > 0 ? entoSql`(${joinTexts(tests, " OR ")})` : entoSql`FALSE`;
}

/** SQLite compares single values alone: points go by their coordinates, structs by their members. */
function writeParts(property: SchemaViewProperty, owner: QueryText): QueryText[] {
  const value = entoSql`${owner}.${writeName(property.name)}`;
  if (property instanceof SchemaViewStructProperty)
    return property.structClass?.getProperties().flatMap((member) => writeParts(member, value)) ?? [];
  if (property instanceof SchemaViewNavigationProperty) return [entoSql`${value}.Id`];
  if (!(property instanceof SchemaViewPrimitiveProperty)) return [value];
  const { primitiveType } = property;
  if (primitiveType !== PrimitiveType.Point2d && primitiveType !== PrimitiveType.Point3d) return [value];
  const axes = primitiveType === PrimitiveType.Point2d ? ["x", "y"] : ["x", "y", "z"];
  return axes.map((axis) => entoSql`${value}.${writeName(axis)}`);
}
