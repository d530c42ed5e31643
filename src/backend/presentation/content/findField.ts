/*
 * Matches the field descriptors of requests to the fields of a content. A descriptor fits a field
 * when the relationship path is the same and at least one property is shared; names of fields play
 * no part. One way in throws a `PresentationError` when nothing fits, while the other, which
 * narrows a content by a selector, passes over descriptors that fit nothing.
 */
import type { DescriptorOverrides, FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { ContentFields, RelatedField } from "./ContentFields.ts";
import type { PropertyField } from "./createFields.ts";

export interface FoundField {
  readonly field: PropertyField;
  /** The field that it is in. */
  readonly related?: RelatedField;
}

/** Finds the field that a request names; `undefined` when the content doesn't have it. */
function tryFindField(fields: ContentFields, descriptor: FieldDescriptor): FoundField | undefined {
  const { pathFromSelectToPropertyClass: path, properties } = descriptor;
  const isMeant = ({ props }: PropertyField) =>
    props.properties.some(({ property }) =>
      properties.some((wanted) => {
        // Descriptors may write a class as "Odd.Group" or "Odd:Group"; only the first dot is
        // turned into a colon before comparing. A class that `classesMap` lacks gives `undefined`,
        // which equals no name.
        const owner = fields.classesMap[property.classInfo]?.name;
        return wanted.name === property.name && wanted.class.replace(".", ":") === owner;
      }),
    );
  if (path.length === 0) {
    const field = fields.properties.find(isMeant);
    return field && { field };
  }
  for (const related of fields.related) {
    // The lengths are compared first, so that `path[index]` exists for every step that follows.
    const isSamePath =
      related.path.length === path.length &&
      related.path.every(
        (step, index) =>
          step.relationshipName === path[index].relationshipName &&
          step.isForwardRelationship === path[index].isForwardRelationship &&
          step.targetClassName === path[index].targetClassName,
      );
    const field = isSamePath ? related.fields.find(isMeant) : undefined;
    if (field) return { field, related };
  }
  return undefined;
}

export function findField(fields: ContentFields, descriptor: FieldDescriptor): FoundField {
  const found = tryFindField(fields, descriptor);
  if (found) return found;
  const names = descriptor.properties.map((property) => `${property.class}.${property.name}`);
  throw new PresentationError(
    PresentationStatus.Error,
    `The content has no field of the property ${names.join(" or ")}`,
  );
}

/** Leaves out the fields that a request doesn't want. */
export function selectFields(fields: ContentFields, selector: DescriptorOverrides["fieldsSelector"]): ContentFields {
  if (!selector) return fields;
  const named = new Set(selector.fields.map((descriptor) => tryFindField(fields, descriptor)?.field));
  // For "include", a named field gives true === true and stays; for any other type it gives true
  // === false and goes. An `undefined` in the set, from a descriptor without a match, equals no
  // field.
  const isWanted = (field: PropertyField) => named.has(field) === (selector.type === "include");
  return {
    ...fields,
    properties: fields.properties.filter(isWanted),
    related: fields.related
      .map((related) => {
        const wanted = related.fields.filter(isWanted);
        // The nested fields in `props` are built again from the same list, or the described fields
        // would no longer agree with those that are read.
        const nestedFields = wanted.map(({ props }) => props);
        return { ...related, fields: wanted, props: { ...related.props, nestedFields } };
      })
      .filter((related) => related.fields.length > 0),
  };
}
