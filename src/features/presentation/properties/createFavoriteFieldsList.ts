/*
 * Searches the field tree for favourites and builds separate copies of them for the category of
 * favourites, so that the original fields keep their own category. A copy also gets copies of the
 * fields around it, and the results are put together in one list.
 */
import type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
import { addFieldHierarchy, type FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field, NestedContentField } from "#features/presentation/content/fields.ts";

type GetFavoriteCategory = (category: CategoryDescription) => CategoryDescription;

/** Copies the fields that people have marked as favourites, with all that is in them, into the category of these. */
export async function createFavoriteFieldsList(
  hierarchies: readonly FieldHierarchy[],
  isFavorite: (field: Field) => Promise<boolean>,
  getFavoriteCategory: GetFavoriteCategory,
): Promise<FieldHierarchy[]> {
  const find = async (hierarchy: FieldHierarchy): Promise<FieldHierarchy[]> => {
    // The search stops at a favourite, since everything below it is copied along with it.
    if (await isFavorite(hierarchy.field)) return [hierarchy];
    return (await Promise.all(hierarchy.childFields.map(find))).flat();
  };
  const favorites: FieldHierarchy[] = [];
  // The questions run side by side, but Promise.all keeps the order of the hierarchies.
  for (const found of (await Promise.all(hierarchies.map(find))).flat())
    addFieldHierarchy(favorites, createFavoriteFieldsHierarchy(found, getFavoriteCategory));
  return favorites;
}

function createFavoriteFieldsHierarchy(
  { field, childFields }: FieldHierarchy,
  getFavoriteCategory: GetFavoriteCategory,
): FieldHierarchy {
  const copy = field.clone();
  copy.category = getFavoriteCategory(field.category);
  buildFavoriteFieldAncestors(copy, field, getFavoriteCategory);
  return {
    field: copy,
    childFields: childFields.map((child) => createFavoriteFieldsHierarchy(child, getFavoriteCategory)),
  };
}

/** Copies the fields that a field is in, each with the one below it alone. */
function buildFavoriteFieldAncestors(copy: Field, field: Field, getFavoriteCategory: GetFavoriteCategory): void {
  // Works outwards and relies on getAncestors giving the nearest first. For C in B in A, the copy
  // of B gets the copy of C as its only nested field, then the copy of A gets that of B. `top`
  // ends as the copy of A, where parentship is rebuilt once the chain is complete.
  let below = copy;
  let top: NestedContentField | undefined;
  for (const ancestor of field.getAncestors()) {
    const parent = ancestor.clone();
    parent.nestedFields = [below];
    parent.category = getFavoriteCategory(ancestor.category);
    below = parent;
    top = parent;
  }
  top?.rebuildParentship();
}
