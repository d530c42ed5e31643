import { DeveloperPanel } from "#features/developer/panels/DeveloperPanel.tsx";
import { text } from "#product/texts.ts";
import { SvgProcess } from "#ui/kit/icons/icons.tsx";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { StageUsage, type UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";

/** Adds what developers have in the workspace besides. */
export function offerDeveloperPanels(): void {
  UiItemsManager.register(developerPanels, { stageUsages: [StageUsage.General] });
}

const developerPanels: UiItemsProvider = {
  id: "lumaro:developer",
  getWidgets: () => [
    {
      id: "lumaro:performance",
      label: text("panels.performance"),
      iconNode: <SvgProcess />,
      content: <DeveloperPanel />,
      canFloat: { defaultSize: { width: 340, height: 480 } },
      defaultState: WidgetState.Hidden,
      layouts: { standard: { location: StagePanelLocation.Right, section: StagePanelSection.End } },
    },
  ],
};
