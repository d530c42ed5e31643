import { productGroup, useSidebarState } from "#product/state/useSidebarState.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { SvgFolder, SvgLocation } from "#ui/kit/icons/icons.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { SvgSamples } from "./icons.tsx";
import { ProjectsScreen } from "./ProjectsScreen.tsx";
import { SamplesScreen } from "./SamplesScreen.tsx";
import { SiteMapScreen } from "./SiteMapScreen.tsx";
import { daxelSelectionFrontstageId, samplesFrontstageId, showHome, siteMapFrontstageId } from "./showHome.ts";
import { text } from "./texts.ts";

/** What the screens at home are for. The panels and tools of models stay out of them. */
const homeUsage = "Home";

const screens = [
  { id: daxelSelectionFrontstageId, name: "projects.title", icon: <SvgFolder />, layout: <ProjectsScreen /> },
  {
    id: siteMapFrontstageId,
    name: "siteMap.title",
    icon: <SvgLocation />,
    layout: <SiteMapScreen onShowProjects={() => showHome()} />,
  },
  { id: samplesFrontstageId, name: "samples.title", icon: <SvgSamples />, layout: <SamplesScreen /> },
] as const;

/** Offers the screens in which people choose a model, with their buttons in the sidebar. Returns what ends that. */
export function registerHomeScreens(): () => void {
  const { frontstages } = UiFramework;
  const { addSidebarButton, updateSidebarButton } = useSidebarState.getState();
  for (const { id, name, icon, layout } of screens) {
    const contentGroup = new ContentGroup({ id, layout: StandardContentLayouts.singleView, contents: [] });
    frontstages.addFrontstage({ id, version: 1, usage: homeUsage, contentGroup, layout });
    const open = () => frontstages.setActiveFrontstage(id);
    addSidebarButton({ id, label: text(name), iconNode: icon, onClick: open }, productGroup);
  }
  return frontstages.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) => {
    const { id, usage } = activatedFrontstageDef ?? {};
    if (id !== undefined && usage === homeUsage) updateSidebarButton({ id, isActive: true }, productGroup);
  });
}
