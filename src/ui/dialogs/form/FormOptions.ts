import { createContext } from "react";

/** How the editors of a form work. */
export interface FormOptions {
  /** Whether the lock of a setting stands in its editor, and not beside its label. */
  readonly hasLocksInEditors?: boolean;
  /** Whether each key press counts at once. */
  readonly shouldCommitOnChange?: boolean;
}

export const FormOptionsContext = createContext<FormOptions>({});
