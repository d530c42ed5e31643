import { QoEvent } from "#core/events/QoEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

export const HideIsolateEmphasizeAction = {
  IsolateSelectedModels: 0,
  IsolateSelectedCategories: 1,
  IsolateSelectedElements: 2,
  HideSelectedModels: 3,
  HideSelectedCategories: 4,
  HideSelectedElements: 5,
  EmphasizeSelectedElements: 6,
  ClearHiddenIsolatedEmphasized: 7,
  ClearOverrideModels: 8,
  ClearOverrideCategories: 9,
} as const;
export type HideIsolateEmphasizeAction = (typeof HideIsolateEmphasizeAction)[keyof typeof HideIsolateEmphasizeAction];

export interface EmphasizeElementsChangedArgs {
  readonly viewport: ScreenViewport;
  readonly action: HideIsolateEmphasizeAction;
}

/** Carries out the commands that hide, isolate and emphasize. Applications may have one of their own. */
export abstract class HideIsolateEmphasizeActionHandler {
  /** Raised after each command. */
  static readonly emphasizeElementsChanged = new QoEvent<(args: EmphasizeElementsChangedArgs) => void>();
  /** The sync UI event after each command. */
  static readonly hideIsolateEmphasizeUiSyncId = "hideisolateemphasizeaction";

  /** Whether anything is hidden, isolated or emphasized in a viewport. */
  abstract areFeatureOverridesActive(viewport: ScreenViewport): boolean;
  /** Shows only the models of the selected elements. */
  abstract processIsolateSelectedElementsModel(): Promise<void>;
  abstract processIsolateSelectedElementsCategory(): Promise<void>;
  abstract processIsolateSelected(clearSelection?: boolean): Promise<void>;
  /** Hides the models of the selected elements. */
  abstract processHideSelectedElementsModel(): Promise<void>;
  abstract processHideSelectedElementsCategory(): Promise<void>;
  abstract processHideSelected(): Promise<void>;
  abstract processEmphasizeSelected(): Promise<void>;
  abstract processClearEmphasize(): Promise<void>;
  abstract processClearOverrideModels(): Promise<void>;
  abstract processClearOverrideCategories(): Promise<void>;
}
