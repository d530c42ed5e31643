import type { SessionPlugin } from "./RootToBackend.ts";

/** What the page may ask of the backend's application interface, on `backendChannel`. */
export interface FrontendToBackendMethods {
  /** What the startup app's backend has prepared for its page; nothing while there is none. */
  getFrontendInitData(): Promise<object | undefined>;
  getSessionPlugins(): Promise<readonly SessionPlugin[] | undefined>;
}
