import type { ReactNode } from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";

/** A name of our set, an address after "svg:" or "webSvg:", or the icon itself. */
export type IconSpec = Conditional<ReactNode>;

/** Returns what an icon spec is now: conditional values may hold further ones. */
export function getIconSpecValue(iconSpec: IconSpec): ReactNode {
  return getConditionalValue(iconSpec);
}

/** Reads and writes icon specs that are addresses. */
export const IconSpecUtilities = {
  SVG_PREFIX: "svg:",
  WEB_COMPONENT_PREFIX: "webSvg:",

  createWebComponentIconSpec(source: string): string {
    return `${IconSpecUtilities.WEB_COMPONENT_PREFIX}${source}`;
  },

  /** Returns the address of a drawing that the icon web component loads; `undefined` for other specs. */
  getWebComponentSource(iconSpec: string): string | undefined {
    const { WEB_COMPONENT_PREFIX: prefix } = IconSpecUtilities;
    return iconSpec.startsWith(prefix) && iconSpec.length > prefix.length ? iconSpec.slice(prefix.length) : undefined;
  },
};
