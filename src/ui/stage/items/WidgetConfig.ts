import type { ReactNode } from "react";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import type { UiItem } from "./UiItem.ts";

/** The edges of a screen, in the words of the layout. */
export const StagePanelLocation = { Top: "top", Left: "left", Right: "right", Bottom: "bottom" } as const;
export type StagePanelLocation = (typeof StagePanelLocation)[keyof typeof StagePanelLocation];

/** The two parts of a panel: above and below, or left and right. */
export const StagePanelSection = { Start: "start", End: "end" } as const;
export type StagePanelSection = (typeof StagePanelSection)[keyof typeof StagePanelSection];

export const WidgetState = {
  /** Its tab is the one that shows. */
  Open: "open",
  /** Its tab is there, but another one shows, or the panel is folded. */
  Closed: "closed",
  /** It has no tab. */
  Hidden: "hidden",
  /** It lies over the view. */
  Floating: "floating",
  /** Its content isn't loaded until it is opened. */
  Unloaded: "unloaded",
} as const;
export type WidgetState = (typeof WidgetState)[keyof typeof WidgetState];

export interface CanFloatWidgetOptions {
  /** The id of the floating box. Widgets with the same one share it. */
  readonly containerId?: string;
  /** Its top left corner, in pixels within the layout. */
  readonly defaultPosition?: { readonly x: number; readonly y: number };
  readonly defaultSize?: { readonly width: number; readonly height: number };
  /** Whether it disappears with the rest of the user interface. */
  readonly hideWithUi?: boolean;
  readonly isResizable?: boolean;
}

/** A panel's content with its tab, as apps and screens hand it over. */
export interface WidgetConfig extends UiItem {
  readonly label?: string;
  readonly icon?: IconSpec;
  /** Shown instead of `icon`. */
  readonly iconNode?: ReactNode;
  readonly content?: ReactNode;
  /** At the first start, and after the layout was restored. */
  readonly defaultState?: WidgetState;
  /** Whether people may take it out of the panels, and how it then looks. They may unless this is `false`. */
  readonly canFloat?: boolean | CanFloatWidgetOptions;
  /** Whether it may have a window of its own. */
  readonly canPopout?: boolean;
  /** Where it may be docked: everywhere unless given, nowhere if empty. */
  readonly allowedPanels?: readonly StagePanelLocation[];
  /** Where it stands at first. */
  readonly layouts?: {
    readonly standard?: { readonly location: StagePanelLocation; readonly section?: StagePanelSection };
  };
  /** Whether people's own layout wins over a `defaultState` of `Hidden` or `Unloaded`. */
  readonly useSavedState?: boolean;
}
