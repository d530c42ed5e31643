import { TreeFailureGuard } from "#features/panels/tree/TreeFailureGuard.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { ModelsTree, type ModelsTreeProps } from "./ModelsTree.tsx";

export type ModelsTreeComponentProps = Omit<ModelsTreeProps, "varnix" | "activeView">;

/** The tree of the model that people work on, with eyes for the view that they work in. */
export function ModelsTreeComponent(props: ModelsTreeComponentProps) {
  const varnix = useActiveVarnixConnection();
  const activeView = useActiveViewport();
  if (!varnix) return null;
  return (
    <TreeFailureGuard key={varnix.key}>
      <ModelsTree {...props} varnix={varnix} activeView={activeView} />
    </TreeFailureGuard>
  );
}
