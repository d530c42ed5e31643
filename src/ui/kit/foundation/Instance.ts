import { useEffect, useMemo } from "react";

/** Takes the operations of a component, so that its owner can call them. */
export class Instance {
  [operation: string]: unknown;
}

/** Makes an instance to hand to one component. */
export function useInstance(): Instance {
  return useMemo(() => new Instance(), []);
}

/** Puts operations on an instance as long as the component is there. Keep `properties` the same between renders. */
export function useSynchronizeInstance(
  instance: Instance | undefined,
  properties: Readonly<Record<string, unknown>>,
): void {
  useEffect(() => {
    if (!(instance instanceof Instance)) return;
    Object.assign(instance, properties);
    return () => {
      for (const name of Object.keys(properties)) delete instance[name];
    };
  }, [instance, properties]);
}
