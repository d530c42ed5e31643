import type { ReactNode } from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";

/** A name of our set, an address after "svg:" or "webSvg:", or the icon itself. */
export type IconSpec = Conditional<ReactNode>;

/** Returns what an icon spec is now: conditional values may hold further ones. */
export function getIconSpecValue(iconSpec: IconSpec): ReactNode {
  return getConditionalValue(iconSpec);
}
