import type { Markup } from "./Markup.ts";

/** The drawing that people work on. `MarkupApp` sets it; tools find it here. */
export const activeMarkup: { current: Markup | undefined } = { current: undefined };
