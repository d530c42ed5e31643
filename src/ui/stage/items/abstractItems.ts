/*
 * Converts toolbar, status bar and backstage items between the present form and an older one whose
 * icons are texts, and does the same for panel places; panel tabs go one way, to the present form.
 * The item functions first ask a shared `Conversions`, which hands back the source if the item is
 * itself a conversion result, and otherwise runs the callback that builds a copy. The copy is a
 * spread of the source with the differing fields written over it, so fields of the source's own
 * form stay on it.
 */
import type { ReactNode } from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import { type BadgeKind, BadgeType } from "#ui/kit/icons/Badge.tsx";
import { getIconSpecValue, type IconSpec } from "#ui/kit/icons/IconSpec.ts";
import type { PanelSide, PositionProps } from "#ui/stage/nineZone/NineZoneState.ts";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import type { BackstageActionItem, BackstageItem, BackstageStageLauncher } from "./BackstageItem.ts";
import {
  isStatusBarCustomItem,
  type StatusBarActionItem,
  type StatusBarCustomItem,
  type StatusBarItem,
  type StatusBarLabelItem,
} from "./StatusBarItem.ts";
import {
  isToolbarCustomItem,
  isToolbarGroupItem,
  type ToolbarActionItem,
  type ToolbarCustomItem,
  type ToolbarGroupItem,
  type ToolbarItem,
} from "./ToolbarItem.ts";
import type { BarItem } from "./UiItem.ts";

// Apps may have items in an older form, whose icons are texts. These functions convert them, and back.

interface AbstractLook {
  /** A name or an address; `IconHelper.reactIconKey` means the element in `internalData`. */
  readonly icon?: Conditional<string>;
  /**
   * `fromAbstractIcon` reads the one entry under `reactIconKey`; without the map, the key itself
   * is taken as the icon's text.
   */
  readonly internalData?: ReadonlyMap<string, ReactNode>;
  readonly badgeType?: BadgeType;
}
type Abstract<T extends BarItem> = Omit<T, "icon"> & AbstractLook;

type AbstractToolbarActionItem = Abstract<ToolbarActionItem> & { readonly parentToolGroupId?: string };
/**
 * Groups nest, but have no place for custom items, which is why both conversions leave those out
 * of a group.
 */
interface AbstractToolbarGroupItem extends Omit<Abstract<ToolbarGroupItem>, "items"> {
  readonly items: readonly (AbstractToolbarActionItem | AbstractToolbarGroupItem)[];
  readonly parentToolGroupId?: string;
}
interface AbstractToolbarCustomItem extends Abstract<Omit<ToolbarCustomItem, "panelContent">> {
  /**
   * The presence of this key, whatever its value, tells custom items from the others when they are
   * converted back.
   */
  readonly isCustom: true;
  readonly panelContentNode?: ReactNode;
}
export type AbstractToolbarItem = AbstractToolbarActionItem | AbstractToolbarGroupItem | AbstractToolbarCustomItem;

type AbstractStatusBarCustomItem = Omit<StatusBarCustomItem, "content"> &
  Pick<AbstractLook, "badgeType"> & { readonly isCustom: true; readonly reactNode: ReactNode };
export type AbstractStatusBarItem =
  Abstract<StatusBarActionItem> | Abstract<StatusBarLabelItem> | AbstractStatusBarCustomItem;

export type AbstractBackstageItem = Abstract<BackstageActionItem> | Abstract<BackstageStageLauncher>;

/** Remembers what each item was made from: converting it back returns that very item. */
class Conversions<Item extends object, Older extends object> {
  /**
   * Both maps hold their values through `WeakRef`, so remembering a conversion doesn't keep its
   * source alive. Once the source is collected, `deref()` gives `undefined` and the item is
   * converted afresh.
   */
  private readonly items = new WeakMap<Older, WeakRef<Item>>();
  private readonly olderItems = new WeakMap<Item, WeakRef<Older>>();

  /**
   * Looks among the results of `fromOlder`, and records its own result where `fromOlder` will
   * look. It doesn't record the pair for its own direction, so two calls with an item of the
   * present form create two older ones.
   */
  toOlder(item: Item, create: () => Older): Older {
    const source = this.olderItems.get(item)?.deref();
    if (source) return source;
    const older = create();
    this.items.set(older, new WeakRef(item));
    return older;
  }

