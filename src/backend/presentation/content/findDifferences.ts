import { entoSql, joinTexts, QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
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
import { getShownMembers } from "./shownProperties.ts";

/** Instances under one root class that are compared. */
export interface ComparedInstances {
  readonly set: InstanceSet;
  readonly members: SetMembers;
}

export interface FirstInstance {
  readonly entoClass: SchemaViewClass;
  readonly id: Id64String;
}

/** How many instances are compared first, if there are more than five times as many. */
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

/** How many comparisons a query has at most: SQLite refuses longer ones. */
const maxTests = 300;
/** So many fields that a bit for each fits into an integer. */
const maxBits = 30;

/** Returns the names of the fields in which an instance differs from the first one. */
async function compare(
  model: QueriedModel,
  instances: readonly ComparedInstances[],
  first: FirstInstance,
  fields: readonly PropertyField[],
): Promise<Set<string>> {
  const comparing = instances.flatMap(({ set, members }) => {
    const classes = [...members.ids.keys()].flatMap((className) => model.schemas.findClass(className) ?? []);
    const groups = Map.groupBy(fields, (field) => findCommonOwner(classes, field)?.idx);
    return [...groups.values()].flatMap((group) => {
      const root = findCommonOwner(classes, group[0]);
      const size = root ? maxTests : Math.min(maxBits, Math.ceil(maxTests / classes.length));
      return split(group, size).map(async (part) => {
        if (!root) return findDifferentByClass(model, set.condition, classes, part, first);
        // What is the same in all instances of the classes needs no other look.
        const suspects = members.areMost ? await findDifferent(model, selectAll(root, classes), part, first) : part;
        return findDifferent(model, { root, condition: set.condition }, suspects, first);
      });
    });
  });
  const found = await Promise.all(comparing);
  return new Set(found.flat().map(({ props }) => props.name));
}

function split<T>(list: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}

/** The class that all others have the property of a field from. */
function findCommonOwner(
  classes: readonly SchemaViewClass[],
  { properties }: PropertyField,
): SchemaViewClass | undefined {
  const owners = classes.map((entoClass) => {
    const property = properties.get(entoClass.fullName);
    return property && findOwner(entoClass, property);
  });
  return owners.every((owner) => owner?.idx === owners[0]?.idx) ? owners[0] : undefined;
}

/** Returns the fields in which an instance of the set differs from the first one. All have them from the set's root. */
async function findDifferent(
  model: QueriedModel,
  set: InstanceSet,
  fields: readonly PropertyField[],
  first: FirstInstance,
): Promise<readonly PropertyField[]> {
  if (fields.length === 0) return fields;
  const tests = fields.map((field) => writeDifference(field, first.entoClass, entoSql`this`, first));
  const maxima = tests.map((test) => entoSql`max(${test})`);
  const differing: InstanceSet = { root: set.root, condition: joinTexts(tests, " OR ") };
  const from = writeFrom(narrow(differing, set.condition));
  const [row] = await model.query(entoSql`SELECT ${joinTexts(maxima, ", ")} ${from}`);
  return fields.filter((_, index) => row[index]);
}

/**
 * Like `findDifferent`, for up to `maxBits` fields that classes have from different owners. One query goes through all
 * instances, and looks each up in its own class: a query for each class would read the pages that they share again and
 * again.
 */
async function findDifferentByClass(
  model: QueriedModel,
  condition: QueryText,
  classes: readonly SchemaViewClass[],
  fields: readonly PropertyField[],
  first: FirstInstance,
): Promise<readonly PropertyField[]> {
  // Its table may be that of all classes, and then each instance is looked up where the query is already.
  const set: InstanceSet = { root: findCommonBase(classes), condition };
  const cases = classes.map((entoClass) => {
    const name = entoSql`ONLY ${writeClass(entoClass)}`;
    const bits = fields.map((field, index) => {
      const test = writeDifference(field, entoClass, entoSql`own`, first);
      return entoSql`${new QueryText(String(2 ** index))}*${test}`;
    });
    return entoSql` WHEN this.EntoClassId IS (${name}) THEN
      (SELECT ${joinTexts(bits, "+")} FROM ${name} own WHERE own.EntoInstanceId=this.EntoInstanceId)`;
  });
  const query = entoSql`SELECT DISTINCT CASE${joinTexts(cases, "")} END ${writeFrom(set)}`;
  const rows = await model.query<[bits: number]>(query);
  return fields.filter((_, index) => rows.some(([bits]) => (bits & (1 << index)) !== 0));
}

/** The most derived class that all others are or derive from. They have the same root. */
function findCommonBase([first, ...others]: readonly SchemaViewClass[]): SchemaViewClass {
  let common = first;
  while (!others.every((entoClass) => entoClass.is(common)) && common.baseClass) common = common.baseClass;
  return common;
}

/** All instances of some classes. Written so that SQLite reads them in the order of their ids and not class by class. */
function selectAll(root: SchemaViewClass, classes: readonly SchemaViewClass[]): InstanceSet {
  const names = classes.map((entoClass) => entoSql`ONLY ${writeClass(entoClass)}`);
  return { root, condition: entoSql`NOT (this.EntoClassId IS NOT (${joinTexts(names, ",")}))` };
}

/** Writes the test whether an instance of a class has another value in a field than the first one. `alias` is its name. */
function writeDifference(
  { properties }: PropertyField,
  entoClass: SchemaViewClass,
  alias: QueryText,
  first: FirstInstance,
): QueryText {
  const property = properties.get(entoClass.fullName);
  const firstProperty = properties.get(first.entoClass.fullName);
  if (!property || !firstProperty) return entoSql`TRUE`;
  const owner = writeClass(findOwner(first.entoClass, firstProperty));
  const expected = writeParts(firstProperty, entoSql`expected`);
  const tests = writeParts(property, alias).map(
    (part, index) => entoSql`${part} IS NOT
      (SELECT ${expected[index]} FROM ${owner} expected WHERE expected.EntoInstanceId=${first.id})`,
  );
  return tests.length > 0 ? entoSql`(${joinTexts(tests, " OR ")})` : entoSql`FALSE`;
}

/** SQLite compares single values alone: points go by their coordinates, structs by their members. */
function writeParts(property: SchemaViewProperty, owner: QueryText): QueryText[] {
  const value = entoSql`${owner}.${writeName(property.name)}`;
  if (property instanceof SchemaViewStructProperty)
    return getShownMembers(property).flatMap((member) => writeParts(member, value));
  if (property instanceof SchemaViewNavigationProperty) return [entoSql`${value}.Id`];
  if (!(property instanceof SchemaViewPrimitiveProperty)) return [value];
  const { primitiveType } = property;
  if (primitiveType !== PrimitiveType.Point2d && primitiveType !== PrimitiveType.Point3d) return [value];
  const axes = primitiveType === PrimitiveType.Point2d ? ["x", "y"] : ["x", "y", "z"];
  return axes.map((axis) => entoSql`${value}.${writeName(axis)}`);
}
