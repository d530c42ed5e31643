/*
 * Builds a dialog from a provider: its settings become the body, and its buttons, if it is of the
 * kind that supplies them, the button cluster. `isModal` chooses both the frame and the manager
 * that closes it. Closing goes through that manager by id, so `id` has to be the one given to it
 * on opening.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { DialogButtonDef } from "#frontend/property/DialogButtonDef.ts";
import { DialogLayoutDataProvider, type UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { DialogButton, sortDialogButtons } from "#ui/dialogs/DialogButton.tsx";
import { modalDialogs, modelessDialogs } from "#ui/dialogs/DialogManager.ts";
import { ModelessDialog } from "#ui/dialogs/ModelessDialog.tsx";
import { StandardDialog, type StandardDialogProps } from "#ui/kit/overlay/StandardDialog.tsx";
import { DialogGridContainer } from "./DialogGridContainer.tsx";

export interface UiDataProvidedDialogProps extends Partial<Omit<StandardDialogProps, "title" | "id">> {
  readonly uiDataProvider: UiLayoutDataProvider;
  readonly title: ReactNode;
  readonly isModal: boolean;
  /** The id under which it was opened. */
  readonly id: string;
}

/** A dialog with the settings and the buttons of a provider. Each button closes it after its work. */
export function UiDataProvidedDialog({ uiDataProvider, title, isModal, id, ...dialog }: UiDataProvidedDialogProps) {
  const close = () => (isModal ? modalDialogs.closeById(id) : modelessDialogs.close(id));
  // The button's own work runs first. If it throws, `close` isn't reached and the dialog stays
  // open.
  const buttons = sortDialogButtons(useButtons(uiDataProvider)).map(({ onClick, ...button }) => {
    const press = () => {
      onClick();
      close();
    };
    // The type serves as the key, so a type may occur once in a dialog.
    return <DialogButton key={button.type} button={{ ...button, onClick: press }} />;
  });
  // The caller's props come last and replace these. A caller's `onClose` takes over the frame's
  // closing, while the buttons still call `close` above.
  const props = { opened: true, title, onClose: close, buttonCluster: buttons, ...dialog };
  const form = <DialogGridContainer uiDataProvider={uiDataProvider} />;
  if (isModal) return <StandardDialog {...props}>{form}</StandardDialog>;
  return (
    <ModelessDialog {...props} dialogId={id}>
      {form}
    </ModelessDialog>
  );
}

function useButtons(uiDataProvider: UiLayoutDataProvider): readonly DialogButtonDef[] {
  // Other providers have no buttons to supply, which gives an empty list and no subscription.
  const provider = uiDataProvider instanceof DialogLayoutDataProvider ? uiDataProvider : undefined;
  const [buttons, setButtons] = useState(() => provider?.supplyButtonData() ?? []);
  // The listener reads the buttons afresh at each event, and what `addListener` returns is the
  // effect's cleanup.
  useEffect(
    () => provider?.onButtonsReloadedEvent.addListener(() => setButtons(provider.supplyButtonData())),
    [provider],
  );
  return buttons;
}
