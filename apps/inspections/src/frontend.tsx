import { MessageBoxIconType, MessageBoxType, MessageBoxValue, VarnixApp } from "@lumaro/frontend";
import { host } from "@lumaro/host";
import {
  IconSpecUtilities,
  StagePanelLocation,
  StagePanelSection,
  StatusBarItemUtilities,
  StatusBarSection,
  ToolbarItemUtilities,
  UiFramework,
  UiItemsManager,
  type UiItemsProvider,
  WidgetState,
} from "@lumaro/ui";
import iconAddress from "../icon.svg";
import { NotesPanel, OpenNotesField, SettingsPage } from "./NotesPanel.tsx";
import { store } from "./NotesStore.ts";
import { PickElementTool } from "./PickElementTool.ts";
import { text } from "./texts.ts";

const icon = IconSpecUtilities.createWebComponentIconSpec(iconAddress);
const screenId = "inspections:review";

/** What the app adds to the screens of the workspace. */
const items: UiItemsProvider = {
  id: "inspections:items",
  getWidgets: () => [
    {
      id: "inspections:notes",
      label: text("title"),
      icon,
      content: <NotesPanel />,
      defaultState: WidgetState.Open,
      layouts: { standard: { location: StagePanelLocation.Right, section: StagePanelSection.End } },
    },
  ],
  getToolbarItems: () => [
    ToolbarItemUtilities.createActionButton(
      PickElementTool.toolId,
      10,
      icon,
      text("add"),
      () => VarnixApp.tools.run(PickElementTool.toolId),
      { groupPriority: 100 },
    ),
  ],
  getStatusBarItems: () => [
    StatusBarItemUtilities.createCustomItem("inspections:open", StatusBarSection.Right, 40, <OpenNotesField />),
  ],
};

let stopStore = () => {};

export async function activateFrontend(): Promise<void> {
  stopStore = store.start();
  PickElementTool.register("Inspections");
  host.addScreen({ id: screenId, label: text("title") });
  UiItemsManager.register(items, { stageIds: [screenId] });
  host.addApplicationEventHandler("inspections", "close", askToSave);
  host.addApplicationEventHandler("inspections", "closeModel", askToSave);
  UiFramework.settingsManager.addSettingsProvider({
    id: "inspections:settings",
    getSettingEntries: () => [
      { itemPriority: 100, tabId: "inspections:settings", label: text("title"), icon, page: <SettingsPage /> },
    ],
  });
}

/** The host takes back by itself what has an id of the app. */
export async function deactivateFrontend(): Promise<void> {
  stopStore();
}

/** Nobody loses what they are writing. */
async function askToSave(): Promise<boolean> {
  if (!store.draft.trim()) return true;
  const { YesNoCancel } = MessageBoxType;
  const answer = await VarnixApp.notifications.openMessageBox(
    YesNoCancel,
    text("unsaved"),
    MessageBoxIconType.Question,
  );
  if (answer === MessageBoxValue.Yes) await store.saveDraft();
  if (answer === MessageBoxValue.No) store.setDraft("");
  return answer !== MessageBoxValue.Cancel;
}
