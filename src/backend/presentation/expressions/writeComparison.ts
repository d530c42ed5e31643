import { entoSql, joinTexts, QueryText } from "#backend/presentation/queries/entoSql.ts";
import { createContainsPattern } from "#common/presentation/containsPattern.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { writeGuidText } from "#common/presentation/writeGuidText.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { isoFromJulianDay, julianDayFromIso } from "#native/entosql/julianDay.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
} from "#schema/view/SchemaViewProperty.ts";
import { isList } from "./decideConstants.ts";
import type { Comparand, ComparisonOperator, Constant } from "./ExpressionTree.ts";

/** Writes the comparison of a value of the query with a constant. `property` is what the value was read from. */
export function writeComparison(
  value: QueryText,
  operator: ComparisonOperator,
  constant: Comparand,
  property?: SchemaViewProperty,
): QueryText {
  if (constant !== null && operator !== "~" && isDate(property)) {
    // Other programs store finer times than the milliseconds that people and this program see.
    const milliseconds = entoSql`strftime('%Y-%m-%dT%H:%M:%fZ', ${value})`;
    const toText = (date: Constant) => (date === null ? null : toIsoDate(date, property));
    return writeComparison(milliseconds, operator, isList(constant) ? constant.map(toText) : toText(constant));
  }
  if (isList(constant)) {
    if (operator !== "=")
      throw new PresentationError(PresentationStatus.Error, `A list can't be compared by "${operator}"`);
    const items = constant.map((item) => entoSql`${toQueryValue(item, property)}`);
    return items.length > 0 ? entoSql`${value} IN (${joinTexts(items, ",")})` : entoSql`FALSE`;
  }
  if (constant === null) {
    if (operator === "=") return entoSql`${value} IS NULL`;
    return operator === "<>" ? entoSql`${value} IS NOT NULL` : entoSql`FALSE`;
  }
  const bound = toQueryValue(constant, property);
  switch (operator) {
    case "~":
      return writeContains(isGuid(property) ? new QueryText(writeGuidText(value.text)) : value, String(constant));
    case "=":
      return entoSql`${value}=${bound}`;
    case "<>":
      return entoSql`${value}<>${bound}`;
    case ">":
      return entoSql`${value}>${bound}`;
    case ">=":
      return entoSql`${value}>=${bound}`;
    case "<":
      return entoSql`${value}<${bound}`;
    case "<=":
      return entoSql`${value}<=${bound}`;
  }
}

/** Writes the condition that a value contains a text, in any case. */
export function writeContains(value: QueryText, text: string): QueryText {
  const { pattern, exactText } = createContainsPattern(text);
  const isLike = entoSql`${value} LIKE ${pattern} ESCAPE '\\'`;
  return exactText === undefined ? isLike : entoSql`(${isLike} AND contains_text(${value}, ${exactText}))`;
}

/** How far numbers may be apart that count as equal, as a part of the greater one. */
const relativeTolerance = 1e-9;

/** Writes what `CompareDoubles` gives: 0 for equal numbers, else -1 or 1; nothing without a value. */
export function writeDoublesComparison(value: QueryText, number: number): QueryText {
  return entoSql`(CASE WHEN ${value} IS NULL THEN NULL
    WHEN abs(${value}-${number})<=${relativeTolerance}*max(abs(${value}), abs(${number})) THEN 0
    WHEN ${value}<${number} THEN -1 ELSE 1 END)`;
}

function isDate(property: SchemaViewProperty | undefined): property is SchemaViewPrimitiveProperty {
  return property instanceof SchemaViewPrimitiveProperty && property.primitiveType === PrimitiveType.DateTime;
}

function isGuid(property: SchemaViewProperty | undefined): boolean {
  if (!(property instanceof SchemaViewPrimitiveProperty) || property.primitiveType !== PrimitiveType.Binary)
    return false;
  return property.extendedTypeName?.toLowerCase() === "guid";
}

function toIsoDate(constant: Constant, { name }: SchemaViewProperty): string {
  const day = julianDayFromIso(String(constant));
  if (!Number.isNaN(day)) return isoFromJulianDay(day);
  throw new PresentationError(PresentationStatus.Error, `"${constant}" is no date, but "${name}" is one`);
}

/** Checks a constant against the property that it is compared with, so that a wrong one is named. */
function toQueryValue(constant: Constant, property: SchemaViewProperty | undefined): string | number | boolean {
  if (constant === null) return "";
  if (property instanceof SchemaViewNavigationProperty) {
    const id = typeof constant === "string" ? constant : `0x${BigInt(constant).toString(16)}`;
    if (Id64.isId64(id) || id === "0x0") return id;
    throw new PresentationError(
      PresentationStatus.Error,
      `"${constant}" is no id: "${property.name}" leads to an instance`,
    );
  }
  // An integer that a number can't hold is compared by its digits.
  return typeof constant === "bigint" ? String(constant) : constant;
}
