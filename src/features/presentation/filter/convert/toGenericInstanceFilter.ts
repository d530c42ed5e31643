/*
 * Turns conditions on fields into a generic filter, which uses only names of classes, properties
 * and relationships. The tree is converted recursively, and a condition that holds several values
 * is first spread into a group with one condition for each raw value. While rules are made, they
 * add to a shared context the classes of their properties and the paths to related instances,
 * whose aliases the rules refer to. The context is complete only after the whole tree has been
 * converted.
 */
import type { ValueProps } from "#common/presentation/ContentProps.ts";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { RelatedClassInfo, RelationshipPath } from "#features/presentation/content/classInfos.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import type {
  GenericInstanceFilter,
  GenericInstanceFilterRule,
  GenericInstanceFilterRuleGroup,
  GenericInstanceFilterRuleValue,
} from "#features/presentation/filter/GenericInstanceFilter.ts";
import type {
  PresentationInstanceFilter,
  PresentationInstanceFilterCondition,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { deserializeUniqueValues, type UniqueValue } from "#features/presentation/filter/uniqueValues.ts";
import { type PrimitiveValue, PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";

interface RelatedInstance {
  /** From the filtered instance to the related one. */
  readonly path: RelationshipPath;
  /**
   * Rules name this as their source alias; it is unique within one filter.
   */
  readonly alias: string;
}

/** What the rules of one filter have in common. */
interface Context {
  /**
   * Entries are only added, since the alias of a new one contains the length of the list.
   */
  readonly relatedInstances: RelatedInstance[];
  /**
   * Keeps the order in which classes were met, and findBaseExpressionClassName begins with the
   * first of them.
   */
  readonly propertyClassNames: Set<string>;
}

export function toGenericInstanceFilter(
  filter: PresentationInstanceFilter,
  usedClasses?: readonly ClassInfo[],
): GenericInstanceFilter {
  const context: Context = { relatedInstances: [], propertyClassNames: new Set() };
  // Has to run before the result is put together, because it fills the context that is read below.
  const rules = convert(filter, context);
  return {
    rules,
    propertyClassNames: [...context.propertyClassNames],
    relatedInstances: context.relatedInstances.map(({ path, alias }) => ({
      path: path.map((step) => ({
        sourceClassName: step.sourceClassInfo.name,
        relationshipClassName: step.relationshipInfo.name,
        targetClassName: step.targetClassInfo.name,
        isForwardRelationship: step.isForwardRelationship,
      })),
      alias,
    })),
    ...(usedClasses && { filteredClassNames: usedClasses.map(({ name }) => name) }),
  };
}

function convert(
  filter: PresentationInstanceFilter,
  context: Context,
): GenericInstanceFilterRule | GenericInstanceFilterRuleGroup {
  if ("conditions" in filter)
    return { operator: filter.operator, rules: filter.conditions.map((condition) => convert(condition, context)) };
  // The conditions made from several values pass through here again, so that they share aliases
  // and class names like all others.
  const values = readUniqueValues(filter);
  return values ? convert(createUniqueValueConditions(filter, values), context) : createRule(filter, context);
}

/** Returns the values that a condition compares with; `undefined` for one that has a single value or none. */
export function readUniqueValues({
  operator,
  value,
}: {
  readonly operator: string;
  readonly value?: PrimitiveValue;
}): UniqueValue[] | undefined {
  // Several values make sense only for these two operators; with others the texts are taken as
  // they are.
  if (operator !== "is-equal" && operator !== "is-not-equal") return undefined;
  if (typeof value?.value !== "string" || value.displayValue === undefined) return undefined;
  return deserializeUniqueValues(value.displayValue, value.value);
}

/** Makes one condition for each raw value. */
function createUniqueValueConditions(
  { field, operator }: PresentationInstanceFilterCondition,
  values: readonly UniqueValue[],
): PresentationInstanceFilter {
  // "is-equal" to 1, 2 or nothing becomes "is-equal 1 or is-equal 2 or is-null". "is-not-equal" to
  // the same becomes "is-not-equal 1 and is-not-equal 2 and is-not-null".
  const isEqual = operator === "is-equal";
  const conditions = values.flatMap(({ displayValue, groupedRawValues }) =>
    groupedRawValues.map((value): PresentationInstanceFilterCondition => {
      // Nothing is equal to a missing value.
      if (value === null) return { field, operator: isEqual ? "is-null" : "is-not-null" };
      // All raw values of an entry get its display value, by which parseUniqueValuesRule can group
      // them again.
      return {
        field,
        operator,
        value: { valueFormat: PropertyValueFormat.Primitive, displayValue, value: toRaw(value) },
      };
    }),
  );
  return { operator: isEqual ? "or" : "and", conditions };
}

/** What comes from the rules engine are values of properties, and these are what records hold. */
const toRaw = (value: ValueProps) => value as RawValue;

function createRule(
  { field, operator, value }: PresentationInstanceFilterCondition,
  context: Context,
): GenericInstanceFilterRule {
  // A field may stand for properties of several classes; the rule is named after the first.
  const [{ property }] = field.properties;
  const related = getRelatedInstanceDescription(field, property.classInfo.name, context);
  // The classes noted here are those of the filtered instance. For a related property that is the
  // class where the path starts, not the one that has the property.
  if (related) context.propertyClassNames.add(related.path[0].sourceClassInfo.name);
  else for (const other of field.properties) context.propertyClassNames.add(other.property.classInfo.name);
  const ruleValue = toGenericInstanceFilterRuleValue(value);
  return {
    operator,
    ...(ruleValue && { value: ruleValue }),
    sourceAlias: related?.alias ?? "this",
    propertyName: property.name,
    propertyTypeName: field.type.typeName,
  };
}

/** All properties that are reached by one path belong to one instance. */
function getRelatedInstanceDescription(
  field: Field,
  propertyClassName: string,
  { relatedInstances }: Context,
): RelatedInstance | undefined {
  // A field without a parent belongs to the filtered instance itself, which the caller calls
  // "this".
  if (!field.parent) return undefined;
  // The ancestors' paths, put together, lead from the related instance to the filtered one; the
  // filter needs the other direction.
  const path = RelationshipPath.reverse(field.getAncestors().flatMap(({ pathToPrimaryClass }) => pathToPrimaryClass));
  const known = relatedInstances.find((related) => isSamePath(related.path, path));
  if (known) return known;
  // "Plant:Pump" gives "rel_Pump_1" when one related instance is known already. The number keeps
  // two paths to the same class apart. The name must have a schema before the class.
  const related = { path, alias: `rel_${propertyClassName.split(/[.:]/)[1]}_${relatedInstances.length}` };
  relatedInstances.push(related);
  return related;
}

/**
 * The lengths are compared first, so that a path isn't taken for a longer one that begins with it.
 */
function isSamePath(first: RelationshipPath, second: RelationshipPath): boolean {
  return first.length === second.length && first.every((step, index) => RelatedClassInfo.equals(step, second[index]));
}

/**
 * Returns undefined when there is nothing to compare with, such as null or an object of another
 * kind; the rule then has no value at all.
 */
export function toGenericInstanceFilterRuleValue(
  value: PrimitiveValue | undefined,
): GenericInstanceFilterRuleValue | undefined {
  const rawValue = value?.value;
  if (!isGenericPrimitiveValueLike(rawValue)) return undefined;
  const { displayValue = "", roundingError } = value ?? {};
  // A rounding error is kept for numbers only, even if it is given with something else.
  const isRounded = typeof rawValue === "number" && roundingError !== undefined;
  return { displayValue, rawValue, ...(isRounded && { roundingError }) };
}

/** Whether a rule can compare with a value: a plain one, a date, a point, or an instance. */
function isGenericPrimitiveValueLike(value: unknown): value is GenericInstanceFilterRuleValue["rawValue"] {
  if (typeof value !== "object") return value !== undefined;
  // The type of null is "object" too, and the "in" checks below would throw on it.
  if (value === null) return false;
  return value instanceof Date || ("x" in value && "y" in value) || ("className" in value && "id" in value);
}
