/*
 * Registers the screens and what they offer, and draws the active one around the open model. The
 * component passes the model down through two providers, while useScreens does what isn't drawing:
 * one effect registers screens, tools, settings and marks for as long as the component is mounted,
 * and others follow the model. Showing a model takes two steps that meet in a ref: a change of the
 * active connection prepares a function, and new contents call it.
 */
import { useEffect, useRef } from "react";
import { MapToolsUiItemsProvider } from "#features/maps/info/MapToolsUiItemsProvider.tsx";
import { ViewDisplayUiItemsProvider } from "#features/panels/display/ViewDisplayUiItemsProvider.tsx";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ProjectExtentsClipDecoration } from "#frontend/geolocation/ProjectExtentsClipDecoration.ts";
import { SelectionMarks } from "#frontend/select/SelectionMarks.ts";
import { SelectionTool } from "#frontend/select/SelectionTool.ts";
import { ErrorBoundary } from "#product/errors/ErrorBoundary.tsx";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { ModelContents } from "#product/model/ModelContents.ts";
import { settingsPages } from "#product/settings/settingsPages.tsx";
import { addApplicationEventHandler } from "#product/state/applicationEvents.ts";
import { confirmMarkupLoss } from "#ui/bars/markup/confirmMarkupLoss.ts";
import { MarkupToolsUiItemsProvider } from "#ui/bars/markup/MarkupToolsProvider.tsx";
import {
  StandardContentToolsUiItemsProvider,
  StandardNavigationToolsUiItemsProvider,
} from "#ui/bars/tools/StandardToolsProviders.ts";
import { ConfigurableUiContent } from "#ui/framework/ConfigurableUiContent.tsx";
import { EmphasizeToolsUiItemsProvider } from "#ui/framework/emphasize/EmphasizeToolsProvider.tsx";
import { offerSettings } from "#ui/framework/settings/offerSettings.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { type PreviewFeatures, PreviewFeaturesProvider } from "#ui/layout/previewFeatures.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { StageUsage } from "#ui/stage/items/UiItemsProvider.ts";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { MainViewProvider } from "./MainViewContext.tsx";
import { workspaceMenu } from "./menu.tsx";
import { OpenModelContext } from "./OpenModelContext.ts";
import { workspacePanels } from "./panels.tsx";
import { screens } from "./screens.tsx";
import { openSelectionMenu } from "./selectionMenu.tsx";
import { followWorkspace, prepareWorkspace, resetWorkspace } from "./showWorkspace.ts";
import { workspaceFields } from "./statusFields.tsx";
import { tellOfIncompleteElements } from "./tellOfIncompleteElements.ts";
import { tellOfUndo } from "./tellOfUndo.ts";
import { selectionTools } from "./zoomToSelected.tsx";

/** Each panel has one menu of all that can be done with it. Floating ones have few enough actions to show them. */
const features: PreviewFeatures = { widgetActionDropdown: { threshold: 3 }, controlWidgetVisibility: true };

export interface WorkspaceProps {
  /** Absent while no model is open. Then there are only screens that need none. */
  readonly contents: ModelContents | undefined;
  /**
   * Hides the element but keeps it mounted, so the effects and registrations of the workspace go
   * on.
   */
  readonly hidden?: boolean;
}

/** The active screen. Those in which people work on the open model share one view of it. */
export function Workspace({ contents, hidden }: WorkspaceProps) {
  useScreens(contents);
  // This is also the reset key of the error boundary below: going to another screen gives a new
  // key, so an error in one screen needn't block the next.
  const screen = useActiveFrontstageDef();
  // A model that has just closed takes its screens with it.
  const isShown = contents !== undefined || screen?.usage !== StageUsage.General;
  return (
    <OpenModelContext value={contents}>
      <MainViewProvider varnix={contents?.connection}>
        <main className="workspace" hidden={hidden}>
          <ErrorBoundary resetKey={screen}>
            <PreviewFeaturesProvider features={features}>
              {isShown && <ConfigurableUiContent />}
            </PreviewFeaturesProvider>
          </ErrorBoundary>
        </main>
      </MainViewProvider>
    </OpenModelContext>
  );
}

