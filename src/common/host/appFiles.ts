/** The names of the files that every app has, in its folder as in its archive. */
export const appFiles = {
  /** What the app says of itself: an `ApplicationConfig`. */
  config: "app.config.json",
  /** With the app's version. */
  manifest: "package.json",
  frontendBundle: "dist/frontend-bundle.js",
  frontendStyles: "dist/frontend-bundle.css",
  backendBundle: "dist/backend-bundle.js",
} as const;

/** The folder in an app's folder that holds its built code. */
export const lumaroAppOutDir = "dist";

/** Below this path the page finds the files of its apps, each under its app's id. */
export const lumaroAppPath = "/lumaro-app";

/** The name on the connection of page and backend of a channel that belongs to an app. */
export function getAppChannel(channel: string): string {
  return `lumaro-app/${channel}`;
}
