/*
 * Lets people build a filter for one level of a tree and shows how many instances it would leave.
 * The ruleset describes the level: it yields the properties to choose from as well as both counts.
 * A stored filter is converted to the form of the dialog when it opens and converted back when it
 * is applied.
 */
import { useCallback, useMemo } from "react";
import { ContentFlags, DefaultContentDisplayTypes } from "#common/presentation/DescriptorProps.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { formatNumber } from "#features/panels/tree/formatNumber.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { createInstanceFilterDefinition } from "#features/presentation/filter/definition/createInstanceFilterDefinition.ts";
import { PresentationInstanceFilterDialog } from "#features/presentation/filter/dialog/PresentationInstanceFilterDialog.tsx";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import { toFilterInfo, toGenericFilter } from "./convertFilterInfo.ts";

export interface LevelFilterDialogProps {
  readonly varnix: VarnixConnection;
  /** What the instances of the level lie below. */
  readonly label: string;
  /** Gives the instances of the level, whatever the keys are. */
  readonly ruleset: Ruleset;
  /**
   * The filter that is in force, to start from; `undefined` starts with none.
   */
  readonly filter: GenericInstanceFilter | undefined;
  /**
   * Gets `undefined` when the dialog is applied without a filter, which the owner can take as
   * clearing it.
   */
  readonly onApply: (filter: GenericInstanceFilter | undefined) => void;
  readonly onClose: () => void;
}

/** Asks which instances of a level people want to see. */
export function LevelFilterDialog({ varnix, label, ruleset, filter, onApply, onClose }: LevelFilterDialogProps) {
  const { translate } = useTreeWidgetTranslation();
  // Kept between renders so that the dialog gets a new source only when the connection, ruleset or
  // label changes.
  const propertiesSource = useCallback(async () => {
    const descriptor = await Presentation.presentation.getContentDescriptor({
      varnix,
      rulesetOrId: ruleset,
      keys: new KeySet(),
      displayType: DefaultContentDisplayTypes.Grid,
    });
    // Without a descriptor there are no properties to offer, so the promise is rejected instead of
    // yielding an empty choice.
    if (!descriptor) throw new Error(`It isn't known what lies below ${label}`);
    return { descriptor };
  }, [varnix, ruleset, label]);
  return (
    <PresentationInstanceFilterDialog
      isOpen
      title={translate("filterDialog.title", { label })}
      varnix={varnix}
      propertiesSource={propertiesSource}
      initialFilter={(descriptor) => filter && toFilterInfo(filter, descriptor)}
      filterResultsCountRenderer={(info) => <MatchCount varnix={varnix} ruleset={ruleset} filter={info} />}
      onApply={(info) => onApply(info && toGenericFilter(info))}
      onClose={onClose}
    />
  );
}

type MatchCountProps = Pick<LevelFilterDialogProps, "varnix" | "ruleset"> & {
  readonly filter: PresentationInstanceFilterInfo;
};

/** Says how many instances the filter leaves. */
function MatchCount({ varnix, ruleset, filter }: MatchCountProps) {
  const { translate } = useTreeWidgetTranslation();
  // Shared by both counts, so they ask about the same instances. It is memoized because the
  // callbacks below depend on it, and a new object in each render would make new callbacks each
  // time.
  const options = useMemo(
    () => ({
      varnix,
      rulesetOrId: ruleset,
      keys: new KeySet(),
      descriptor: { contentFlags: ContentFlags.NoFields },
    }),
    [varnix, ruleset],
  );
  // Doesn't depend on the filter, so its callback stays the same while people edit.
  const { value: total } = useDebouncedAsyncValue(
    useCallback(() => Presentation.presentation.getContentSetSize(options), [options]),
  );
  const { value: found } = useDebouncedAsyncValue(
    useCallback(async () => {
      // The filter must first be turned into a definition, which is asynchronous and needs the
      // connection. Only then can it be added to the descriptor that is counted.
      const instanceFilter = await createInstanceFilterDefinition(filter, varnix);
      const descriptor = { ...options.descriptor, instanceFilter };
      return Presentation.presentation.getContentSetSize({ ...options, descriptor });
    }, [options, varnix, filter]),
  );
  // Shows nothing until both counts are there. The test is for `undefined`, so a filter that
  // matches nothing still reports 0.
  if (total === undefined || found === undefined) return null;
  return translate("filterDialog.matches", { found: formatNumber(found), total: formatNumber(total) });
}
