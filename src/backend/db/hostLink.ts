import type { SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** What open models need of the process around them. The host sets it while it runs. */
export const hostLink: {
  /** Calls the page that has a model open. Missing where there is no page. */
  notifyTxns?: (varnix: VarnixDb, methodName: string, ...args: unknown[]) => void;
  /** The settings that hold for all models. */
  appSettings?: SettingsImpl;
  /** Whether local changes are made anew by their meaning when others have changed the model. */
  useSemanticRebase?: boolean;
  /** Whether the schemas of models are handed out before their items are read. */
  loadSchemasIncrementally?: boolean;
} = {};
