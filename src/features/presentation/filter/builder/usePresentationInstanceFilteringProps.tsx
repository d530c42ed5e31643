/*
 * Gathers what the filter editor needs from a descriptor and lets two choices narrow each other.
 * Picking a property for a rule reduces the active classes to those that have it; a change of
 * active classes in turn reduces the properties on offer. Both reductions are asynchronous, and
 * either one sets the disabled flag. The full lists are derived from the descriptor alone and
 * memoized, because the effect that narrows properties restarts whenever its input arrays change
 * identity.
 */
import { type ReactNode, useCallback, useMemo } from "react";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { assert } from "#core/assert.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import {
  createInstanceFilterPropertyInfos,
  type InstanceFilterPropertyInfo,
} from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { PresentationInstanceFilterProperty } from "./PresentationInstanceFilterProperty.tsx";
import { useActiveClasses } from "./useActiveClasses.ts";
import { usePropertiesFilteringByClass } from "./usePropertiesFilteringByClass.ts";

/** What a builder of filters offers. */
export interface PresentationInstanceFilteringProps {
  readonly properties: readonly PropertyDescription[];
  /**
   * The full choice, which narrowing leaves alone; the narrowed part is in `selectedClasses`.
   */
  readonly classes: readonly ClassInfo[];
  readonly selectedClasses: readonly ClassInfo[];
  /**
   * Takes the `name` of a property description, not its label.
   */
  readonly propertyRenderer: (name: string) => ReactNode;
  readonly onRulePropertySelected: (property: PropertyDescription) => void;
  readonly onSelectedClassesChanged: (classIds: readonly string[]) => void;
  /** Whether it is being found out what goes with what people have chosen. */
  readonly isDisabled: boolean;
}

/** Narrows the properties by the chosen classes, and the classes by the chosen properties. */
export function usePresentationInstanceFilteringProps(
  descriptor: Descriptor,
  varnix: VarnixConnection,
  initialActiveClasses?: readonly ClassInfo[],
): PresentationInstanceFilteringProps {
  const { propertyInfos, propertyRenderer } = useInstanceFilterPropertyInfos({ descriptor });
  const classes = usePropertyClasses({ descriptor });
  // Has to come before the narrowing of properties, which takes the active classes as input.
  const { activeClasses, changeActiveClasses, isFilteringClasses, filterClassesByProperty } = useActiveClasses({
    varnix,
    availableClasses: classes,
    initialActiveClasses,
  });
  const { properties, isFilteringProperties } = usePropertiesFilteringByClass({
    varnix,
    availableProperties: propertyInfos,
    activeClasses,
  });
  return {
    properties,
    classes,
    selectedClasses: activeClasses,
    propertyRenderer,
    onRulePropertySelected({ name }) {
      // Descriptions carry no class information, so the full info is found by name. It is sought
      // among all properties, not just the narrowed ones, and an unknown name is ignored.
      const info = propertyInfos.find(({ propertyDescription }) => propertyDescription.name === name);
      if (info) filterClassesByProperty(info);
    },
    onSelectedClassesChanged: changeActiveClasses,
    isDisabled: isFilteringClasses || isFilteringProperties,
  };
}

/** Returns the classes that the content of a descriptor comes from, each once. */
export function usePropertyClasses({ descriptor }: { readonly descriptor: Descriptor }): readonly ClassInfo[] {
  // A map keyed by id removes duplicates: for the ids 1, 2, 1 it yields two classes in the order
  // 1, 2, where the entry for 1 is the later object.
  return useMemo(
    () => [
      ...new Map(descriptor.selectClasses.map(({ selectClassInfo }) => [selectClassInfo.id, selectClassInfo])).values(),
    ],
    [descriptor],
  );
}

export function useInstanceFilterPropertyInfos({ descriptor }: { readonly descriptor: Descriptor }): {
  readonly propertyInfos: readonly InstanceFilterPropertyInfo[];
  readonly propertyRenderer: (name: string) => ReactNode;
} {
  const propertyInfos = useMemo(() => createInstanceFilterPropertyInfos(descriptor), [descriptor]);
  const propertyRenderer = useCallback(
    (name: string) => {
      // Searches the unnarrowed list, so a rule can still show its property after the active
      // classes have ruled that property out.
      const info = propertyInfos.find(({ propertyDescription }) => propertyDescription.name === name);
      assert(info, `There is no property ${name} to filter by`);
      const { propertyDescription, className, categoryLabel } = info;
      return (
        <PresentationInstanceFilterProperty
          propertyDescription={propertyDescription}
          fullClassName={className}
          categoryLabel={categoryLabel}
        />
      );
    },
    [propertyInfos],
  );
  return { propertyInfos, propertyRenderer };
}
