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
