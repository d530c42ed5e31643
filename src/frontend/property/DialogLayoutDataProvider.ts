import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { UiLayoutDataProvider } from "./UiLayoutDataProvider.ts";

export const DialogButtonType = {
  None: "",
  Close: "close",
  OK: "ok",
  Cancel: "cancel",
  Yes: "yes",
  No: "no",
  Retry: "retry",
  Next: "next",
  Previous: "previous",
} as const;
export type DialogButtonType = (typeof DialogButtonType)[keyof typeof DialogButtonType];

export interface DialogButtonDef {
  readonly type: DialogButtonType;
  readonly onClick: () => void;
  /** Instead of the text that buttons of this type have. */
  readonly label?: string;
  readonly disabled?: boolean;
}

/** Supplies a dialog with its settings and buttons. */
export abstract class DialogLayoutDataProvider extends UiLayoutDataProvider {
  /** The dialog has other buttons. */
  readonly onButtonsReloadedEvent = new QoUiEvent();

  /** Asks for the buttons anew. */
  fireDialogButtonsReloadEvent(): void {
    this.onButtonsReloadedEvent.emit();
  }

  supplyButtonData(): readonly DialogButtonDef[] {
    return [
      { type: DialogButtonType.OK, onClick: () => {} },
      { type: DialogButtonType.Cancel, onClick: () => {} },
    ];
  }
}
