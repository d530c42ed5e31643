import { lazy, type ReactElement, Suspense } from "react";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { openSharedModel } from "#product/models/openSharedModel.ts";
import { productGroup, useSidebarState } from "#product/state/useSidebarState.ts";
import { prepareWorkspace } from "#product/viewer/showWorkspace.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { SvgFolder, SvgLocation } from "#ui/kit/icons/icons.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { SvgSamples } from "./icons.tsx";
import { varnixList } from "./lists.ts";
import { ProjectsScreen } from "./ProjectsScreen.tsx";
import { SamplesScreen } from "./SamplesScreen.tsx";
import { SiteMapScreen } from "./SiteMapScreen.tsx";

import {
  daxelSelectionFrontstageId,
  hasProjectsScreen,
  newModelFrontstageId,
  samplesFrontstageId,
  showHome,
  siteMapFrontstageId,
} from "./showHome.ts";

import { text } from "./texts.ts";

/** What the screens at home are for. The panels and tools of models stay out of them. */
const homeUsage = "Home";

const screens = [
  { id: daxelSelectionFrontstageId, name: "projects.title", icon: <SvgFolder />, layout: <ProjectsScreen /> },
  {
    id: siteMapFrontstageId,
    name: "siteMap.title",
    icon: <SvgLocation />,
    layout: <SiteMapScreen />,
  },
  { id: samplesFrontstageId, name: "samples.title", icon: <SvgSamples />, layout: <SamplesScreen /> },
] as const;

/** Few people make models, and the map control is large. */
const NewModelScreen = lazy(async () => {
  const [screen, { loadProvisioningTexts }] = await Promise.all([
    import("./NewModelScreen.tsx"),
    import("./provisioningServices.ts"),
  ]);
  await loadProvisioningTexts();
  return { default: screen.NewModelScreen };
});

/** Puts a new model into the list of its project, and opens it. */
async function openNewModel(varnix: VarnixRecord): Promise<void> {
  showHome();
  void varnixList.refresh();
  const showWorkspace = prepareWorkspace();
  if (await openSharedModel(varnix)) showWorkspace();
}

/** Offers the screens in which people choose a model, with their buttons in the sidebar. Returns a function that ends that. */
export function registerHomeScreens(): () => void {
  const { frontstages } = UiFramework;
  const { addSidebarButton, updateSidebarButton } = useSidebarState.getState();
  const add = (id: string, layout: ReactElement) => {
    const contentGroup = new ContentGroup({ id, layout: StandardContentLayouts.singleView, contents: [] });
    frontstages.addFrontstage({ id, version: 1, usage: homeUsage, contentGroup, layout });
  };
  add(
    newModelFrontstageId,
    <Suspense>
      <NewModelScreen onClose={() => showHome()} onCreated={(varnix) => openNewModel(varnix).catch(reportFailure)} />
    </Suspense>,
  );
  // Without cloud services there are no projects.
  const isOffered = (id: string) =>
    id === samplesFrontstageId || (id === daxelSelectionFrontstageId ? hasProjectsScreen() : getCloudClients());
  const offered = screens.filter(({ id }) => isOffered(id));
  for (const { id, name, icon, layout } of offered) {
    add(id, layout);
    const open = () => frontstages.setActiveFrontstage(id);
    addSidebarButton({ id, label: text(name), iconNode: icon, onClick: open }, productGroup);
  }
  return frontstages.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) => {
    const { id, usage } = activatedFrontstageDef ?? {};
    if (id === undefined || usage !== homeUsage) return;
    // A new model belongs to the chosen project.
    const buttonId = id === newModelFrontstageId ? daxelSelectionFrontstageId : id;
    // Apps have screens at home, too. Their buttons have the ids of the screens.
    const button = useSidebarState.getState().sidebarItems.find((item) => item.id === buttonId);
    updateSidebarButton({ id: buttonId, isActive: true }, button?.group ?? productGroup);
  });
}
