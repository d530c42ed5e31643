import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";

export const CheckBoxState = { Off: 0, On: 1, Partial: 2 } as const;
export type CheckBoxState = (typeof CheckBoxState)[keyof typeof CheckBoxState];

/** How a label is drawn. */
export interface ItemStyle {
  readonly isBold?: boolean;
  readonly isItalic?: boolean;
  /** CSS colours. */
  readonly colorOverrides?: { readonly color?: string; readonly backgroundColor?: string };
}

/** What a data provider says of a node. The tree keeps the item, so nobody may change it afterwards. */
export interface TreeNodeItem {
  /** Unique in the tree. */
  readonly id: string;
  readonly parentId?: string;
  readonly label: PropertyRecord;
  /** A second line below the label. */
  readonly description?: string;
  /** Whether the node is open at first. Its children are then loaded along with it. */
  readonly autoExpand?: boolean;
  /** Whether there are children to load. */
  readonly hasChildren?: boolean;
  /** The children, for providers that have them at hand. */
  readonly children?: readonly TreeNodeItem[];
  readonly isSelectionDisabled?: boolean;
  readonly isCheckboxVisible?: boolean;
  readonly isCheckboxDisabled?: boolean;
  readonly checkBoxState?: CheckBoxState;
  readonly icon?: IconSpec;
  readonly style?: ItemStyle;
  /** Data of the provider's own. */
  readonly extendedData?: Readonly<Record<string, unknown>>;
}
