/*
 * Shows the dialog for filtering the level below one node, with a count of the nodes that match
 * the filter being built. The dialog gets its properties from the node's descriptor and starts
 * with the active filter. For the count, the filter becomes a definition and goes to the rules
 * engine with request options from the data provider, so the ruleset and the size limit are the
 * same as in the tree. Applying and closing are left to the owner's callbacks.
 */
import { useCallback, useMemo } from "react";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { createInstanceFilterDefinition } from "#features/presentation/filter/definition/createInstanceFilterDefinition.ts";
import { PresentationInstanceFilterDialog } from "#features/presentation/filter/dialog/PresentationInstanceFilterDialog.tsx";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import type { NodeKey } from "#features/presentation/keys/Key.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import {
  isTooLarge,
  type PresentationTreeDataProvider,
} from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import type { FilterablePresentationTreeNodeItem } from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";

export interface TreeNodeFilterBuilderDialogProps {
  readonly filterNode: FilterablePresentationTreeNodeItem;
  readonly dataProvider: PresentationTreeDataProvider;
  readonly onApply: (info: PresentationInstanceFilterInfo | undefined) => void;
  readonly onClose: () => void;
}

/** Asks which instances people want to see below a node. */
export function TreeNodeFilterBuilderDialog({
  filterNode: { key, filtering },
  dataProvider,
  onApply,
  onClose,
}: TreeNodeFilterBuilderDialogProps) {
  const { descriptor, active } = filtering;
  // Memoized so that the dialog keeps getting the same source while the node's key and descriptor
  // stay the same; the function below would otherwise be a new one at each render.
  const propertiesSource = useMemo(() => {
    const inputKeys = [key];
    // A descriptor that is already there is passed on directly. Otherwise the dialog gets a
    // function, and nothing is loaded until it is called.
    if (typeof descriptor !== "function") return { descriptor, inputKeys };
    return async () => ({ descriptor: await descriptor(), inputKeys });
  }, [descriptor, key]);
  return (
    <PresentationInstanceFilterDialog
      isOpen
      varnix={dataProvider.varnix}
      propertiesSource={propertiesSource}
      initialFilter={active}
      filterResultsCountRenderer={(filter) => (
        <MatchingInstancesCount filter={filter} dataProvider={dataProvider} parentKey={key} />
      )}
      onApply={onApply}
      onClose={onClose}
    />
  );
}

export interface MatchingInstancesCountProps {
  readonly filter: PresentationInstanceFilterInfo;
  readonly dataProvider: PresentationTreeDataProvider;
  readonly parentKey: NodeKey;
}

/** Says how many nodes a filter leaves. */
export function MatchingInstancesCount({ filter, dataProvider, parentKey }: MatchingInstancesCountProps) {
  // The function changes only with the filter, the provider or the parent key, so drawing the
  // dialog again for another reason doesn't look like a new question.
  const count = useCallback(async () => {
    const definition = await createInstanceFilterDefinition(filter, dataProvider.varnix);
    return countNodes(dataProvider, parentKey, definition);
  }, [filter, dataProvider, parentKey]);
  const { value, inProgress } = useDebouncedAsyncValue(count);
  // Nothing is shown while a count is in progress, so an earlier number doesn't stand beside a
  // newer filter.
  return inProgress ? null : value;
}

async function countNodes(
  dataProvider: PresentationTreeDataProvider,
  ...level: Parameters<PresentationTreeDataProvider["createRequestOptions"]>
): Promise<string | undefined> {
  // The options are those without paging, because the count is about the whole level. With a
  // parent key they carry the provider's size limit, which the message below names.
  const options = dataProvider.createRequestOptions(...level);
  try {
    const count = await Presentation.presentation.getNodesCount(options);
    return `${presentationTexts.translate("tree.filter-dialog.results-count")}: ${count}`;
  } catch (error) {
    if (isTooLarge(error))
      return presentationTexts.translate("tree.filter-dialog.result-limit-exceeded", {
        itemCount: String(options.sizeLimit),
      });
    // The count is only a hint, so other presentation errors just leave it out. Errors of a
    // different kind are passed on.
    if (error instanceof PresentationError) return undefined;
    throw error;
  }
}
