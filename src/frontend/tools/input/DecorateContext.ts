import type { DecorateContext as ViewportContext } from "#frontend/decorations/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** What tools draw in a viewport with. */
export type DecorateContext = ViewportContext<ScreenViewport>;
