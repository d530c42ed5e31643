import type { DialogButtonDef, DialogButtonType } from "#frontend/property/DialogButtonDef.ts";
import { focusLater } from "#ui/kit/foundation/focusLater.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";

const mainTypes: ReadonlySet<DialogButtonType> = new Set(["ok", "retry", "yes", "next", "previous"]);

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
