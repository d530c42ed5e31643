import type { DialogButtonDef, DialogButtonType } from "#frontend/property/DialogButtonDef.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";

const mainTypes: ReadonlySet<DialogButtonType> = new Set(["ok", "retry", "yes", "next", "previous"]);

/** A button of a dialog, with the text and look of its type. */
export function DialogButton({ button: { type, label, ...button } }: { readonly button: DialogButtonDef }) {
  const { translate } = useTranslation();
  return (
    <Button {...button} styleType={mainTypes.has(type) ? "high-visibility" : "default"}>
      {label ?? (type === "" ? "" : translate(`dialog.${type}`))}
    </Button>
  );
}