/** Offers the screens of models, and shows the first one of each model that opens. */
function useScreens(contents: ModelContents | undefined): void {
  // The empty dependency list makes this run on mounting, not for each model. What it registers is
  // shared by all models that open later.
  useEffect(() => {
    const { frontstages } = UiFramework;
    for (const screen of screens) frontstages.addFrontstage(screen);
    const providers = [
      workspacePanels,
      workspaceFields,
      workspaceMenu,
      new StandardContentToolsUiItemsProvider(),
      new StandardNavigationToolsUiItemsProvider({ horizontal: {} }),
      selectionTools,
      new EmphasizeToolsUiItemsProvider(),
      new MarkupToolsUiItemsProvider(),
      new MapToolsUiItemsProvider(),
      new ViewDisplayUiItemsProvider(),
    ];
    // The usage limits these tools, panels and fields to screens for work on a model. Screens of
    // another usage don't get them.
    for (const provider of providers) UiItemsManager.register(provider, { stageUsages: [StageUsage.General] });
    const withdrawSettings = offerSettings(settingsPages);
    const removeMarks = VarnixApp.viewManager.addDecorator(new SelectionMarks());
    // A listener can't be awaited, so a menu that fails to open is reported here. Otherwise it
    // would end as an unhandled rejection.
    const removeMenu = SelectionTool.onMenuWanted.addListener(
      ({ vpDiv }, place) => void openSelectionMenu(place, vpDiv).catch(reportFailure),
    );
    // Undoes the registrations from the last to the first. The providers are the same objects that
    // were registered, so their ids match.
    return () => {
      removeMenu();
      removeMarks();
      withdrawSettings();
      for (const { id } of providers) UiItemsManager.unregister(id);
      frontstages.setActiveFrontstageDef(undefined).catch(reportFailure);
    };
  }, []);
  // Passed as the effect itself, so React takes whatever it returns as the clean-up.
  useEffect(followWorkspace, []);
  const connection = useActiveVarnixConnection();
  // A ref rather than state: a newly prepared function must not cause a render, and the effect for
  // new contents reads the latest one.
  const showWorkspace = useRef(() => {});
  // biome-ignore lint/correctness/useExhaustiveDependencies: each model that opens starts again
  useEffect(() => {
    // Effects run in the order in which they are written. If the connection and the contents
    // change in the same render, this one has replaced the function before the last effect calls
    // it.
    showWorkspace.current = prepareWorkspace();
  }, [connection]);
  useEffect(() => {
    const events = ["close", "closeModel"] as const;
    const confirmations = [confirmMarkupLoss, () => ProjectExtentsClipDecoration.confirmClose()];
    // Two events with two questions each make four handlers. Closing the app and closing the model
    // thus ask the same things, and each handler gives back its own removal.
    const removals = events.flatMap((event) => confirmations.map((ask) => addApplicationEventHandler(event, ask)));
    return () => {
      for (const remove of removals) remove();
    };
  }, []);
  // Taken out of the contents so that the next two effects depend on the connection alone. New
  // contents around the same connection don't start them again.
  const { connection: opened } = contents ?? {};
  // Without a model the effect returns undefined, which React accepts as no clean-up. With one, it
  // returns what the call gives.
  useEffect(() => opened && tellOfIncompleteElements(opened), [opened]);
  useEffect(() => opened && tellOfUndo(opened), [opened]);
  useEffect(() => {
    // A model that closes needs nothing here: the workspace is reset when the next one comes.
    if (!contents) return;
    // Resetting comes before showing, as it could otherwise undo what has just been shown.
    resetWorkspace();
    showWorkspace.current();
  }, [contents]);
}
