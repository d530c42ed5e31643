/*
 * Translates filters between conditions, which refer to fields of a descriptor, and the rules of
 * the filter components, which refer to properties. Both directions walk the tree of groups
 * recursively, keep the operator and order of each group, and hand the leaves to a function that
 * looks up the matching field in the descriptor. A leaf without a matching properties field
 * throws, so a filter is converted as a whole or not at all.
 */
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { findField } from "#features/presentation/content/records/findField.ts";
import type {
  PresentationInstanceFilter,
  PresentationInstanceFilterCondition,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
import {
  createPropertyInfoFromPropertiesField,
  getInstanceFilterFieldName,
} from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import {
  isPropertyFilterRuleGroup,
  type PropertyFilter,
  type PropertyFilterRule,
} from "#ui/property/filter/PropertyFilter.ts";

export function toComponentsPropertyFilter(descriptor: Descriptor, filter: PresentationInstanceFilter): PropertyFilter {
  // Only groups have conditions. A lone condition becomes a lone rule, with no group made around
  // it.
  if (!("conditions" in filter)) return createPropertyFilterRule(filter, descriptor);
  const rules = filter.conditions.map((condition) => toComponentsPropertyFilter(descriptor, condition));
  return { operator: filter.operator, rules };
}

export function fromComponentsPropertyFilter(
  descriptor: Descriptor,
  filter: PropertyFilter,
): PresentationInstanceFilter {
  if (!isPropertyFilterRuleGroup(filter)) return createPresentationInstanceFilterCondition(descriptor, filter);
  const conditions = filter.rules.map((rule) => fromComponentsPropertyFilter(descriptor, rule));
  return { operator: filter.operator, conditions };
}

/** The descriptor may be another one than that which the condition was made for. */
export function createPropertyFilterRule(
  { field: { name }, operator, value }: PresentationInstanceFilterCondition,
  descriptor: Descriptor,
): PropertyFilterRule {
  // Only the name is taken from the condition's field; the property comes from the field that this
  // descriptor has under that name.
  const field = descriptor.getFieldByName(name, true);
  if (!field?.isPropertiesField())
    throw new PresentationError(PresentationStatus.Error, `Failed to find properties field - ${name} in descriptor`);
  const { propertyDescription: property } = createPropertyInfoFromPropertiesField(field);
  return { property, operator, ...(value && { value }) };
}

export function createPresentationInstanceFilterCondition(
  descriptor: Descriptor,
  { property, operator, value }: PropertyFilterRule,
): PresentationInstanceFilterCondition {
  const field = findField(descriptor, getInstanceFilterFieldName(property));
  if (!field?.isPropertiesField())
    throw new PresentationError(
      PresentationStatus.Error,
      `Failed to find properties field for property - ${property.name}`,
    );
  // A condition holds primitive values only. A missing value passes, because operators such as
  // "is-null" compare with nothing.
  if (value && !isPrimitiveValue(value))
    throw new PresentationError(
      PresentationStatus.Error,
      `Property '${property.name}' cannot be compared with non primitive value.`,
    );
  return { operator, field, ...(value && { value }) };
}
