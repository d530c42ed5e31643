import { Id64 } from "#core/ids/Id64.ts";
import { formatDateTime } from "#ui/property/convert/DateTypeConverters.ts";
import { PrimitiveValue, TypedValueSelectClauseProps } from "./PrimitiveValue.ts";

/** Writes the value of a property, "[alias].[Property]". */
export function createRawPropertyValueSelector(classAlias: string, propertyName: string): string {
  return `[${classAlias}].[${propertyName}]`;
}

/** Writes a value as it is stored. Dates are Julian days, and ids are numbers. */
export function createRawPrimitiveValueSelector(value: PrimitiveValue): string {
  if (value instanceof Date) return `julianday('${value.toISOString()}')`;
  return createValueSelector(value);
}

/** Writes a value as it stands in JSON. Dates are ISO texts. */
export function createPrimitiveValueJsonSelector(value: PrimitiveValue): string {
  if (value instanceof Date) return createTextLiteral(value.toISOString());
  return createValueSelector(value);
}

/** Writes a value as people read it. */
export function createPrimitiveValueStringSelector(value: PrimitiveValue): string {
  return createTextLiteral(toText(value));
}

/** Writes a value with its type as a JSON object; see `ConcatenatedValue`. */
export function createTypedValueJsonSelector(props: TypedValueSelectClauseProps): string {
  const isValue = TypedValueSelectClauseProps.isPrimitiveValue(props);
  if (!isValue && props.type === undefined) return props.selector;
  const pairs = [
    `'value', ${isValue ? createPrimitiveValueJsonSelector(props.value) : props.selector}`,
    `'type', '${props.type}'`,
  ];
  if (props.extendedType) pairs.push(`'extendedType', ${createTextLiteral(props.extendedType)}`);
  if (props.type === "Double" && props.koqName) pairs.push(`'koqName', ${createTextLiteral(props.koqName)}`);
  return `json_object(${pairs.join(", ")})`;
}

/** Writes a value as text, for labels that are searched or compared in queries. */
export function createTypedValueStringSelector(props: TypedValueSelectClauseProps): string {
  if (TypedValueSelectClauseProps.isPrimitiveValue(props)) return createPrimitiveValueStringSelector(props.value);
  return props.type === undefined || props.type === "String" ? props.selector : `CAST(${props.selector} AS TEXT)`;
}

/** Writes the parts as a JSON list, which `formatConcatenatedValue` turns into a text. */
export function createConcatenatedValueJsonSelector(
  selectors: readonly TypedValueSelectClauseProps[],
  checkSelector?: string,
): string {
  const valueSelector = `json_array(${selectors.map(createTypedValueJsonSelector).join(", ")})`;
  return checkSelector ? createNullableSelector({ checkSelector, valueSelector }) : valueSelector;
}

/** Writes the parts as one text. */
export function createConcatenatedValueStringSelector(
  selectors: readonly TypedValueSelectClauseProps[],
  checkSelector?: string,
): string {
  const valueSelector = selectors.length > 0 ? selectors.map(createTypedValueStringSelector).join(" || ") : "''";
  return checkSelector ? createNullableSelector({ checkSelector, valueSelector }) : valueSelector;
}

export interface NullableSelectorProps {
  readonly checkSelector: string;
  readonly valueSelector: string;
}

/** Gives the value where the check holds, and NULL elsewhere. */
export function createNullableSelector({ checkSelector, valueSelector }: NullableSelectorProps): string {
  return `IIF(${checkSelector}, ${valueSelector}, NULL)`;
}

/** Writes a text as a literal, whatever it holds. */
export function createTextLiteral(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}

function createValueSelector(value: Exclude<PrimitiveValue, Date>): string {
  if (value === undefined || value === null) return "NULL";
  if (PrimitiveValue.isPoint3d(value)) return `json_object('x', ${value.x}, 'y', ${value.y}, 'z', ${value.z})`;
  if (PrimitiveValue.isPoint2d(value)) return `json_object('x', ${value.x}, 'y', ${value.y})`;
  if (typeof value === "string") return Id64.isId64(value) ? value : createTextLiteral(value);
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  return String(value);
}

function toText(value: PrimitiveValue): string {
  if (value === undefined || value === null) return "";
  if (value instanceof Date) return formatDateTime(value);
  if (PrimitiveValue.isPoint3d(value)) return `(${value.x}, ${value.y}, ${value.z})`;
  if (PrimitiveValue.isPoint2d(value)) return `(${value.x}, ${value.y})`;
  return String(value);
}
