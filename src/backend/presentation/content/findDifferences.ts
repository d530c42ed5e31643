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
  const found = new Set(await compare(model, samples, first, fields));
  let others = fields.filter(({ props }) => !found.has(props.name));
  if (instances.every(({ members }) => members.areMost)) {
    const all = instances.map(({ set, members }) => ({ set: selectAll(model, set.root, members), members }));
    const suspects = await compare(model, all, first, others);
    others = others.filter(({ props }) => suspects.has(props.name));
  }
  for (const name of await compare(model, instances, first, others)) found.add(name);
  return found;
}

function countIds({ ids }: SetMembers): number {
  return [...ids.values()].reduce((sum, text) => sum + CompressedId64Set.count(text), 0);
}

/** All instances of the same classes. Written so that SQLite reads them in the order of their ids and not class by class. */
function selectAll(model: QueriedModel, root: SchemaViewClass, { ids }: SetMembers): InstanceSet {
  const classes = [...ids.keys()].flatMap((className) => model.schemas.findClass(className) ?? []);
  const names = classes.map((entoClass) => entoSql`ONLY ${writeClass(entoClass)}`);
  return { root, condition: entoSql`NOT (this.EntoClassId IS NOT (${joinTexts(names, ",")}))` };
}

/** Takes instances from all over each class. */
function takeSample({ root }: InstanceSet, { ids }: SetMembers, share: number): ComparedInstances {
  const samples = Array.from(ids, ([className, text]) => {
    const step = Math.min(CompressedId64Set.count(text), Math.floor(1 / share));
    const sample: Id64String[] = [];
    let index = 0;
    for (const id of CompressedId64Set.iterable(text)) if (++index % step === 0) sample.push(id);
    return [className, sample] as const;
  });
  return {
    set: selectIds(
      root,
      samples.flatMap(([, sample]) => sample),
    ),
    members: {
      ids: new Map(samples.map(([className, sample]) => [className, CompressedId64Set.sortAndCompress(sample)])),
      areMost: false,
    },
  };
}

/** Returns the names of the fields in which an instance differs from the first one. */
async function compare(
  model: QueriedModel,
  instances: readonly ComparedInstances[],
  first: FirstInstance,
  fields: readonly PropertyField[],
): Promise<ReadonlySet<string>> {
  const found = new Set<string>();
  const comparing = instances.flatMap((compared) =>
    findTables(model, compared, fields).map(async ({ set, onlyClass, columns }) => {
      const tests = columns.map(({ field, property }) => writeDifference(property, field, first));
      const maxima = tests.map((test) => entoSql`max(${test})`);
      const from = writeFrom(narrow({ root: set.root, condition: joinTexts(tests, " OR ") }, set.condition), {
        onlyClass,
      });
      const [row] = await model.query(entoSql`SELECT ${joinTexts(maxima, ", ")} ${from}`);
      for (const [index, { field }] of columns.entries()) if (row[index]) found.add(field.props.name);
    }),
  );
  await Promise.all(comparing);
  return found;
}

/** Properties that one query compares. */
interface ComparedTable {
  readonly set: InstanceSet;
  readonly onlyClass?: SchemaViewClass;
  readonly columns: { readonly field: PropertyField; readonly property: SchemaViewProperty }[];
}

/** What all classes inherit from one is compared at once, where that one declares it, and only the rest class by class. */
function findTables(
  model: QueriedModel,
  { set, members: { ids } }: ComparedInstances,
  fields: readonly PropertyField[],
): ComparedTable[] {
  const tables = new Map<string, ComparedTable>();
  const add = (table: ComparedTable) => {
    const key = `${table.onlyClass !== undefined} ${table.set.root.fullName}`;
    const known = tables.get(key);
    if (known) known.columns.push(...table.columns);
    else tables.set(key, table);
  };
  const classes = [...ids.keys()].flatMap((className) => model.schemas.findClass(className) ?? []);
  for (const field of fields) {
    const columns = classes.flatMap((entoClass) => {
      const property = field.properties.get(entoClass.fullName);
      return property ? [{ entoClass, property, owner: findOwner(entoClass, property) }] : [];
    });
    const owner = columns.at(0)?.owner;
    if (owner && columns.every((column) => column.owner.idx === owner.idx))
      add({ set: { root: owner, condition: set.condition }, columns: [{ field, property: columns[0].property }] });
    else
      for (const { entoClass, property } of columns)
        add({
          set: selectIds(entoClass, ids.get(entoClass.fullName) ?? []),
          onlyClass: entoClass,
          columns: [{ field, property }],
        });
  }
  return [...tables.values()];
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
