/*
 * Builds the panels around the model and says where each one sits and whether it starts open. Both
 * trees share one selection storage and one handler for the context menu, so a choice in either is
 * a choice in the same selection. The model tree also listens to the reveal request that the
 * selection menu makes. Small components wrap the maps and the views, because what they show
 * depends on the sign-in and on the active screen.
 */
import type { MouseEvent } from "react";
import { MapPanel } from "#features/maps/panel/MapPanel.tsx";
import { defineCategoriesTree } from "#features/panels/categories/CategoriesTreeComponent.tsx";
import { defineModelsTree } from "#features/panels/models/ModelsTreeComponent.tsx";
import { createTreeWidget } from "#features/panels/tree/widget/createTreeWidget.tsx";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { signIn } from "#product/home/account.ts";
import { HostLog } from "#product/host/HostLog.tsx";
import { logPanelId } from "#product/host/useLog.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { text } from "#product/texts.ts";
import { ViewSelector } from "#ui/framework/viewSelector/ViewSelector.tsx";
import { SvgAngle, SvgCamera, SvgInfo, SvgLayers, SvgList, SvgLocation } from "#ui/kit/icons/icons.tsx";
import { TrivecWidget, TrivecWidgetControl } from "#ui/popups/trivec/TrivecWidget.tsx";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { ElementsTable, elementsTableId, SvgTable } from "./ElementsTable.tsx";
import { useOpenModel } from "./OpenModelContext.ts";
import { PropertiesPanel } from "./PropertiesPanel.tsx";
import { drawingsScreenId } from "./screens.tsx";
import { modelPanelId, openSelectionMenu, revealInTree } from "./selectionMenu.tsx";
import { zoomToSelected } from "./zoomToSelected.tsx";
import "./panels.css";

const { Left, Right, Bottom } = StagePanelLocation;
const { Start, End } = StagePanelSection;
const { Open, Hidden } = WidgetState;

const selectionStorage = getUnifiedSelectionStorage();
/**
 * The menu wants a place relative to the element, while mouse events give one relative to the
 * window. A click at clientX 250 in a tree whose left edge is at 40 becomes x 210. The final true
 * marks the click as one in a tree: the menu then waits until the tree's selection has settled,
 * and leaves out its entry for showing things in the tree.
 */
const openMenu = ({ clientX, clientY, currentTarget }: MouseEvent) => {
  const { left, top } = currentTarget.getBoundingClientRect();
  const place = { x: clientX - left, y: clientY - top };
  openSelectionMenu(place, currentTarget as HTMLElement, true).catch(reportFailure);
};
/**
 * Made once for the module, so that repeated calls of getWidgets pass on the same definitions
 * instead of new ones.
 */
const modelsTree = [
  defineModelsTree({
    selectionStorage,
    revealRequest: revealInTree,
    // Double clicks ignore the promise, so the failure has to be caught here.
    onNodeDoubleClick: () => void zoomToSelected().catch(reportFailure),
    onMenuWanted: openMenu,
  }),
];
const categoriesTree = [defineCategoriesTree({ selectionStorage, onMenuWanted: openMenu })];

/** Notes how long trees take to show their first nodes. */
function recordTreeTime(featureName: string, durationMs: number): void {
  // Trees report other timings through the same callback. Names without this ending are dropped,
  // so that the metric holds first loads alone.
  if (!featureName.endsWith("-initial-load")) return;
  // The metric is in seconds: 1500 ms is recorded as 1.5. A failed call is reported and doesn't
  // disturb the tree.
  LumaroIpcApp.callRoot.recordMetric(`Trees.${featureName}`, durationMs / 1000).catch(reportFailure);
}

/** Leads people to the sign-in where scans are missing for want of it. */
function MapsPanel() {
  // While it is not yet known whether there is a user, this stays false, so that people who are
  // signed in aren't asked to sign in during the start.
  const isSignedOut = useAppState(({ user, isUserKnown }) => isUserKnown && !user);
  // Without cloud clients there is nothing to sign in to, so the panel gets no handler then, even
  // for people who are signed out.
  return <MapPanel onSignIn={isSignedOut && getCloudClients() ? signIn : undefined} />;
}

/** Lists as long as the model have no size of their own. */
const canFloat = { defaultSize: { width: 300, height: 340 } };
const canFloatWide = { defaultSize: { width: 640, height: 300 } };

/** The panels of the workspace. */
export const workspacePanels: UiItemsProvider = {
  id: "lumaro:panels",
  // Panels with the same location and section share that place: the model tree, the categories and
  // the map are together at the upper left, the table and the log at the bottom. The ids of the
  // model tree, the table and the log are imported, because other code refers to these panels by
  // them.
  getWidgets: () => [
    {
      ...createTreeWidget({ trees: modelsTree, onPerformanceMeasured: recordTreeTime }),
      id: modelPanelId,
      label: text("panels.model"),
      defaultState: Open,
      canFloat,
      layouts: { standard: { location: Left, section: Start } },
    },
    {
      ...createTreeWidget({ trees: categoriesTree, onPerformanceMeasured: recordTreeTime }),
      id: "lumaro:categories",
      label: text("panels.categories"),
      iconNode: <SvgLayers />,
      canFloat,
      layouts: { standard: { location: Left, section: Start } },
    },
    {
      id: "lumaro:map",
      label: text("panels.map"),
      iconNode: <SvgLocation />,
      content: <MapsPanel />,
      canFloat,
      layouts: { standard: { location: Left, section: Start } },
    },
    {
      id: "lumaro:views",
      label: text("views"),
      iconNode: <SvgCamera />,
      content: <ViewsPanel />,
      preferredPanelSize: "fit-content",
      defaultState: Open,
      layouts: { standard: { location: Left, section: End } },
    },
    {
      id: "lumaro:properties",
      label: text("properties.title"),
      iconNode: <SvgInfo />,
      content: <PropertiesPanel />,
      canFloat,
      defaultState: Open,
      layouts: { standard: { location: Right, section: Start } },
    },
    {
      id: "lumaro:exactPoints",
      // A function, so that the label is read when it is asked for and not when the list is built.
      label: () => TrivecWidgetControl.label,
      iconNode: <SvgAngle />,
      content: <TrivecWidget />,
      preferredPanelSize: "fit-content",
      defaultState: Hidden,
      layouts: { standard: { location: Right, section: End } },
    },
    {
      id: elementsTableId,
      label: text("panels.table"),
      iconNode: <SvgTable />,
      content: <ElementsTable />,
      canFloat: canFloatWide,
      defaultState: Hidden,
      layouts: { standard: { location: Bottom, section: Start } },
    },
    {
      id: logPanelId,
      label: text("status.log"),
      iconNode: <SvgList />,
      content: <HostLog />,
      canFloat: canFloatWide,
      defaultState: Hidden,
      layouts: { standard: { location: Bottom, section: Start } },
    },
  ],
};

function ViewsPanel() {
  const { connection } = useOpenModel();
  // On the screen for drawings the list leaves out spatial views. While no screen is active the id
  // is undefined, which differs from the drawings' id, so spatial views are listed.
  const isSpatial = useActiveFrontstageDef()?.id !== drawingsScreenId;
  return <ViewSelector varnix={connection} panelOnly searchBox={false} showSpatials={isSpatial} />;
}
