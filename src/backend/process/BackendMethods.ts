import { BriefcaseHandler } from "#backend/host/BriefcaseHandler.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import type { RootToBackendMethods, SessionPlugin } from "#common/host/RootToBackend.ts";

/** The application interface of this process, for the page and the root. */
export class BackendMethods extends BriefcaseHandler implements FrontendToBackendMethods, RootToBackendMethods {
  /** Only the backend of a startup app prepares something. */
  async getFrontendInitData(): Promise<object | undefined> {
    return undefined;
  }

  /** Only a startup app brings plugins along. */
  async getSessionPlugins(): Promise<readonly SessionPlugin[] | undefined> {
    return undefined;
  }
}