  fromOlder(older: Older, create: () => Item): Item {
    const source = this.items.get(older)?.deref();
    if (source) return source;
    const item = create();
    this.olderItems.set(item, new WeakRef(older));
    return item;
  }
}
/**
 * Groups convert their children through this same memory, so a child of a copied group still comes
 * back as the object it was.
 */
const toolbarItems = new Conversions<ToolbarItem, AbstractToolbarItem>();
const statusBarItems = new Conversions<StatusBarItem, AbstractStatusBarItem>();
const backstageItems = new Conversions<BackstageItem, AbstractBackstageItem>();

export function toAbstractToolbarItem(item: ToolbarItem): AbstractToolbarItem {
  return toolbarItems.toOlder(item, () => {
    const look = toAbstractLook(item);
    if (isToolbarCustomItem(item)) return { ...item, ...look, isCustom: true, panelContentNode: item.panelContent };
    const common = { ...look, parentToolGroupId: item.parentGroupItemId };
    if (!isToolbarGroupItem(item)) return { ...item, ...common };
    // Children are converted before they are filtered, since the test is for the `isCustom` key
    // that the conversion adds. A group of a button and a custom item ends up with the button
    // alone.
    const items = item.items.map(toAbstractToolbarItem).flatMap((child) => ("isCustom" in child ? [] : [child]));
    return { ...item, ...common, items };
  });
}

export function fromAbstractToolbarItem(item: AbstractToolbarItem): ToolbarItem {
  return toolbarItems.fromOlder(item, () => {
    const look = fromAbstractLook(item);
    if ("isCustom" in item) return { ...item, ...look, panelContent: item.panelContentNode };
    const common = { ...look, parentGroupItemId: item.parentToolGroupId };
    if (!("items" in item)) return { ...item, ...common };
    const items = item.items
      .map(fromAbstractToolbarItem)
      .flatMap((child) => (isToolbarCustomItem(child) ? [] : [child]));
    return { ...item, ...common, items };
  });
}

export function toAbstractStatusBarItem(item: StatusBarItem): AbstractStatusBarItem {
  return statusBarItems.toOlder(item, () => {
    if (!isStatusBarCustomItem(item)) return { ...item, ...toAbstractLook(item) };
    return { ...item, badgeType: toBadgeType(item), isCustom: true, reactNode: item.content };
  });
}

export function fromAbstractStatusBarItem(item: AbstractStatusBarItem): StatusBarItem {
  return statusBarItems.fromOlder(item, () => {
    if (!("isCustom" in item)) return { ...item, ...fromAbstractLook(item) };
    return { ...item, badge: item.badgeType, content: item.reactNode };
  });
}

export function toAbstractBackstageItem(item: BackstageItem): AbstractBackstageItem {
  // Both kinds of backstage items differ from the older form in their look alone, so there are no
  // cases to tell apart.
  return backstageItems.toOlder(item, () => ({ ...item, ...toAbstractLook(item) }));
}

export function fromAbstractBackstageItem(item: AbstractBackstageItem): BackstageItem {
  return backstageItems.fromOlder(item, () => ({ ...item, ...fromAbstractLook(item) }));
}

/** A panel's tab in the older form. */
export interface AbstractWidget
  extends AbstractLook,
    Pick<WidgetConfig, "label" | "badgeKind" | "defaultState" | "canPopout" | "layouts"> {
  readonly id?: string;
  /**
   * Called once in each conversion, not when the tab opens; the node that it returns becomes
   * `content`.
   */
  getWidgetContent(): ReactNode;
  readonly allowedPanelTargets?: readonly PanelSide[];
  /**
   * The five fields below reach `canFloat` only if this is `true`. `false` and `undefined` go
   * there as they are, where they mean no and yes.
   */
  readonly isFloatingStateSupported?: boolean;
  readonly floatingContainerId?: string;
  readonly defaultFloatingPosition?: PositionProps;
  readonly defaultFloatingSize?: SizeProps;
  readonly hideWithUiWhenFloating?: boolean;
  readonly isFloatingStateWindowResizable?: boolean;
}

const locations = {
  top: StagePanelLocation.Top,
  left: StagePanelLocation.Left,
  right: StagePanelLocation.Right,
  bottom: StagePanelLocation.Bottom,
} as const;

