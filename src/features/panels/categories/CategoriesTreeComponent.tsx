import { TreeFailureGuard } from "#features/panels/tree/TreeFailureGuard.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { CategoriesTree, type CategoriesTreeProps } from "./CategoriesTree.tsx";

export type CategoriesTreeComponentProps = Omit<CategoriesTreeProps, "varnix" | "activeView">;

/** The categories of the model that people work on, for the view that they work in. */
export function CategoriesTreeComponent(props: CategoriesTreeComponentProps) {
  const varnix = useActiveVarnixConnection();
  const activeView = useActiveViewport();
  if (!varnix || !activeView) return null;
  return (
    <TreeFailureGuard key={varnix.key}>
      <CategoriesTree {...props} varnix={varnix} activeView={activeView} />
    </TreeFailureGuard>
  );
}
