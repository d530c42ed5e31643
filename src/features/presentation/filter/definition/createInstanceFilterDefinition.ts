/*
 * Builds the definition that requests carry: an expression, the class to select, and the paths to
 * related instances. The filter is first made generic, which yields its rules, the classes of its
 * properties and its related instances, and each of these supplies one part of the definition. The
 * used classes are then added to the expression as a further restriction.
 */
import type { InstanceFilterDefinition } from "#common/presentation/InstanceFilterDefinition.ts";
import {
  PresentationInstanceFilter,
  type PresentationInstanceFilterInfo,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getVarnixMetadataProvider } from "./EntoMetadataProvider.ts";
import { createComparisonExpression, createFilterClassExpression, wrap } from "./writeFilterExpression.ts";

/** Makes what requests say of the instances that people want. */
export async function createInstanceFilterDefinition(
  { filter, usedClasses }: PresentationInstanceFilterInfo,
  varnix: VarnixConnection,
): Promise<InstanceFilterDefinition> {
  const isOfUsedClass = createFilterClassExpression(usedClasses.map(({ name }) => name));
  // Without a filter only the classes restrict the result; without classes either, the expression
  // is "TRUE".
  if (!filter) return { expression: isOfUsedClass, selectClassName: "" };
  const definition = await createInstanceFilterDefinitionBase(filter, varnix);
  if (usedClasses.length === 0) return definition;
  // The brackets keep an "OR" in the filter together, so that the class restriction applies to all
  // of its operands.
  return { ...definition, expression: `${wrap(definition.expression)} AND ${isOfUsedClass}` };
}

export async function createInstanceFilterDefinitionBase(
  filter: PresentationInstanceFilter,
  varnix: VarnixConnection,
): Promise<InstanceFilterDefinition> {
  const { rules, propertyClassNames, relatedInstances } = PresentationInstanceFilter.toGenericInstanceFilter(filter);
  return {
    expression: createComparisonExpression(rules),
    selectClassName: await findBaseExpressionClassName(varnix, propertyClassNames),
    relatedInstances: relatedInstances.map(({ path, alias }) => ({
      pathFromSelectToPropertyClass: path.map(({ relationshipClassName, ...step }) => ({
        ...step,
        relationshipName: relationshipClassName,
      })),
      alias,
    })),
  };
}

/** Returns the class that derives from most of the others, beginning with the first. */
export async function findBaseExpressionClassName(
  varnix: VarnixConnection,
  propertyClassNames: readonly string[],
): Promise<string> {
  const [first, ...others] = propertyClassNames;
  // With a single class there is nothing to compare, so the metadata isn't read.
  if (others.length === 0) return first;
  const provider = getVarnixMetadataProvider(varnix);
  let current = await provider.getEntoClassInfo(first);
  if (!current) return first;
  for (const name of others) {
    const info = await provider.getEntoClassInfo(name);
    // Only steps down: Element, Pump, Element ends at Pump, and a class that is unknown or doesn't
    // derive from the current one is passed over. The classes are looked up in turn because each
    // is compared with the result so far.
    if (info?.isDerivedFrom(current)) current = info;
  }
  return current.name;
}