export function fromAbstractWidget(widget: AbstractWidget): WidgetConfig {
  const { isFloatingStateSupported: canFloat } = widget;
  const floating = {
    containerId: widget.floatingContainerId,
    defaultPosition: widget.defaultFloatingPosition,
    defaultSize: widget.defaultFloatingSize,
    hideWithUi: widget.hideWithUiWhenFloating,
    isResizable: widget.isFloatingStateWindowResizable,
  };
  // The spread comes first so that the converted fields win. Without `allowedPanelTargets` the
  // list stays absent, which allows all panels, while an empty list stays empty and allows none.
  return {
    ...widget,
    ...fromAbstractLook(widget),
    id: widget.id ?? "",
    content: widget.getWidgetContent(),
    allowedPanels: widget.allowedPanelTargets?.map((side) => locations[side]),
    canFloat: canFloat && floating,
  };
}

/** The older form divides the top and the bottom into two panels each. */
export const AbstractStagePanelLocation = {
  Top: 101,
  TopMost: 102,
  Left: 103,
  Right: 104,
  Bottom: 105,
  BottomMost: 106,
} as const;
export type AbstractStagePanelLocation = (typeof AbstractStagePanelLocation)[keyof typeof AbstractStagePanelLocation];

const { Top, TopMost, Left, Right, Bottom, BottomMost } = AbstractStagePanelLocation;
/**
 * The right side is left out because both lookups below fall back to it. A place that is missing
 * here is therefore taken for the right side.
 */
const olderLocations = new Map<StagePanelLocation, readonly AbstractStagePanelLocation[]>([
  [StagePanelLocation.Left, [Left]],
  [StagePanelLocation.Top, [Top, TopMost]],
  [StagePanelLocation.Bottom, [Bottom, BottomMost]],
]);

export function toAbstractStagePanelLocation(location: StagePanelLocation): readonly AbstractStagePanelLocation[] {
  return olderLocations.get(location) ?? [Right];
}

export function fromAbstractStagePanelLocation(location: AbstractStagePanelLocation): StagePanelLocation {
  // 102 is in the list of the top, so the top is found; 104 is in no list and gives the right
  // side.
  const found = olderLocations.entries().find(([, older]) => older.includes(location));
  return found?.[0] ?? StagePanelLocation.Right;
}

/**
 * One key serves all elements, so a map can hold a single icon. `toAbstractLook` therefore makes a
 * new map for each item.
 */
const reactIconKey = "#-react-icon-#";

/** Turns icons into texts. */
export const IconHelper = {
  reactIconKey,

  /** Returns the text of an icon. That of an element is a key, under which the element goes into `internalData`. */
  getIconData(icon: IconSpec, internalData: Map<string, ReactNode>): string | undefined {
    const value = getIconSpecValue(icon);
    // `null` becomes `undefined`, and texts pass through. Whatever remains is stored as an
    // element.
    if (value === undefined || value === null || typeof value === "string") return value ?? undefined;
    internalData.set(reactIconKey, value);
    return reactIconKey;
  },
};

export function fromAbstractIcon(
  icon: Conditional<string> | undefined,
  internalData?: ReadonlyMap<string, ReactNode>,
): IconSpec {
  // Takes the value that the condition has now, so the result doesn't follow later changes. An
  // empty text counts as no icon.
  const text = getConditionalValue(icon);
  if (!text) return undefined;
  return text === reactIconKey && internalData ? internalData.get(reactIconKey) : text;
}

function toAbstractLook(item: BarItem) {
  const internalData = new Map<string, ReactNode>();
  return { icon: IconHelper.getIconData(item.icon, internalData), internalData, badgeType: toBadgeType(item) };
}

function fromAbstractLook({ icon, internalData, badgeType }: AbstractLook) {
  return { icon: fromAbstractIcon(icon, internalData), badge: badgeType };
}

const badgeTypes: Readonly<Partial<Record<BadgeKind, BadgeType>>> = {
  "technical-preview": BadgeType.TechnicalPreview,
  new: BadgeType.New,
};

function toBadgeType({ badgeKind, badge }: Pick<BarItem, "badgeKind" | "badge">): BadgeType | undefined {
  // The kind goes first, and `badge` steps in if there is no kind or the table lacks it: the kind
  // `new` gives `BadgeType.New` even beside another `badge`.
  return (badgeKind && badgeTypes[badgeKind]) ?? badge;
}
