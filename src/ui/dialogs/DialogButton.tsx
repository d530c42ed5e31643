import { Button } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";

/** The buttons of dialogs. */
export const DialogButtonType = {
  None: "",
  OK: "ok",
  Retry: "retry",
  Yes: "yes",
  No: "no",
  Cancel: "cancel",
  Close: "close",
  Next: "next",
  Previous: "previous",
} as const;
export type DialogButtonType = (typeof DialogButtonType)[keyof typeof DialogButtonType];

export interface DialogButtonDef {
  readonly type: DialogButtonType;
  readonly onClick: () => void;
  readonly disabled?: boolean;
  /** In place of the usual text of the type. */
  readonly label?: string;
}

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
