import { useEffect } from "react";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { ModelContents } from "#product/model/ModelContents.ts";
import {
  StandardContentToolsUiItemsProvider,
  StandardNavigationToolsUiItemsProvider,
} from "#ui/bars/tools/StandardToolsProviders.ts";
import { ConfigurableUiContent } from "#ui/framework/ConfigurableUiContent.tsx";
import { EmphasizeToolsUiItemsProvider } from "#ui/framework/emphasize/EmphasizeToolsProvider.tsx";
import { offerSettings } from "#ui/framework/settings/offerSettings.ts";
import { getQuantityFormatsSettingsManagerEntry } from "#ui/framework/settings/settingsEntries.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { type PreviewFeatures, PreviewFeaturesProvider } from "#ui/layout/previewFeatures.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { MainViewProvider } from "./MainViewContext.tsx";
import { workspaceMenu } from "./menu.tsx";
import { OpenModelContext } from "./OpenModelContext.ts";
import { workspacePanels } from "./panels.tsx";
import { reviewScreenId, screens } from "./screens.tsx";
import { workspaceFields } from "./statusFields.tsx";

/** Each panel has one menu of all that can be done with it. Floating ones have few enough actions to show them. */
const features: PreviewFeatures = { widgetActionDropdown: { threshold: 3 }, controlWidgetVisibility: true };

export interface WorkspaceProps {
  readonly contents: ModelContents;
}

/** The screens in which people work on the open model. */
export function Workspace({ contents }: WorkspaceProps) {
  useScreens(contents);
  return (
    <OpenModelContext value={contents}>
      <MainViewProvider varnix={contents.connection}>
        <main className="workspace">
          <PreviewFeaturesProvider features={features}>
            <ConfigurableUiContent />
          </PreviewFeaturesProvider>
        </main>
      </MainViewProvider>
    </OpenModelContext>
  );
}

/** Has the screens there as long as a model is open, and shows the first one of each model. */
function useScreens({ connection }: ModelContents): void {
  useEffect(() => {
    const { frontstages } = UiFramework;
    for (const screen of screens) frontstages.addFrontstage(screen);
    const stageIds = screens.map(({ id }) => id);
    const providers = [
      workspacePanels,
      workspaceFields,
      workspaceMenu,
      new StandardContentToolsUiItemsProvider(),
      new StandardNavigationToolsUiItemsProvider({ horizontal: {} }),
      new EmphasizeToolsUiItemsProvider(),
    ];
    for (const provider of providers) UiItemsManager.register(provider, { stageIds });
    const withdrawSettings = offerSettings({
      id: "lumaro:settings",
      getSettingEntries: () => [getQuantityFormatsSettingsManagerEntry(10)],
    });
    return () => {
      withdrawSettings();
      for (const { id } of providers) UiItemsManager.unregister(id);
      frontstages.setActiveFrontstageDef(undefined).catch(reportFailure);
    };
  }, []);
  useEffect(() => {
    UiFramework.setVarnixConnection(connection);
    UiFramework.frontstages.setActiveFrontstage(reviewScreenId).catch(reportFailure);
    return () => UiFramework.setVarnixConnection(undefined);
  }, [connection]);
}
