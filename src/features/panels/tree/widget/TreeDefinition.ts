import type { ReactNode } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TelemetryListener } from "./TelemetryContext.tsx";

/** "enlarged" makes what one presses larger. */
export type TreeDensity = "default" | "enlarged";

export interface TreeRenderProps extends TelemetryListener {
  readonly density?: TreeDensity;
}

/** One of the trees that a panel offers. */
export interface TreeDefinition {
  readonly id: string;
  readonly getLabel: () => string;
  readonly render: (props: TreeRenderProps) => ReactNode;
  readonly startIcon?: ReactNode;
  /** Whether the tree applies to a model. It does unless this says otherwise. */
  readonly shouldShow?: (varnix: VarnixConnection) => Promise<boolean>;
}
