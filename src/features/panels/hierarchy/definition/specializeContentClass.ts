import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";

export interface SpecializeContentClassProps {
  readonly classHierarchyInspector: EntoClassHierarchyInspector;
  readonly contentClassName: string;
  /** The classes whose instances are wanted; all of the content when there are none. */
  readonly filterClassNames?: readonly string[];
}

/** Returns the classes whose instances are left of a content; none when it has no instances that are wanted. */
export async function specializeContentClass({
  classHierarchyInspector,
  contentClassName,
  filterClassNames = [],
}: SpecializeContentClassProps): Promise<string[]> {
  if (filterClassNames.length === 0) return [contentClassName];
  const specialized: string[] = [];
  for (const name of filterClassNames) {
    if (await classHierarchyInspector.classDerivesFrom(contentClassName, name)) return [contentClassName];
    if (await classHierarchyInspector.classDerivesFrom(name, contentClassName)) specialized.push(name);
  }
  return specialized;
}
