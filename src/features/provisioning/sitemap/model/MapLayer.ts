import type { LayerProvider } from "./LayerProvider.ts";

/** A layer on a map. Its owner calls `dispose` when the map no longer shows it. */
export interface MapLayer {
  /** Shows or hides it. */
  setVisible(isVisible: boolean): void;
  /** From 0 to 1. Layers without it are always opaque. */
  setOpacity?(opacity: number): void;
  /** Shows what another provider of the same type and id has. Layers without it are made again. */
  setProvider?(provider: LayerProvider, zIndex: number): Promise<void>;
  dispose(): void;
}
