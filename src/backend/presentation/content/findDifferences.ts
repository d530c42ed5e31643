import { entoSql, joinTexts, type QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import type { PropertyField } from "./createFields.ts";
import type { ContentSource } from "./RequestedContent.ts";

/** Finds the fields in which instances differ: the files themselves compare, and only their result is read. */
export async function findDifferences(
  model: QueriedModel,
  sources: readonly ContentSource[],
  fields: readonly PropertyField[],
): Promise<ReadonlySet<string>> {
  const classes = sources.flatMap(({ set, counts }) => Array.from(counts.keys(), (className) => ({ set, className })));
  const found = await Promise.all(
    classes.map(async ({ set, className }) => {
      const entoClass = model.schemas.findClass(className);
      const columns = fields.map(({ properties }) => {
        const property = properties.get(className);
        return property ? writeParts(property, entoSql`this`) : [];
      });
      const parts = columns.flat().map((part) => entoSql`, count(${part}), min(${part}), max(${part})`);
      const [row] = await model.query(
        entoSql`SELECT count(*)${joinTexts(parts, "")} ${writeFrom(set, { onlyClass: entoClass })}`,
      );
      return readSharedValues(
        row,
        columns.map(({ length }) => length),
      );
    }),
  );
  const isShared = (index: number) =>
    found.every((values) => values[index] !== undefined && values[index] === found[0][index]);
  return new Set(fields.filter((_, index) => !isShared(index)).map(({ props }) => props.name));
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
