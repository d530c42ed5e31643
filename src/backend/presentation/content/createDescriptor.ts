/*
 * Puts the collected fields, categories and classes of a request into one plain descriptor, own
 * properties before related ones. Optional settings are spread in, so a missing one leaves no key.
 */
import type { DescriptorProps } from "#common/presentation/DescriptorProps.ts";
import type { RequestedContent } from "./RequestedContent.ts";

/** Says how the content of a request looks. */
export function createDescriptor({ context, overrides, flags, fields, sorting }: RequestedContent): DescriptorProps {
  // Only `undefined` leaves out `displayType`; an empty filter expression is dropped like a
  // missing one.
  const { displayType, fieldsFilterExpression, instanceFilter } = overrides;
  const { properties, related, categories, selectClasses, classesMap } = fields;
  return {
    ...(displayType !== undefined && { displayType }),
    contentFlags: flags,
    categories,
    fields: [...properties, ...related].map(({ props }) => props),
    selectClasses,
    classesMap,
    connectionId: "",
    inputKeysHash: "",
    ...(sorting && { sortingFieldName: sorting.field.props.name, sortDirection: sorting.direction }),
    ...(fieldsFilterExpression && { fieldsFilterExpression }),
    ...(instanceFilter && { instanceFilter }),
    ruleset: context.ruleset,
  };
}
