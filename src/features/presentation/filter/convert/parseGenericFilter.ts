/*
 * Turns a generic filter, which names properties and aliases, back into conditions on the fields
 * of a descriptor. The tree of rules is walked recursively, and each leaf looks up its field:
 * directly among the descriptor's fields for the alias "this", otherwise along the path that the
 * related instance with that alias has. Before a group is converted rule by rule, it is tried as
 * one condition with several values, the form that toGenericInstanceFilter.ts spreads into such
 * groups. A property without a field throws, which ends the whole conversion.
 */
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { assert } from "#core/assert.ts";
import { RelationshipPath } from "#features/presentation/content/classInfos.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { Field, NestedContentField, PropertiesField } from "#features/presentation/content/fields.ts";
import {
  GenericInstanceFilter,
  type GenericInstanceFilterRelatedInstance,
  type GenericInstanceFilterRelationshipStep,
  type GenericInstanceFilterRule,
  type GenericInstanceFilterRuleGroup,
} from "#features/presentation/filter/GenericInstanceFilter.ts";
import type {
  PresentationInstanceFilter,
  PresentationInstanceFilterCondition,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { serializeUniqueValues } from "#features/presentation/filter/uniqueValues.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";

/** Finds the fields that the rules of a filter are about. */
export function parseGenericFilter(
  descriptor: Descriptor,
  { rules, relatedInstances }: GenericInstanceFilter,
): PresentationInstanceFilter {
  // Wraps both lookups, which return undefined when nothing matches, so that the code below can
  // count on a field.
  const findField = ({ propertyName, sourceAlias }: GenericInstanceFilterRule) => {
    const field =
      sourceAlias === "this"
        ? findDirectField(descriptor.fields, propertyName)
        : findRelatedField(descriptor.fields, propertyName, sourceAlias, relatedInstances);
    if (field) return field;
    const message = `Failed to find field for property - ${sourceAlias}.${propertyName}`;
    throw new PresentationError(PresentationStatus.Error, message);
  };
  const parse = (rule: GenericInstanceFilterRule | GenericInstanceFilterRuleGroup): PresentationInstanceFilter => {
    // A group of "or" with Size equal to 1 and Size equal to 2 becomes one condition here; a group
    // that mixes properties gets undefined and keeps its shape.
    if (GenericInstanceFilter.isFilterRuleGroup(rule))
      return parseUniqueValuesRule(rule, findField) ?? { operator: rule.operator, conditions: rule.rules.map(parse) };
    const { operator, value } = rule;
    if (!value) return { field: findField(rule), operator };
    // The raw value is called "value" in a condition; the display value and a rounding error keep
    // their names and go along.
    const { rawValue, ...others } = value;
    return {
      field: findField(rule),
      operator,
      value: { valueFormat: PropertyValueFormat.Primitive, value: rawValue, ...others },
    };
  };
  return parse(rules);
}

/**
 * Reads a group that represents several values of one rule: to be equal to any of them, or to none. Other groups, such as to
 * be equal to two values at once, stay what they are.
 */
function parseUniqueValuesRule(
  { operator: groupOperator, rules }: GenericInstanceFilterRuleGroup,
  findField: (rule: GenericInstanceFilterRule) => PropertiesField,
): PresentationInstanceFilterCondition | undefined {
  // Being equal to any value is an "or" of equalities, and being equal to none is an "and" of
  // inequalities. The null operators stand for a missing value among the chosen ones.
  const operator = groupOperator === "or" ? "is-equal" : "is-not-equal";
  const nullOperator = groupOperator === "or" ? "is-null" : "is-not-null";
  const plainRules = rules.filter((rule) => !GenericInstanceFilter.isFilterRuleGroup(rule));
  const [first] = plainRules;
  // An empty group has no first rule, and a nested group makes the filtered list shorter than the
  // given one. Neither can be a single condition.
  if (!first || plainRules.length < rules.length) return undefined;
  const isOne = plainRules.every(
    (rule) =>
      (rule.operator === operator || rule.operator === nullOperator) &&
      rule.propertyName === first.propertyName &&
      rule.sourceAlias === first.sourceAlias,
  );
  if (!isOne) return undefined;
  // All rules have the same property and alias by now, so the field of the first one holds for
  // all.
  const field = findField(first);
  // Raw values that look the same to people share an entry: "A" for 1, "A" for 2 and "B" for 3
  // give "A" with [1, 2] and "B" with [3]. Null rules are sorted out first, as they need not have
  // a value to take a text from.
  const groups = Map.groupBy(plainRules, (rule) => (rule.operator === nullOperator ? "" : getDisplayValue(rule)));
  const { displayValues, groupedRawValues } = serializeUniqueValues(
    Array.from(groups, ([displayValue, group]) => ({
      displayValue,
      groupedRawValues: group.map(({ value }) => toStoredValue(value?.rawValue)),
    })),
  );
  return {
    operator,
    field,
    value: { valueFormat: PropertyValueFormat.Primitive, displayValue: displayValues, value: groupedRawValues },
  };
}

/**
 * Expects a rule that has a value; rules with the null operator don't get here.
 */
function getDisplayValue({ value, propertyName }: GenericInstanceFilterRule): string {
  assert(value, `A rule compares ${propertyName} with no value`);
  return value.displayValue;
}

type RuleValue = NonNullable<GenericInstanceFilterRule["value"]>["rawValue"];

/** As the rules engine gives values. */
function toStoredValue(value: RuleValue | undefined) {
  // Null marks the missing value of a null rule. The way back in toGenericInstanceFilter.ts makes
  // "is-null" or "is-not-null" of it.
  if (value === undefined) return null;
  if (value instanceof Date) return value.toISOString();
  return typeof value === "object" ? { ...value } : value;
}

/** Finds the field of a property among some fields, leaving out what is nested in them. */
function findDirectField(fields: readonly Field[], propertyName: string): PropertiesField | undefined {
  // Only names are compared, not classes, so the first field in order wins when several have a
  // property of that name.
  return fields
    .filter((field) => field.isPropertiesField())
    .find(({ properties }) => properties.some(({ property }) => property.name === propertyName));
}

/**
 * Returns undefined for an unknown alias as well as for a path that no nested field follows.
 */
export function findRelatedField(
  fields: readonly Field[],
  propertyName: string,
  alias: string,
  relatedInstances: readonly GenericInstanceFilterRelatedInstance[],
): PropertiesField | undefined {
  const related = relatedInstances.find((instance) => instance.alias === alias);
  const parent = related && findFieldByPath(fields, related.path);
  return parent && findDirectField(parent.nestedFields, propertyName);
}

/** Finds the field of the related instances that a path leads to. */
export function findFieldByPath(
  fields: readonly Field[],
  path: readonly GenericInstanceFilterRelationshipStep[],
): NestedContentField | undefined {
  for (const field of fields) {
    if (!field.isNestedContentField()) continue;
    // A field stores its path towards the primary class, while the filter's path leads away from
    // it, so one of them has to be turned round before they are compared.
    const rest = pathStartsWith(path, RelationshipPath.reverse(field.pathToPrimaryClass));
    // An empty rest means that the path ends at this field. Otherwise the rest is looked for
    // further inside: of a path with three steps, a field that covers two leaves one for its
    // nested fields. If that fails, the loop goes on with the next sibling.
    const found = rest && (rest.length === 0 ? field : findFieldByPath(field.nestedFields, rest));
    if (found) return found;
  }
  return undefined;
}

/** Returns what follows the path of a field; `undefined` when the path begins otherwise. */
export function pathStartsWith(
  path: readonly GenericInstanceFilterRelationshipStep[],
  fieldPath: RelationshipPath,
): readonly GenericInstanceFilterRelationshipStep[] | undefined {
  // A shorter path can't begin with the field's path; this also makes sure that every index below
  // exists in it.
  if (path.length < fieldPath.length) return undefined;
  const isStart = fieldPath.every((step, index) => {
    const other = path[index];
    return (
      step.sourceClassInfo.name === other.sourceClassName &&
      step.targetClassInfo.name === other.targetClassName &&
      step.relationshipInfo.name === other.relationshipClassName &&
      step.isForwardRelationship === other.isForwardRelationship
    );
  });
  // A full match gives an empty array, which callers must tell apart from undefined.
  return isStart ? path.slice(fieldPath.length) : undefined;
}
