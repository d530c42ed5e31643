import type { ReactElement, ReactNode } from "react";
import type { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import type { ContentGroupProvider } from "#ui/stage/content/ContentGroupProvider.ts";
import type { PanelSizeSpec } from "#ui/stage/nineZone/NineZoneState.ts";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";

/** Whether people see a panel's widgets, or only its border. */
export const StagePanelState = { Open: 0, Minimized: 1 } as const;
export type StagePanelState = (typeof StagePanelState)[keyof typeof StagePanelState];

/** A panel of a screen. */
export interface StagePanelConfig {
  readonly defaultState?: StagePanelState;
  /** True by default. */
  readonly pinned?: boolean;
  /** True by default. */
  readonly resizable?: boolean;
  /** In pixels, as `minSize` and `maxSize`. */
  readonly size?: number;
  readonly minSize?: number;
  readonly maxSize?: number;
  /** Wins over `size`, and so do the other two over theirs. */
  readonly sizeSpec?: PanelSizeSpec;
  readonly minSizeSpec?: PanelSizeSpec;
  readonly maxSizeSpec?: PanelSizeSpec;
  /** The screen's own widgets. Those of items providers join them. */
  readonly sections?: { readonly start?: readonly WidgetConfig[]; readonly end?: readonly WidgetConfig[] };
}

/** One screen of the application. */
export interface FrontstageConfig {
  /** The id of an app's screen begins with the app's id and a colon. */
  readonly id: string;
  /** Raise it to drop the layouts that people have saved for older ones. */
  readonly version: number;
  /** What the screen is for, such as `StageUsage.General`. */
  readonly usage?: string;
  /** What stands between the panels. A provider makes it each time the screen is activated. */
  readonly contentGroup: ContentGroup | ContentGroupProvider;
  /** The tool that runs when no other does, while the screen is active. */
  readonly defaultTool?: string;
  readonly toolSettings?: WidgetConfig & {
    /** Shown while the active tool has no settings. */
    readonly activeToolEmptyNode?: ReactNode;
  };
  readonly statusBar?: WidgetConfig;
  /** The toolbars at the top left. */
  readonly contentManipulation?: WidgetConfig;
  /** The toolbars at the top right. */
  readonly viewNavigation?: WidgetConfig;
  readonly topPanel?: StagePanelConfig;
  readonly leftPanel?: StagePanelConfig;
  readonly rightPanel?: StagePanelConfig;
  readonly bottomPanel?: StagePanelConfig;
  /** Shown instead of the standard layout. */
  readonly layout?: ReactElement;
}

/** Describes a screen when it is first shown. */
export interface FrontstageProvider {
  readonly id: string;
  frontstageConfig(): FrontstageConfig;
}

export function getStagePanel(location: StagePanelLocation, config: FrontstageConfig): StagePanelConfig | undefined {
  switch (location) {
    case StagePanelLocation.Top:
      return config.topPanel;
    case StagePanelLocation.Left:
      return config.leftPanel;
    case StagePanelLocation.Right:
      return config.rightPanel;
    case StagePanelLocation.Bottom:
      return config.bottomPanel;
  }
}
