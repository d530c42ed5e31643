/*
 * Builds the configuration of a panel widget that holds the selectable trees, placed at the start
 * of the right stage panel in the standard layout.
 */
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { SvgModel } from "#ui/kit/icons/icons.tsx";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import { SelectableTreeContent, type SelectableTreeContentProps } from "./SelectableTreeContent.tsx";

/**
 * Every widget made here has this id, so two of them can't be told apart by it.
 */
const treeWidgetId = "tree-widget";

/** Returns a panel that shows one of several trees, whichever apply to the open model. */
export function createTreeWidget(props: SelectableTreeContentProps): WidgetConfig {
  return {
    id: treeWidgetId,
    // A function, so the text is looked up when the label is asked for.
    label: () => TreeWidget.translate("widget.label"),
    iconNode: <SvgModel />,
    content: <SelectableTreeContent {...props} />,
    layouts: { standard: { location: StagePanelLocation.Right, section: StagePanelSection.Start } },
  };
}
