import type { DialogButtonDef, DialogButtonType } from "#frontend/property/DialogButtonDef.ts";
import { focusLater } from "#ui/kit/foundation/focusLater.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";

const mainTypes: ReadonlySet<DialogButtonType> = new Set(["ok", "retry", "yes", "next", "previous"]);

/** All types in the order that buttons have in dialogs, from left to right: Cancel first, the main one last. */
const order: readonly DialogButtonType[] = ["cancel", "close", "no", "previous", "", "retry", "next", "yes", "ok"];

/** Sorts the buttons of a dialog. Those of the same type keep their order. */
export function sortDialogButtons(buttons: readonly DialogButtonDef[]): readonly DialogButtonDef[] {
  return buttons.toSorted((a, b) => order.indexOf(a.type) - order.indexOf(b.type));
}

export interface DialogButtonProps {
  readonly button: DialogButtonDef;
  /** Whether Enter presses this button, and it looks like that. By default its type decides. */
  readonly isPreferred?: boolean;
}

/** A button of a dialog, with the text and look of its type. */
export function DialogButton({ button: { type, label, ...button }, isPreferred }: DialogButtonProps) {
  const { translate } = useTranslation();
  const isMain = isPreferred ?? mainTypes.has(type);
  return (
    <Button {...button} ref={isPreferred ? focusLater : undefined} styleType={isMain ? "high-visibility" : "default"}>
      {label ?? (type === "" ? "" : translate(`dialog.${type}`))}
    </Button>
  );
}
