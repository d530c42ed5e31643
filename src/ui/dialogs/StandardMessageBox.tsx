/*
 * Shows a message box whose buttons, severity and width follow from its type and icon. Two tables
 * turn the box type into buttons and a pressed button into an answer. Every way out, by a button
 * or by closing, ends in `onResult`; the box doesn't hide itself, so the owner has to change
 * `opened`.
 */
import type { ReactNode } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { DialogButtonType } from "#frontend/property/DialogButtonDef.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { getDefaultAnswer } from "#frontend/services/showMessageBox.ts";
import { MessageBox } from "#ui/kit/overlay/MessageBox.tsx";
import { DialogButton } from "./DialogButton.tsx";

/**
 * The `Record` type makes the compiler ask for a severity when an icon type is added.
 */
const severities: Readonly<Record<MessageBoxIconType, MessageSeverity>> = {
  [MessageBoxIconType.NoSymbol]: MessageSeverity.None,
  [MessageBoxIconType.Information]: MessageSeverity.Information,
  [MessageBoxIconType.Question]: MessageSeverity.Question,
  [MessageBoxIconType.Warning]: MessageSeverity.Warning,
  [MessageBoxIconType.Critical]: MessageSeverity.Error,
  [MessageBoxIconType.Success]: MessageSeverity.Success,
};

const { OK, Yes, No, Cancel } = DialogButtonType;
/** From left to right, the main one last. */
const buttons: Readonly<Record<MessageBoxType, readonly DialogButtonType[]>> = {
  [MessageBoxType.OkCancel]: [Cancel, OK],
  [MessageBoxType.Ok]: [OK],
  [MessageBoxType.LargeOk]: [OK],
  [MessageBoxType.MediumAlert]: [OK],
  [MessageBoxType.YesNoCancel]: [Cancel, No, Yes],
  [MessageBoxType.YesNo]: [No, Yes],
};

/**
 * A button type added to `buttons` needs an entry here too, otherwise pressing it answers
 * `Cancel`.
 */
const answers = new Map<DialogButtonType, MessageBoxValue>([
  [OK, MessageBoxValue.Ok],
  [Yes, MessageBoxValue.Yes],
  [No, MessageBoxValue.No],
  [Cancel, MessageBoxValue.Cancel],
]);

export interface StandardMessageBoxProps {
  readonly opened: boolean;
  readonly messageBoxType: MessageBoxType;
  readonly iconType: MessageBoxIconType;
  readonly title: ReactNode;
  /** Called with the answer. Closing the box without one leaves things as they are. */
  readonly onResult: (answer: MessageBoxValue) => void;
  readonly children?: ReactNode;
}

/** Asks people something, or tells them something that they mustn't miss. */
export function StandardMessageBox({ messageBoxType, iconType, onResult, ...box }: StandardMessageBoxProps) {
  // Depends on the type of the box alone: the icon changes which button is preferred, but not what
  // closing answers.
  const safeAnswer = getDefaultAnswer(messageBoxType);
  const leave = () => onResult(safeAnswer);
  // The order matters beyond the looks, as the preferred button is taken from an end of the list.
  // `YesNoCancel` gives Cancel, No, Yes: a warning prefers Cancel, any other icon Yes. With a
  // single OK both ends are the same button.
  const types = buttons[messageBoxType];
  // A warning says what would be lost: Enter keeps it.
  const preferred = iconType === MessageBoxIconType.Warning ? types[0] : types.at(-1);
  // The other buttons get `isPreferred` as false, not undefined. `DialogButton` therefore doesn't
  // fall back on their type, and just one button looks like the main one.
  return (
    <MessageBox
      {...box}
      severity={severities[iconType]}
      width={messageBoxType === MessageBoxType.LargeOk ? "40rem" : undefined}
      onClose={leave}
      buttonCluster={types.map((type) => (
        <DialogButton
          key={type}
          button={{ type, onClick: () => onResult(answers.get(type) ?? MessageBoxValue.Cancel) }}
          isPreferred={type === preferred}
        />
      ))}
    />
  );
}
