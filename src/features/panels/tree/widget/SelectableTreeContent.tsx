/*
 * Offers the trees that apply to the open model and renders one of them. The tests of the trees
 * run side by side when the list or the connection changes, and their answers decide which trees
 * are active. The chosen one, or else the first, is rendered inside a guard against failures.
 * Until the answers are there a progress bar takes its place.
 */
import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import type { TreeDefinition, TreeRenderProps } from "./TreeDefinition.ts";
import { TreeFailureGuard } from "./TreeFailureGuard.tsx";
import "./SelectableTreeContent.css";

export interface SelectableTreeContentProps extends TreeRenderProps {
  /**
   * Keep the same array across renders: when trees have tests, a new array runs them all again,
   * even if it holds the same trees.
   */
  readonly trees: readonly TreeDefinition[];
}

/** Shows one of the trees that apply to the open model, and has people choose among them. */
export function SelectableTreeContent({ trees, ...props }: SelectableTreeContentProps) {
  const { translate } = useTreeWidgetTranslation();
  const varnix = useActiveVarnixConnection();
  const active = useActiveTrees(trees, varnix);
  const [selectedId, select] = useState<string>();
  if (!varnix) return null;
  if (!active)
    return (
      <div className="tw-loading">
        <ProgressLinear indeterminate />
      </div>
    );
  // The chosen id stays when the model changes, so it can name a tree that no longer applies; the
  // first active one then steps in. An empty list leaves `undefined`.
  const tree = active.find(({ id }) => id === selectedId) ?? active[0];
  if (!tree) return <p className="tw-no-trees">{translate("selectableTree.noTrees")}</p>;
  // The key of the guard joins connection and tree, so choosing another tree mounts a fresh guard
  // instead of keeping the failure of the last one.
  return (
    <div className="tw-selectable-tree">
      {active.length > 1 && (
        <Select
          aria-label={translate("selectableTree.choose")}
          options={active.map(({ id, getLabel, startIcon }) => ({ value: id, label: getLabel(), startIcon }))}
          value={tree.id}
          onChange={select}
        />
      )}
      <TreeFailureGuard key={`${varnix.key}/${tree.id}`}>{tree.render(props)}</TreeFailureGuard>
    </div>
  );
}

/** `undefined` until it is known which trees apply to the model. One whose test fails does: it can say itself what is wrong. */
function useActiveTrees(
  trees: readonly TreeDefinition[],
  varnix: VarnixConnection | undefined,
): readonly TreeDefinition[] | undefined {
  const hasTests = trees.some(({ shouldShow }) => shouldShow);
  const [active, setActive] = useState<readonly TreeDefinition[]>();
  useEffect(() => {
    // Drops the answers for the previous model or list, which would otherwise stay on offer while
    // the new tests run.
    setActive(undefined);
    if (!varnix || !hasTests) return;
    let isWanted = true;
    // Answers that come after the cleanup are ignored, so a slow test for an earlier model can't
    // replace the newer result.
    getActiveTrees(trees, varnix).then((found) => isWanted && setActive(found), UnexpectedErrors.handle);
    return () => {
      isWanted = false;
    };
  }, [trees, varnix, hasTests]);
  // Without tests there is nothing to wait for, and the list is used from the first render on.
  return hasTests ? active : trees;
}

async function getActiveTrees(trees: readonly TreeDefinition[], varnix: VarnixConnection): Promise<TreeDefinition[]> {
  const answers = await Promise.allSettled(trees.map(({ shouldShow }) => shouldShow?.(varnix)));
  // `allSettled` keeps the order, so the index matches a tree to its answer. Only a plain `false`
  // removes one: of the answers `true`, `false`, a rejection and `undefined` (no test), the second
  // tree alone goes.
  return trees.filter((_, index) => {
    const answer = answers[index];
    return answer.status === "rejected" || answer.value !== false;
  });
}
