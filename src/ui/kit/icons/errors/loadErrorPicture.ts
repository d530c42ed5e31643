/*
 * Maps a picture's name to a function that imports it, so nothing loads before the call. Each
 * module needs a default export, the shape that `React.lazy` takes; `satisfies` checks this.
 */
import type { IconComponent } from "#ui/kit/icons/createIcon.tsx";

const pictures = {
  "401": () => import("./401.tsx"),
  "404": () => import("./404.tsx"),
  "500": () => import("./500.tsx"),
  "502": () => import("./502.tsx"),
  "503": () => import("./503.tsx"),
  Redirect: () => import("./Redirect.tsx"),
  TimedOut: () => import("./TimedOut.tsx"),
} as const satisfies Readonly<Record<string, () => Promise<{ readonly default: IconComponent }>>>;

/** Loads one illustration, only when a page shows it: `React.lazy(() => loadErrorPicture("404"))`. */
export async function loadErrorPicture(name: keyof typeof pictures): Promise<{ readonly default: IconComponent }> {
  return pictures[name]();
}
