import { type Ref, useEffect, useImperativeHandle } from "react";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import {
  PresentationInstanceFilter,
  type PresentationInstanceFilterInfo,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { filterRuleValidator } from "#features/presentation/filter/properties/filterRuleValidator.ts";
import type { Key } from "#features/presentation/keys/Key.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import {
  isPropertyFilterBuilderRuleGroup,
  type PropertyFilterBuilderRuleGroup,
} from "#ui/property/filter/PropertyFilterBuilderState.ts";
import { usePropertyFilterBuilder } from "#ui/property/filter/usePropertyFilterBuilder.ts";
import { InstanceFilterBuilder } from "./InstanceFilterBuilder.tsx";
import { usePresentationInstanceFilteringProps } from "./usePresentationInstanceFilteringProps.tsx";

export interface PresentationInstanceFilterBuilderHandle {
  /** Returns whether all rules are right. What is wrong is then shown beside them. */
  checkRules(): boolean;
}

export interface PresentationInstanceFilterBuilderProps {
  readonly varnix: VarnixConnection;
  readonly descriptor: Descriptor;
  /** What the descriptor was made for. */
  readonly descriptorInputKeys?: readonly Key[] | undefined;
  /** Called with nothing while a rule lacks something, and when nothing is asked for. */
  readonly onInstanceFilterChanged: (filter: PresentationInstanceFilterInfo | undefined) => void;
  /** Only the first value is used. */
  readonly initialFilter?: PresentationInstanceFilterInfo | undefined;
  readonly ref?: Ref<PresentationInstanceFilterBuilderHandle>;
}

/** Lets people say which instances they want to see: by kinds of things, and by rules about their properties. */
export function PresentationInstanceFilterBuilder({
  varnix,
  descriptor,
  descriptorInputKeys,
  onInstanceFilterChanged,
  initialFilter,
  ref,
}: PresentationInstanceFilterBuilderProps) {
  const { rootGroup, actions, buildFilter } = usePropertyFilterBuilder({
    initialFilter:
      initialFilter?.filter && PresentationInstanceFilter.toComponentsPropertyFilter(descriptor, initialFilter.filter),
    ruleValidator: filterRuleValidator,
  });
  const filteringProps = usePresentationInstanceFilteringProps(descriptor, varnix, initialFilter?.usedClasses);
  const { selectedClasses } = filteringProps;

  useEffect(() => {
    const filter = buildFilter({ ignoreErrors: true });
    if (filter) {
      const converted = PresentationInstanceFilter.fromComponentsPropertyFilter(descriptor, filter);
      onInstanceFilterChanged({ filter: converted, usedClasses: selectedClasses });
    } else {
      // Kinds of things are a filter by themselves, unless people are about to make a rule.
      const hasOnlyClasses = selectedClasses.length > 0 && isUntouched(rootGroup);
      onInstanceFilterChanged(hasOnlyClasses ? { usedClasses: selectedClasses } : undefined);
    }
  }, [descriptor, buildFilter, rootGroup, selectedClasses, onInstanceFilterChanged]);

  useImperativeHandle(ref, () => ({
    checkRules: () => buildFilter() !== undefined || isUntouched(rootGroup),
  }));
  return (
    <InstanceFilterBuilder
      {...filteringProps}
      onSelectedClassesChanged={(classIds) => {
        filteringProps.onSelectedClassesChanged(classIds);
        // Rules about properties of other classes would find nothing.
        actions.removeAllItems();
      }}
      rootGroup={rootGroup}
      actions={actions}
      varnix={varnix}
      descriptor={descriptor}
      descriptorInputKeys={descriptorInputKeys}
    />
  );
}

/** Whether no rule has a property yet. */
function isUntouched({ items }: PropertyFilterBuilderRuleGroup): boolean {
  return items.every((item) => (isPropertyFilterBuilderRuleGroup(item) ? isUntouched(item) : !item.property));
}
