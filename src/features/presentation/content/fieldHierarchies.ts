import { assert } from "#core/assert.ts";
import type { Field, NestedContentField } from "./fields.ts";

/** A field as it is shown, with those of its nested fields that stand in the same category. */
export interface FieldHierarchy {
  readonly field: Field;
  readonly childFields: readonly FieldHierarchy[];
}

const separator = "$";

/** Names a value by its field and those above it. */
export function combineFieldNames(fieldName: string, parentFieldName?: string): string {
  return parentFieldName ? `${parentFieldName}${separator}${fieldName}` : fieldName;
}

/** Returns the names of the fields, from the outermost. */
export function parseCombinedFieldNames(combinedName: string): string[] {
  return combinedName === "" ? [] : combinedName.split(separator);
}

/**
 * Arranges fields as they are shown: nested fields stay in their parents as long as both have the same category. Those of
 * another one stand at the top, within a copy of the parent where several of them meet.
 */
export function createFieldHierarchies(fields: readonly Field[], ignoreCategories = false): FieldHierarchy[] {
  const rootHierarchies: FieldHierarchy[] = [];
  const visit = (field: Field, parent: NestedContentField | undefined): FieldHierarchy[] => {
    const childFields = field.isNestedContentField()
      ? field.nestedFields.flatMap((nested) => visit(nested, field))
      : [];
    if (field.isNestedContentField() && childFields.length === 0) return [];
    const hierarchy: FieldHierarchy = { field, childFields };
    if (parent && (ignoreCategories || field.category === parent.category)) return [hierarchy];
    addFieldHierarchy(rootHierarchies, hierarchy);
    return [];
  };
  for (const field of fields) visit(field, undefined);
  return rootHierarchies;
}

/** Adds a hierarchy, to a root of the same category if both lie in the same field. */
export function addFieldHierarchy(rootHierarchies: FieldHierarchy[], hierarchy: FieldHierarchy): void {
  const related = findRelatedFields(rootHierarchies, hierarchy);
  if (!related) {
    rootHierarchies.push(hierarchy);
    return;
  }
  const { index, rootField, field } = related;
  const merged = mergeHierarchies(
    buildParentHierarchy(rootField, rootHierarchies[index]),
    buildParentHierarchy(field, hierarchy),
  );
  merged.field.category = hierarchy.field.category;
  rootHierarchies[index] = merged;
}

interface RelatedFields {
  readonly index: number;
  /** The field that both lie in, as the root knows it, and as the hierarchy does. */
  readonly rootField: Field;
  readonly field: Field;
}

export function findRelatedFields(
  rootHierarchies: readonly FieldHierarchy[],
  { field }: FieldHierarchy,
): RelatedFields | undefined {
  const candidates = [field, ...field.getAncestors()];
  for (const [index, root] of rootHierarchies.entries()) {
    if (root.field.category !== field.category) continue;
    for (const rootField of [root.field, ...root.field.getAncestors()]) {
      const found = candidates.find(({ name }) => name === rootField.name);
      if (found) return { index, rootField, field: found };
    }
  }
  return undefined;
}

/** The way from an ancestor down to a hierarchy. */
function buildParentHierarchy(ancestor: Field, hierarchy: FieldHierarchy): FieldHierarchy {
  let way = hierarchy;
  while (way.field.name !== ancestor.name) {
    const { parent } = way.field;
    assert(parent, `The field ${hierarchy.field.name} isn't in ${ancestor.name}`);
    way = { field: parent, childFields: [way] };
  }
  return way;
}

/** Joins what two hierarchies of one field have in them. */
export function mergeHierarchies(lhs: FieldHierarchy, rhs: FieldHierarchy): FieldHierarchy {
  assert(lhs.field.name === rhs.field.name, `${lhs.field.name} and ${rhs.field.name} are two fields`);
  const childFields = [...lhs.childFields];
  for (const child of rhs.childFields) {
    const index = childFields.findIndex(({ field }) => field.name === child.field.name);
    if (index < 0) childFields.push(child);
    else childFields[index] = mergeHierarchies(childFields[index], child);
  }
  const field = lhs.field.clone();
  field.rebuildParentship(lhs.field.parent);
  return { field, childFields };
}
