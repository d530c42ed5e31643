/*
 * Connects the tree of categories to the active model and viewport of the app, and offers it as an
 * entry for a panel of trees. The key of the connection is the React key of the tree, so another
 * model starts with fresh state instead of the old search and filter.
 */
import { TelemetryContextProvider } from "#features/panels/tree/widget/TelemetryContext.tsx";
import type { TreeDefinition, TreeRenderProps } from "#features/panels/tree/widget/TreeDefinition.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { SvgLayers } from "#ui/kit/icons/icons.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { CategoriesTree, type CategoriesTreeProps } from "./CategoriesTree.tsx";

type CategoriesTreeOptions = Omit<CategoriesTreeProps, "varnix" | "activeView" | "density">;

export type CategoriesTreeComponentProps = CategoriesTreeOptions & TreeRenderProps;

/** The categories of the model that people work on, for the view that they work in. */
export function CategoriesTreeComponent({
  onPerformanceMeasured,
  onFeatureUsed,
  ...props
}: CategoriesTreeComponentProps) {
  const varnix = useActiveVarnixConnection();
  const activeView = useActiveViewport();
  // Stands after both hooks, since React needs the same hooks at each render.
  if (!varnix || !activeView) return null;
  return (
    <TelemetryContextProvider
      componentIdentifier="categories-tree"
      onPerformanceMeasured={onPerformanceMeasured}
      onFeatureUsed={onFeatureUsed}
    >
      <CategoriesTree key={varnix.key} {...props} varnix={varnix} activeView={activeView} />
    </TelemetryContextProvider>
  );
}

/** The tree of categories for a panel of trees. */
export function defineCategoriesTree(options: CategoriesTreeOptions): TreeDefinition {
  return {
    id: "categories-tree",
    // A function, so the label is translated when it is asked for and not when the tree is
    // defined.
    getLabel: () => TreeWidget.translate("categoriesTree.label"),
    startIcon: <SvgLayers />,
    // The panel's props come last and win over options of the same name.
    render: (props) => <CategoriesTreeComponent {...options} {...props} />,
  };
}
