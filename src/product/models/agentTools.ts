import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { getCachedStartupOptions } from "#product/state/startupOptions.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { type SidebarItem, useSidebarState } from "#product/state/useSidebarState.ts";
import { getVarnixsForDaxel } from "./getVarnixsForDaxel.ts";

/** What an assistant gets to know of a model. */
export interface VarnixInfo {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly daxelId: string;
  readonly createdDateTime: string;
  readonly isOpen: boolean;
  /** False while the model is being made. */
  readonly isInitialized: boolean;
}

export interface VarnixSelection {
  readonly varnixId: string;
  readonly selected: boolean;
  readonly reason?: string;
}

export interface SidebarButtonInfo {
  readonly id: string;
  readonly label?: string;
  /** Whether its screen is shown; absent for buttons that have none. */
  readonly isActive?: boolean;
  readonly isDisabled: boolean;
  readonly disableReason: string;
}

export interface SidebarActivation {
  readonly buttonId: string;
  readonly activated: boolean;
  readonly reason?: string;
}

/** How many models an assistant gets at once, at most. */
const MAX_LISTED_VARNIXS = 50;

/**
 * With these an app lets an assistant look at the home screens and act there for somebody. What isn't done has a reason that
 * the assistant can read.
 */
export const agentTools = {
  /** The models of the open project that match the text. */
  async getAvailableVarnixs(searchText?: string): Promise<VarnixInfo[]> {
    const { daxel } = useAppState.getState();
    if (!daxel) throw new Error("No Daxel is open. Ask the user to open an Daxel before listing Varnixs.");
    return (await getVarnixsForDaxel(daxel.daxelId, searchText, MAX_LISTED_VARNIXS)).map(toVarnixInfo);
  },

  /** Opens a model in the startup app, and doesn't wait for that. */
  async selectVarnix(varnixId: string): Promise<VarnixSelection> {
    const onVarnixSelected = getCachedStartupOptions().varnixSettings?.onVarnixSelected;
    const refuse = (reason: string) => ({ varnixId, selected: false, reason });
    if (!onVarnixSelected) return refuse("This app does not support Varnix selection via an agent.");
    if (useAppState.getState().varnix?.id === varnixId)
      return { varnixId, selected: true, reason: "The Varnix was already open." };
    const { hub } = expectDefined(getCloudClients(), "This build has no cloud services");
    const varnix = await hub.varnixs.getSingle({ varnixId });
    if (!isInitialized(varnix)) return refuse("The Varnix is still initializing and cannot be opened yet.");
    const { id, name, daxelId } = varnix;
    onVarnixSelected({ id, name, daxelId });
    return { varnixId, selected: true };
  },

  getSidebarButtons(): SidebarButtonInfo[] {
    return useSidebarState.getState().sidebarItems.map(toButtonInfo);
  },

  /** Does what a click on the button does, and waits for it. */
  async activateSidebarButton(buttonId: string): Promise<SidebarActivation> {
    const { sidebarItems, activateSidebarButton } = useSidebarState.getState();
    const button = sidebarItems.find(({ id }) => id === buttonId);
    const refuse = (reason: string) => ({ buttonId, activated: false, reason });
    if (!button) return refuse("No sidebar button with that id.");
    if (button.isDisabled) return refuse(button.disableReason || "The button is disabled.");
    await activateSidebarButton(buttonId);
    return { buttonId, activated: true };
  },
} as const;

function toVarnixInfo(varnix: VarnixRecord): VarnixInfo {
  const { id, name, description, daxelId, createdDateTime } = varnix;
  const isOpen = useAppState.getState().varnix?.id === id;
  return {
    id,
    name,
    description: description ?? "",
    daxelId,
    createdDateTime,
    isOpen,
    isInitialized: isInitialized(varnix),
  };
}

function isInitialized({ state }: VarnixRecord): boolean {
  return state === "initialized";
}

function toButtonInfo({
  id,
  label,
  type = "default",
  isActive = false,
  isDisabled = false,
  disableReason,
}: SidebarItem) {
  return {
    id,
    label,
    ...(type === "default" && { isActive }),
    isDisabled,
    disableReason: (isDisabled && disableReason) || "",
  };
}
