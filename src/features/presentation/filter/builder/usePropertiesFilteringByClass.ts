/*
 * Reduces the available properties to those that fit the active classes, computing this
 * asynchronously in an effect. Until the first result arrives the full list is returned, and
 * during later runs the previous result remains, with the flag set.
 */
import { useEffect, useMemo, useState } from "react";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { InstanceFilterPropertyInfo } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { computePropertiesByClasses } from "#features/presentation/filter/properties/narrowing.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";

export interface UsePropertiesFilteringByClassProps {
  readonly varnix: VarnixConnection;
  readonly availableProperties: readonly InstanceFilterPropertyInfo[];
  readonly activeClasses: readonly ClassInfo[];
}

/** Returns the properties that instances of the active classes have; all of them when no class is active. */
export function usePropertiesFilteringByClass({
  varnix,
  availableProperties,
  activeClasses,
}: UsePropertiesFilteringByClassProps): {
  readonly properties: readonly PropertyDescription[];
  readonly isFilteringProperties: boolean;
} {
  const [filtered, setFiltered] = useState<readonly InstanceFilterPropertyInfo[]>();
  const [isFilteringProperties, setFiltering] = useState(false);
  useEffect(() => {
    if (activeClasses.length === 0) {
      // Dropping the old result brings back the full list at once, with nothing to compute.
      setFiltered(undefined);
      return setFiltering(false);
    }
    let isWanted = true;
    setFiltering(true);
    // The handler for failures sits in the first `then`, so once it returns, the second one still
    // clears the flag.
    computePropertiesByClasses(availableProperties, activeClasses, varnix)
      .then((found) => isWanted && setFiltered(found), UnexpectedErrors.handle)
      .then(() => isWanted && setFiltering(false));
    return () => {
      // Runs when an input changes or the component unmounts. A late result of the old run then
      // neither replaces newer properties nor clears the flag that the new run has set.
      isWanted = false;
    };
  }, [varnix, availableProperties, activeClasses]);
  const infos = filtered ?? availableProperties;
  // Keeps the array the same between renders as long as the infos are the same.
  const properties = useMemo(() => infos.map(({ propertyDescription }) => propertyDescription), [infos]);
  return { properties, isFilteringProperties };
}
