import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { BarItem } from "./UiItem.ts";

interface CommonBackstageItem extends BarItem {
  /** Groups with lower numbers come first. */
  readonly groupPriority: number;
  readonly label: Conditional<string>;
  readonly tooltip?: Conditional<string>;
}

/** Runs something. */
export interface BackstageActionItem extends CommonBackstageItem {
  readonly execute: () => void;
}

/** Goes to another screen. */
export interface BackstageStageLauncher extends CommonBackstageItem {
  readonly stageId: string;
  /** Whether the entry is marked; that of the active screen unless given. */
  readonly isActive?: Conditional<boolean>;
}

/** An entry of the application's menu. */
export type BackstageItem = BackstageActionItem | BackstageStageLauncher;

export function isBackstageActionItem(item: BackstageItem): item is BackstageActionItem {
  return "execute" in item;
}

export function isBackstageStageLauncher(item: BackstageItem): item is BackstageStageLauncher {
  return "stageId" in item;
}
