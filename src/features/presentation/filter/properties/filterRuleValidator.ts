/*
 * Checks one rule of the filter builder and returns a translated message, or `undefined` when
 * there is nothing to object to. `filterRuleValidator` first lets pass what needs no check, then
 * asks `numericPropertyValidator`, and turns to the builder's default validator if that one has no
 * complaint.
 */
import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { isPrimitiveValue, type PropertyValue } from "#frontend/property/PropertyValue.ts";
import { PropertyFilterBuilderRuleRangeValue } from "#ui/property/filter/PropertyFilterBuilderRuleRangeValue.ts";
import {
  isEqualityOperator,
  isRangeOperator,
  isUnaryPropertyFilterBuilderOperator,
  type PropertyFilterBuilderRule,
} from "#ui/property/filter/PropertyFilterBuilderState.ts";
import { defaultPropertyFilterBuilderRuleValidator } from "#ui/property/filter/usePropertyFilterBuilder.ts";

/** Returns what is wrong with a rule. */
export function filterRuleValidator(item: PropertyFilterBuilderRule): string | undefined {
  const { property, operator, value } = item;
  // Rules still being built and operators that take no value are accepted as they are.
  if (!property || !operator || isUnaryPropertyFilterBuilderOperator(operator)) return undefined;
  // Values that aren't primitive skip the default validator as well. A missing value goes on, so
  // that the default validator gets to judge it.
  if (value && !isPrimitiveValue(value)) return undefined;
  return numericPropertyValidator({ property, operator, value }) ?? defaultPropertyFilterBuilderRuleValidator(item);
}

const numericTypes: ReadonlySet<string> = new Set([
  StandardTypeNames.Number,
  StandardTypeNames.Int,
  StandardTypeNames.Integer,
  StandardTypeNames.Double,
  StandardTypeNames.Float,
  "long",
]);

/** Finds values of numeric properties that are no numbers. Those to be equal to are chosen, not typed. */
export function numericPropertyValidator({
  property,
  operator,
  value,
}: Pick<PropertyFilterBuilderRule, "property" | "operator" | "value">): string | undefined {
  if (!property || !numericTypes.has(property.typename) || !value) return undefined;
  if (isEqualityOperator(operator)) return undefined;
  // A range keeps both its ends in one value, so it has to be parsed before each end can be
  // checked. From 5 to "abc" fails because of its second end.
  const range = PropertyFilterBuilderRuleRangeValue.parse(value);
  const values = isRangeOperator(operator) ? [range.from, range.to] : [value];
  if (!values.some(isInvalidNumericValue)) return undefined;
  // Measured properties get the more general message, as their input may hold a unit and not just
  // a number.
  const isMeasured = property.kindOfQuantityName !== undefined || property.quantityType !== undefined;
  return presentationTexts.translate(
    `instance-filter-builder.error-messages.${isMeasured ? "invalid" : "not-a-number"}`,
  );
}

/** Whether something was typed that is no number. */
function isInvalidNumericValue(value: PropertyValue): boolean {
  if (!isPrimitiveValue(value)) return false;
  // Nothing typed is no wrong number, so an empty end of a range passes here.
  const isEmpty = value.value === undefined && !value.displayValue;
  // A text counts as invalid even if it looks like a number: "12" becomes NaN here, while 12
  // passes. So does a typed text that gave no value, since `undefined` isn't finite.
  return !isEmpty && !Number.isFinite(typeof value.value === "string" ? Number.NaN : value.value);
}
