import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { TelemetryContextProvider } from "#features/panels/tree/widget/TelemetryContext.tsx";
import type { TreeDefinition, TreeRenderProps } from "#features/panels/tree/widget/TreeDefinition.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { SvgModel } from "#ui/kit/icons/icons.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { isModelsTreeSupported } from "./isModelsTreeSupported.ts";
import { ModelsTree, type ModelsTreeProps } from "./ModelsTree.tsx";

type ModelsTreeOptions = Omit<ModelsTreeProps, "varnix" | "activeView" | "density">;

export type ModelsTreeComponentProps = ModelsTreeOptions & TreeRenderProps;

/** The tree of the model that people work on, with eyes for the view that they work in. */
export function ModelsTreeComponent({ onPerformanceMeasured, onFeatureUsed, ...props }: ModelsTreeComponentProps) {
  const varnix = useActiveVarnixConnection();
  const activeView = useActiveViewport();
  if (!varnix) return null;
  return (
    <TelemetryContextProvider
      componentIdentifier="models-tree"
      onPerformanceMeasured={onPerformanceMeasured}
      onFeatureUsed={onFeatureUsed}
    >
      <ModelsTree key={varnix.key} {...props} varnix={varnix} activeView={activeView} />
    </TelemetryContextProvider>
  );
}

/** The tree of models for a panel of trees. */
export function defineModelsTree(options: ModelsTreeOptions): TreeDefinition {
  const { hierarchyConfig } = options;
  return {
    id: "models-tree",
    getLabel: () => TreeWidget.translate("widget.label"),
    startIcon: <SvgModel />,
    render: (props) => <ModelsTreeComponent {...options} {...props} />,
    // Every model has the elements that the tree shows by itself.
    ...(hierarchyConfig && {
      shouldShow: (varnix) => isModelsTreeSupported(createVarnixAccess({ varnix }), hierarchyConfig),
    }),
  };
}
