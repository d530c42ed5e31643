import { createContext, type ReactNode, type Ref, useContext } from "react";
import type { ModalFrontstageInfo } from "./ModalFrontstageInfo.ts";

/** What an application changes about all its screens. */
export interface ConfigurableUiSettings {
  /** Draws a page that covers the active screen in place of the usual one. */
  readonly renderModalFrontstage?: (props: {
    readonly info: ModalFrontstageInfo;
    readonly isOpen: boolean;
  }) => ReactNode;
  /** Gets the element that the contents stand in. */
  readonly contentElementRef?: Ref<HTMLElement>;
  /** Drawn beside the tabs of each widget instead of the usual actions. */
  readonly widgetActions?: ReactNode;
  /** Whether views show what lies over them, such as the timeline. */
  readonly viewOverlay?: boolean;
  readonly widgetOpacity?: number;
  readonly toolbarOpacity?: number;
}

export const ConfigurableUiContext = createContext<ConfigurableUiSettings>({});

export const useConfigurableUi = (): ConfigurableUiSettings => useContext(ConfigurableUiContext);
