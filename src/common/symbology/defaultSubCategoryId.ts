import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** The sub-category that every category has from the start: it has the next id. */
export function defaultSubCategoryId(categoryId: Id64String): Id64String {
  return Id64.isValidId64(categoryId) ? `0x${(BigInt(categoryId) + 1n).toString(16)}` : Id64.invalid;
}
