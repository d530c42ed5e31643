import type { Id64String } from "#core/ids/Id64.ts";

export interface SubCategoryProps {
  readonly id: Id64String;
  /** The category. */
  readonly parentId: Id64String;
  /** The JSON text of what the sub-category's elements look like. */
  readonly appearance: string;
}
