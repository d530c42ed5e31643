/*
 * Fills the status bar while a model is open, and separately offers the fields about the host,
 * which make sense without a model too. The workspace's provider appends those host fields to its
 * own, so both places show the same items. The log's field is a button whose state lives in the
 * host's context, not in the field.
 */
import { useHostState } from "#product/host/HostContext.ts";
import { NetworkField } from "#product/host/NetworkField.tsx";
import { text } from "#product/texts.ts";
import { MessageCenterField } from "#ui/bars/statusBar/fields/MessageCenterField.tsx";
import { SelectionInfoField, SelectionScopeField } from "#ui/bars/statusBar/fields/SelectionFields.tsx";
import { SnapModeField } from "#ui/bars/statusBar/fields/SnapModeField.tsx";
import { ToolAssistanceField } from "#ui/bars/statusBar/fields/ToolAssistanceField.tsx";
import { StatusBarField } from "#ui/bars/statusBar/StatusBarField.tsx";
import { type StatusBarItem, StatusBarItemUtilities, StatusBarSection } from "#ui/stage/items/StatusBarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { CopySampleField } from "./CopySampleField.tsx";
import { ChangesField } from "./changes/ChangesField.tsx";

const { createCustomItem } = StatusBarItemUtilities;
const { Left, Right } = StatusBarSection;

/** Says how the host is doing, whether a model is open or not. */
export const hostFields: readonly StatusBarItem[] = [
  createCustomItem("lumaro:log", Right, 80, <LogField />),
  createCustomItem("lumaro:network", Right, 90, <NetworkField />),
];

/** The fields of the workspace. */
export const workspaceFields: UiItemsProvider = {
  id: "lumaro:fields",
  // Priorities rise in steps of ten on the right, from 10 to 70, and the host's fields continue
  // with 80 and 90. New fields need a number that keeps clear of those.
  getStatusBarItems: () => [
    createCustomItem("lumaro:prompt", Left, 10, <ToolAssistanceField />),
    createCustomItem("lumaro:snap", Right, 10, <SnapModeField />),
    createCustomItem("lumaro:scope", Right, 20, <SelectionScopeField />),
    createCustomItem("lumaro:selected", Right, 30, <SelectionInfoField />),
    createCustomItem("lumaro:copySample", Right, 50, <CopySampleField />),
    createCustomItem("lumaro:changes", Right, 60, <ChangesField />),
    createCustomItem("lumaro:messages", Right, 70, <MessageCenterField />),
    ...hostFields,
  ],
};

function LogField() {
  // The state is shared through the context, so the field also follows when the log is opened or
  // closed elsewhere.
  const { isLogOpen, toggleLog } = useHostState();
  return (
    <StatusBarField
      aria-expanded={isLogOpen}
      aria-controls={isLogOpen ? "host-log" : undefined}
      onClick={toggleLog}
      onKeyDown={(event) => {
        // Escape is left to others while the log is closed; toggling then would open it.
        if (event.key !== "Escape" || !isLogOpen) return;
        event.preventDefault();
        // Closes the log, as it is known to be open here.
        toggleLog();
      }}
    >
      {text("status.log")}
    </StatusBarField>
  );
}
