import type { LayerProvider } from "./LayerProvider.ts";

/** What somebody chose for a layer. It counts more than what its provider says. */
export interface LayerChoice {
  readonly isVisible?: boolean;
  /** From 0 to 1. */
  readonly opacity?: number;
}

/** A layer as the list of layers shows it. */
export interface LayerState {
  readonly id: string;
  /** Layers without one are called after their type. */
  readonly name?: string;
  readonly type: LayerProvider["type"];
  /** The address of its icon. */
  readonly iconSrc?: string;
  /** Its colour, for layers without an icon. */
  readonly color?: string;
  readonly index: number;
  readonly isLoaded: boolean;
  /** Says why a layer has nothing to show, although it should. */
  readonly failure?: string;
  readonly isVisible: boolean;
  readonly opacity: number;
  readonly showOpacitySlider: boolean;
  readonly groupName?: string;
}
