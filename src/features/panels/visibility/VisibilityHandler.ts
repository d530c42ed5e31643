import type { QoEvent } from "#core/events/QoEvent.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { VisibilityStatus } from "./VisibilityStatus.ts";

type MaybePromise<T> = T | Promise<T>;

/** Knows for the nodes of a tree whether a view shows what they represent. */
export interface VisibilityHandler extends Disposable {
  /** Raised when nodes may have another status than before. */
  readonly onVisibilityChange: QoEvent;
  /** `undefined` when there is no answer. What is at hand comes at once. */
  getVisibilityStatus(node: HierarchyNode): MaybePromise<VisibilityStatus | undefined>;
  /** Shows or hides what some nodes represent. */
  changeVisibility(nodes: readonly HierarchyNode[], isShown: boolean): Promise<void>;
}
