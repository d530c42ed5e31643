/*
 * Writes the joins and sort terms by which a query returns the instances of a content request.
 * Without a chosen field the label decides, as long as there are few enough instances. With one,
 * the classes of the source are grouped by the class that their property comes from, each group
 * gives one SQL value, and these are merged into a single sort term. The values rely on `this`
 * being the alias of the set's root class.
 */
import type { InstanceOrder } from "#backend/presentation/labels/readInstances.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql, joinTexts, QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { findOwner } from "#backend/presentation/queries/findOwner.ts";
import { findNavigationTarget } from "#backend/presentation/queries/followPath.ts";
import { findRoot } from "#backend/presentation/queries/InstanceSet.ts";
import { writeClass, writeExactClassTest } from "#backend/presentation/queries/QueriedModel.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
} from "#schema/view/SchemaViewProperty.ts";
import { type ContentSource, countInstances, type RequestedContent } from "./RequestedContent.ts";

/** Up to this number, "Wall 2" comes before "Wall 10" unasked. That takes about a millisecond for a thousand. */
const maxSortedByLabel = 50_000;

/** Orders by the field that the request names, else by label. `undefined` leaves the order to `readInstances`. */
export function writeOrder({ context, sorting }: RequestedContent, source: ContentSource): InstanceOrder | undefined {
  const { root } = source.set;
  if (!sorting) {
    if (countInstances(source) > maxSortedByLabel) return undefined;
    return { joins: entoSql``, terms: entoSql`text_order(${writeLabel(root)}, ${context.locale ?? ""})` };
  }
  // Names that the schemas don't know drop out here, so they neither add a join nor count in
  // `isForAll`.
  const all = [...source.counts.keys()].flatMap((name) => context.model.schemas.findClass(name) ?? []);
  const owners = new Map<number, PropertyOwner>();
  for (const entoClass of all) {
    const property = sorting.field.properties.get(entoClass.fullName);
    const owner = property && findOwner(entoClass, property);
    // Two classes that inherit the property from the same owner share one entry, and thus one join
    // at most.
    const known = owner && owners.get(owner.idx);
    if (known) known.classes.push(entoClass);
    else if (owner) owners.set(owner.idx, { owner, property, classes: [entoClass] });
  }
  if (owners.size === 0) return undefined;
  let joins = entoSql``;
  const values = Array.from(owners.values(), ({ owner, property, classes }, index) => {
    const isOwn = root.is(owner);
    const alias = isOwn ? entoSql`this` : new QueryText(`sorted${index}`);
    // A left join keeps the instances of other classes, with NULL as their value.
    if (!isOwn)
      joins = entoSql`${joins} LEFT JOIN ${writeClass(owner)} ${alias} ON ${alias}.EntoInstanceId=this.EntoInstanceId`;
    const value = writeSortValue(alias, property, context.locale);
    // A class that declares the property again may have it in another field.
    const isForAll = all.every((entoClass) => classes.includes(entoClass) || !entoClass.is(owner));
    // Without ELSE, CASE gives NULL for the other classes, and COALESCE goes on to the next
    // owner's value.
    return isForAll ? value : entoSql`CASE WHEN ${writeExactClassTest(entoSql`this`, classes)} THEN ${value} END`;
  });
  // SQLite's COALESCE takes at least two arguments, so a single value stands alone.
  const value = values.length === 1 ? values[0] : entoSql`COALESCE(${joinTexts(values, ", ")})`;
  const order = new QueryText(sorting.direction === "Descending" ? "DESC" : "ASC");
  // NULLS LAST holds for both directions; by default SQLite would put missing values first when
  // ascending.
  return { joins, terms: entoSql`${value} COLLATE NOCASE ${order} NULLS LAST` };
}

/** The class that some classes inherit a property from. */
interface PropertyOwner {
  readonly owner: SchemaViewClass;
  readonly property: SchemaViewProperty;
  /**
   * Grows while `writeOrder` goes through the classes. It holds those of the source, not all that
   * derive from `owner`.
   */
  readonly classes: SchemaViewClass[];
}

/** Points go by their first coordinate, and what leads to an instance by its label. */
function writeSortValue(owner: QueryText, property: SchemaViewProperty, locale = ""): QueryText {
  const value = entoSql`${owner}.${writeName(property.name)}`;
  if (property instanceof SchemaViewNavigationProperty) {
    const target = findNavigationTarget(property);
    const root = target && findRoot(target);
    // Where no root of the target is found, the order falls back to the navigation property
    // itself.
    return root
      ? entoSql`(SELECT text_order(${writeLabel(root, "target")}, ${locale}) FROM ${writeClass(root)} target WHERE target.EntoInstanceId=${value}.Id)`
      : value;
  }
  const type = property instanceof SchemaViewPrimitiveProperty ? property.primitiveType : undefined;
  if (type === PrimitiveType.String) return entoSql`text_order(${value}, ${locale})`;
  return type === PrimitiveType.Point2d || type === PrimitiveType.Point3d ? entoSql`${value}.X` : value;
}
