import { Logger } from "#core/logging/Logger.ts";
import { type UiStateStorage, UiStateStorageStatus } from "#ui/kit/foundation/UiStateStorage.ts";
import {
  FRONTSTAGE_SETTINGS_NAMESPACE,
  getFrontstageStateSettingName,
} from "#ui/stage/frontstage/deleteSavedLayout.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { createNineZoneState } from "#ui/stage/nineZone/createNineZoneState.ts";
import { findLayoutFault } from "#ui/stage/nineZone/findLayoutFault.ts";
import type { NineZoneState, TabState } from "#ui/stage/nineZone/NineZoneState.ts";
import { toTabArgs } from "./setUpLayout.ts";

const category = getLoggerCategory("WidgetPanelsFrontstage");

/** Raise it when older layouts can't be read any more. */
const stateVersion = 1;

/** How people have arranged a screen, as it is stored. */
interface SavedLayout {
  readonly id: string;
  /** The version of the screen: another one drops the layout. */
  readonly version: number;
  readonly stateVersion: number;
  readonly nineZone: PackedNineZoneState;
}

type PackedNineZoneState = Omit<NineZoneState, "draggedTab" | "size">;

/** Leaves out what belongs to the moment. */
function packNineZoneState({ draggedTab, size, ...nineZone }: NineZoneState): PackedNineZoneState {
  return nineZone;
}

export async function saveLayout(
  storage: UiStateStorage,
  { id, version }: FrontstageDef,
  state: NineZoneState,
): Promise<void> {
  const saved: SavedLayout = { id, version, stateVersion, nineZone: packNineZoneState(state) };
  await storage.saveSetting(FRONTSTAGE_SETTINGS_NAMESPACE, getFrontstageStateSettingName(id), saved);
}

/** Returns the layout that people left a screen with; `undefined` when there is none that fits. */
export async function readLayout(
  storage: UiStateStorage,
  frontstageDef: FrontstageDef,
): Promise<NineZoneState | undefined> {
  try {
    const { status, setting } = await storage.getSetting(
      FRONTSTAGE_SETTINGS_NAMESPACE,
      getFrontstageStateSettingName(frontstageDef.id),
    );
    if (status !== UiStateStorageStatus.Success) return undefined;
    const saved = setting as SavedLayout;
    if (saved.version !== frontstageDef.version || saved.stateVersion !== stateVersion) return undefined;
    const state = createNineZoneState(saved.nineZone);
    const fault = findLayoutFault(state);
    if (fault) throw new Error(`The saved layout is damaged: ${fault}`);
    return { ...state, tabs: updateTabs(state, frontstageDef) };
  } catch (error) {
    // The screen starts again.
    Logger.logWarning(category, `The layout of '${frontstageDef.id}' can't be read`, { error: String(error) });
    return undefined;
  }
}

/** What tabs have from their widgets may be different today, such as the language. The rest people have made. */
function updateTabs({ tabs }: NineZoneState, frontstageDef: FrontstageDef): NineZoneState["tabs"] {
  const entries = Object.entries(tabs).map(([id, tab]): [string, TabState | undefined] => {
    const widgetDef = frontstageDef.findWidgetDef(id);
    if (!tab || !widgetDef) return [id, tab];
    const { preferredFloatingWidgetSize, userSized } = tab;
    return [id, { ...tab, ...toTabArgs(widgetDef), preferredFloatingWidgetSize, userSized }];
  });
  return Object.fromEntries(entries);
}
