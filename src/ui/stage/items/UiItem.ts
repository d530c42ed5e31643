import type { ReactNode } from "react";
import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { BadgeKind, BadgeType } from "#ui/kit/icons/Badge.tsx";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";

/** What all items have that apps add to a screen. */
export interface UiItem {
  /** Unique among the items that are shown together. Those of an app begin with its id and a colon. */
  readonly id: string;
  readonly badgeKind?: BadgeKind;
  /** For those without a `badgeKind`. */
  readonly badge?: BadgeType;
  /** The key of the items provider that the item comes from. `UiItemsManager` sets it. */
  readonly providerId?: string;
}

/** An item of a bar or menu. */
export interface BarItem extends UiItem {
  /** Items with lower numbers come first in their group or section. */
  readonly itemPriority: number;
  readonly icon?: IconSpec;
  /** Shown instead of `icon`. */
  readonly iconNode?: ReactNode;
  readonly isHidden?: Conditional<boolean>;
  readonly isDisabled?: Conditional<boolean>;
}

/** Whether an item comes from an items provider. */
export function isProviderItem<T extends { readonly providerId?: string }>(
  item: T,
): item is T & { readonly providerId: string } {
  return item.providerId !== undefined;
}
