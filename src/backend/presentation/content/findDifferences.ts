import { entoSql, IdSet, joinTexts, type QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { type InstanceSet, writeFrom, writeIdTest } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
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
import type { ContentSource } from "./RequestedContent.ts";

/**
 * Finds the fields in which instances differ: the file itself compares, and only the result is read. In most fields a few
 * of many instances differ already, and only the others are compared in all.
 */
export async function findDifferences(
  model: QueriedModel,
  sources: readonly ContentSource[],
  fields: readonly PropertyField[],
): Promise<ReadonlySet<string>> {
  const samples = sources.flatMap(({ set, counts }) => {
    const sample = takeSample(set);
    return sample ? [{ set: sample, counts }] : [];
  });
  const found = samples.length > 0 ? await compareAll(model, samples, fields) : new Set<string>();
  const others = fields.filter(({ props }) => !found.has(props.name));
  return new Set([...found, ...(await compareAll(model, sources, others))]);
}

type ComparedSource = Pick<ContentSource, "set" | "counts">;

async function compareAll(
  model: QueriedModel,
  sources: readonly ComparedSource[],
  fields: readonly PropertyField[],
): Promise<ReadonlySet<string>> {
  const values = new Map<string, Set<string | undefined>>(fields.map(({ props }) => [props.name, new Set()]));
  const comparing = sources.flatMap(({ set, counts }) =>
    findTables(model, [...counts.keys()], fields).map(async ({ entoClass, isOnly, columns }) => {
      const parts = columns.map(({ property }) => writeParts(property, entoSql`this`));
      const aggregates = parts.flat().map((part) => entoSql`, count(${part}), min(${part}), max(${part})`);
      const from = writeFrom({ ...set, root: entoClass }, isOnly ? { onlyClass: entoClass } : {});
      const [row] = await model.query(entoSql`SELECT count(*)${joinTexts(aggregates, "")} ${from}`);
      const widths = parts.map(({ length }) => length);
      for (const [index, shared] of readSharedValues(row, widths).entries())
        values.get(columns[index].fieldName)?.add(shared);
    }),
  );
  await Promise.all(comparing);
  const differing = [...values].filter(([, found]) => found.size > 1 || found.has(undefined));
  return new Set(differing.map(([name]) => name));
}

const sampleSize = 50;

/** Returns some instances of a large set that is given by its ids, from all over it; `undefined` for other sets. */
function takeSample({ root, condition: { text, values } }: InstanceSet): InstanceSet | undefined {
  const [ids] = values;
  const isPlain = text.replaceAll(/[()]/g, "") === writeIdTest([]).text.replaceAll(/[()]/g, "");
  if (!isPlain || !(ids instanceof IdSet)) return undefined;
  const step = Math.floor(CompressedId64Set.count(ids.ids) / sampleSize);
  // Few instances are compared faster without that.
  if (step < 5) return undefined;
  const sample: Id64String[] = [];
  let index = 0;
  for (const id of CompressedId64Set.iterable(ids.ids)) if (index++ % step === 0) sample.push(id);
  return { root, condition: writeIdTest(sample) };
}

/** Properties that one query compares. */
interface ComparedTable {
  readonly entoClass: SchemaViewClass;
  /** Leaves out derived classes. */
  readonly isOnly: boolean;
  readonly columns: { readonly fieldName: string; readonly property: SchemaViewProperty }[];
}

/** What all classes inherit is compared at once, and only the rest class by class. */
function findTables(
  model: QueriedModel,
  classNames: readonly string[],
  fields: readonly PropertyField[],
): ComparedTable[] {
  const classes = classNames.flatMap((className) => model.schemas.findClass(className) ?? []);
  const tables = classes.map((entoClass): ComparedTable => ({ entoClass, isOnly: true, columns: [] }));
  const common = findCommonBase(classes);
  const commonTable: ComparedTable = { entoClass: common, isOnly: false, columns: [] };
  for (const { props, properties } of fields) {
    const inherited = common.getProperty(props.properties[0].property.name);
    const isInherited = classes.every(({ fullName }) => properties.get(fullName)?.class?.idx === inherited?.class?.idx);
    if (inherited && isInherited) commonTable.columns.push({ fieldName: props.name, property: inherited });
    else
      for (const { entoClass, columns } of tables) {
        const property = properties.get(entoClass.fullName);
        if (property) columns.push({ fieldName: props.name, property });
      }
  }
  return [commonTable, ...tables].filter(({ columns }) => columns.length > 0);
}

/** The most derived class that all others are or derive from. They have the same root. */
function findCommonBase([first, ...others]: readonly SchemaViewClass[]): SchemaViewClass {
  let common = first;
  while (!others.every((entoClass) => entoClass.is(common)) && common.baseClass) common = common.baseClass;
  return common;
}

/** What all rows have in each field, as a text to compare; `undefined` where they differ. `widths` counts the parts of the fields. */
function readSharedValues(
  [total, ...aggregates]: readonly unknown[],
  widths: readonly number[],
): (string | undefined)[] {
  let index = 0;
  return widths.map((width) => {
    const values: unknown[] = [];
    for (let end = index + width * 3; index < end; index += 3) {
      const [count, least, greatest] = aggregates.slice(index, index + 3);
      if (count === 0) values.push(null);
      else if (count === total && JSON.stringify(least) === JSON.stringify(greatest)) values.push(least);
    }
    return values.length === width ? JSON.stringify(values) : undefined;
  });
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
