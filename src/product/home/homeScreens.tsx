import { reportFailure } from "#product/logging/reportFailure.ts";
import { productGroup, useSidebarState } from "#product/state/useSidebarState.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { SvgFolder } from "#ui/kit/icons/icons.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import type { FrontstageConfig } from "#ui/stage/frontstage/FrontstageConfig.ts";
import { SvgSamples } from "./icons.tsx";
import { ProjectsScreen } from "./ProjectsScreen.tsx";
import { SamplesScreen } from "./SamplesScreen.tsx";
import { text } from "./texts.ts";

export const daxelSelectionFrontstageId = "lumaro:projects";
export const samplesFrontstageId = "lumaro:samples";

const screens = [
  { id: daxelSelectionFrontstageId, name: "projects.title", icon: <SvgFolder />, layout: <ProjectsScreen /> },
  { id: samplesFrontstageId, name: "samples.title", icon: <SvgSamples />, layout: <SamplesScreen /> },
] as const;

/** Offers the screens in which people choose a model, with their buttons in the sidebar. Returns what ends that. */
export function registerHomeScreens(): () => void {
  const { frontstages } = UiFramework;
  const { addSidebarButton, updateSidebarButton } = useSidebarState.getState();
  for (const { id, name, icon, layout } of screens) {
    frontstages.addFrontstage(createHomeScreen(id, layout));
    const open = () => frontstages.setActiveFrontstage(id);
    addSidebarButton({ id, label: text(name), iconNode: icon, onClick: open }, productGroup);
  }
  return frontstages.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) => {
    const id = activatedFrontstageDef?.id;
    if (id !== undefined && isHomeScreen(id)) updateSidebarButton({ id, isActive: true }, productGroup);
  });
}

/** Leads to the projects. */
export function showHome(id: string = daxelSelectionFrontstageId): void {
  UiFramework.frontstages.setActiveFrontstage(id).catch(reportFailure);
}

export function isHomeScreen(id: string): boolean {
  return screens.some((screen) => screen.id === id);
}

/** Returns a screen without panels and bars. */
function createHomeScreen(id: string, layout: FrontstageConfig["layout"]): FrontstageConfig {
  const contentGroup = new ContentGroup({ id, layout: StandardContentLayouts.singleView, contents: [] });
  return { id, version: 1, contentGroup, layout };
}
