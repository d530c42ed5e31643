import type { ReactNode } from "react";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import type { BadgeKind, BadgeType } from "#ui/kit/icons/Badge.tsx";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import type { PositionProps, PreferredPanelSize } from "./nineZone/NineZoneState.ts";
import type { StagePanelLocation, StagePanelSection } from "./StagePanelLocation.ts";
import type { WidgetState } from "./WidgetState.ts";

/** A panel's tab as a screen or an items provider gives it. */
export interface WidgetConfig {
  /** Unique within the screen; also the id of the tab in the layout. */
  readonly id: string;
  readonly label?: string | (() => string);
  readonly icon?: IconSpec;
  /** Shown rather than `icon`. */
  readonly iconNode?: ReactNode;
  readonly badge?: BadgeType;
  /** Shown rather than `badge`. */
  readonly badgeKind?: BadgeKind;
  readonly content?: ReactNode;
  /** The class of a registered control that supplies the content, if `content` doesn't. */
  readonly classId?: string;
  readonly defaultState?: WidgetState;
  /** Absent: it may float. */
  readonly canFloat?: boolean | CanFloatWidgetOptions;
  /** Whether it may have a window of its own; absent: yes. */
  readonly canPopout?: boolean;
  /** The panels that take it. Absent: all; empty: none. */
  readonly allowedPanels?: readonly StagePanelLocation[];
  /** When given, its section in a panel is as long as its content. */
  readonly preferredPanelSize?: PreferredPanelSize;
  /** Where the standard layout puts it. */
  readonly layouts?: {
    readonly standard?: { readonly location: StagePanelLocation; readonly section?: StagePanelSection };
  };
  /** Whether the place where people left it counts, and not a `defaultState` of `Hidden` or `Unloaded`. */
  readonly useSavedState?: boolean;
  /** The items provider that it comes from. `UiItemsManager` sets it. */
  readonly providerId?: string;
}

export interface CanFloatWidgetOptions {
  /** The id of the floating widget that it starts in. Widgets with the same id share one. */
  readonly containerId?: string;
  /** In pixels of the layout's area. */
  readonly defaultPosition?: PositionProps;
  readonly defaultSize?: SizeProps;
  /** Whether it hides with the rest of the user interface; absent: no. */
  readonly hideWithUi?: boolean;
  /** True by default. */
  readonly isResizable?: boolean;
}
