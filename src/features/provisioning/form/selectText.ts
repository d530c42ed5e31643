import type { FocusEvent } from "react";

/** What people type takes the place of what was there. */
export function selectText({ currentTarget }: FocusEvent<HTMLInputElement>): void {
  currentTarget.select();
}
