import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { BarItem } from "./UiItem.ts";

/** An entry of a menu that opens at the pointer: it runs something, or opens a menu of its own. */
export interface CursorMenuItem extends BarItem {
  readonly label: Conditional<string>;
  /** A line stands between neighbours whose group priorities differ. */
  readonly groupPriority?: number;
  readonly execute?: () => void;
  readonly submenu?: readonly CursorMenuItem[];
}
