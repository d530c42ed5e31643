import type { CategoryProps } from "#common/presentation/DescriptorProps.ts";

/** A heading for fields. Categories form a tree, and each is one object within a descriptor. */
export interface CategoryDescription extends Omit<CategoryProps, "parent"> {
  readonly parent?: CategoryDescription;
}

export const CategoryDescription = {
  /** Reads the categories of a descriptor, which may name their parents in any order. */
  listFromJSON(categories: readonly CategoryProps[]): CategoryDescription[] {
    const propsByName = new Map(categories.map((props) => [props.name, props]));
    const read = new Map<string, CategoryDescription>();
    const readOne = ({ parent, ...others }: CategoryProps): CategoryDescription => {
      const known = read.get(others.name);
      if (known) return known;
      const parentProps = parent === undefined ? undefined : propsByName.get(parent);
      // A category within itself stands at the top.
      if (parentProps) propsByName.delete(others.name);
      const category = parentProps ? { ...others, parent: readOne(parentProps) } : others;
      read.set(others.name, category);
      return category;
    };
    return categories.map(readOne);
  },

  toJSON: ({ parent, ...others }: CategoryDescription): CategoryProps =>
    parent ? { ...others, parent: parent.name } : others,

  /** The category with all that it is in, from the outermost. */
  getPath(category: CategoryDescription): CategoryDescription[] {
    const path: CategoryDescription[] = [];
    for (let next: CategoryDescription | undefined = category; next; next = next.parent) path.unshift(next);
    return path;
  },
} as const;
