import type { TreeModel } from "./TreeModel.ts";

const keptTrees = new WeakMap<object, Map<string, TreeModel>>();

/** Keeps what is open in a tree for the next one of the same name, such as that of another screen. */
export function keepTree(owner: object, name: string, model: TreeModel): void {
  const trees = keptTrees.get(owner) ?? new Map<string, TreeModel>();
  keptTrees.set(owner, trees.set(name, model));
}

/** Returns the tree that was kept, to one caller only: two trees never change the same nodes. */
export function takeKeptTree(owner: object, name: string): TreeModel | undefined {
  const trees = keptTrees.get(owner);
  const model = trees?.get(name);
  trees?.delete(name);
  return model;
}
