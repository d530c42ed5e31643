/*
 * Keeps the active classes and narrows them when a property is picked for a rule. People set them
 * directly by id, whereas narrowing is asynchronous and must not overwrite a choice made while it
 * ran. The flag tells callers that narrowing is under way.
 */
import { useState } from "react";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { InstanceFilterPropertyInfo } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { computeClassesByProperty } from "#features/presentation/filter/properties/narrowing.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

export interface UseActiveClassesProps {
  readonly varnix: VarnixConnection;
  readonly availableClasses: readonly ClassInfo[];
  /** Only what they are at first counts. */
  readonly initialActiveClasses?: readonly ClassInfo[] | undefined;
}

const none: readonly ClassInfo[] = [];

/** Holds the classes whose instances people want. None means that they want all. */
export function useActiveClasses({ varnix, availableClasses, initialActiveClasses = none }: UseActiveClassesProps) {
  const [activeClasses, setActiveClasses] = useState(initialActiveClasses);
  const [isFilteringClasses, setFiltering] = useState(false);
  const latest = useLatestRef(activeClasses);

  const filterClassesByProperty = async (property: InstanceFilterPropertyInfo) => {
    // This exact array is remembered, since the check after the wait compares by identity.
    const before = latest.current;
    const candidates = before.length > 0 ? before : availableClasses;
    setFiltering(true);
    try {
      // An empty selection stands for all classes, so narrowing then starts from every available
      // one. If 5 are available and all 5 have the property, nothing is set and the selection
      // stays empty; if 2 have it, those 2 become active.
      const found = await computeClassesByProperty(candidates, property, varnix);
      // People may have chosen others meanwhile.
      if (latest.current === before && found.length < candidates.length) setActiveClasses(found);
    } finally {
      // Runs after a failure too; otherwise the flag would stay set.
      setFiltering(false);
    }
  };
  return {
    activeClasses,
    isFilteringClasses,
    // The result follows the order of the available classes, not of the ids, and ids that aren't
    // available are dropped.
    changeActiveClasses: (classIds: readonly string[]) =>
      setActiveClasses(availableClasses.filter(({ id }) => classIds.includes(id))),
    /** Leaves only the classes whose instances have a property. */
    filterClassesByProperty: (property: InstanceFilterPropertyInfo) =>
      void filterClassesByProperty(property).catch(UnexpectedErrors.handle),
  };
}
