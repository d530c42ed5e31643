/*
 * Answers at once, while a tree is drawn, what may become known only later. Statuses are cached by
 * node id, and the handler is asked for those that are missing or outdated. Late answers and
 * reported changes raise a version, which makes a new `getStatus` and draws the tree again.
 * `createHandler` must stay the same function between renders, since another one disposes the
 * handler and creates a new one.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { TreeModelHierarchyNode } from "#features/panels/tree/state/TreeModel.ts";
import type { VisibilityHandler } from "./VisibilityHandler.ts";
import type { VisibilityStatus } from "./VisibilityStatus.ts";

interface StatusEntry {
  status: VisibilityStatus | undefined;
  /**
   * Also false while an answer is awaited, so that drawing again doesn't ask twice.
   */
  needsRefresh: boolean;
}

export interface HierarchyVisibility {
  /** `undefined` until it is known. Another function comes when nodes have another status. */
  readonly getStatus: (node: TreeModelHierarchyNode) => VisibilityStatus | undefined;
  readonly changeVisibility: (nodes: readonly TreeModelHierarchyNode[], isShown: boolean) => void;
}

/** Keeps the status of the nodes that somebody asks for. What has changed shows as before until more is known. */
export function useHierarchyVisibility(createHandler: (() => VisibilityHandler) | undefined): HierarchyVisibility {
  const [handler, setHandler] = useState<VisibilityHandler>();
  const [version, setVersion] = useState(0);
  const statuses = useRef(new Map<string, StatusEntry>());
  useEffect(() => {
    const created = createHandler?.();
    if (!created) return;
    const refresh = () => {
      // Entries are marked, not removed, so that eyes keep their last status until the new answer.
      for (const entry of statuses.current.values()) entry.needsRefresh = true;
      setVersion((last) => last + 1);
    };
    const stopListening = created.onVisibilityChange.addListener(refresh);
    setHandler(created);
    refresh();
    return () => {
      stopListening();
      created[Symbol.dispose]();
      setHandler(undefined);
    };
  }, [createHandler]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the nodes have another status
  return useMemo(
    () => ({
      getStatus: (node) => getStatus(statuses.current, handler, node, () => setVersion((last) => last + 1)),
      changeVisibility(nodes, isShown) {
        const changed = nodes.map(({ nodeData }) => nodeData);
        handler?.changeVisibility(changed, isShown).catch(UnexpectedErrors.handle);
      },
    }),
    [handler, version],
  );
}

function getStatus(
  statuses: Map<string, StatusEntry>,
  handler: VisibilityHandler | undefined,
  { id, nodeData }: TreeModelHierarchyNode,
  onKnown: () => void,
): VisibilityStatus | undefined {
  const known = statuses.get(id);
  // A node without an entry gives `undefined` here, not false, and so is asked for.
  if (!handler || known?.needsRefresh === false) return known?.status;
  // A new object for each request lets a late answer to an earlier one see that it was replaced.
  const entry: StatusEntry = { status: known?.status, needsRefresh: false };
  statuses.set(id, entry);
  const answer = handler.getVisibilityStatus(nodeData);
  // An immediate answer is returned below, so it needs no further render; without an answer, the
  // former status stays.
  if (!(answer instanceof Promise)) entry.status = answer ?? entry.status;
  else
    answer.then((status) => {
      // Something has changed meanwhile, and is asked for again.
      if (!status || entry.needsRefresh || statuses.get(id) !== entry) return;
      entry.status = status;
      onKnown();
    }, UnexpectedErrors.handle);
  return entry.status;
}
