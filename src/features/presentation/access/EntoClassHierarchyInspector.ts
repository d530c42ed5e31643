import { LRUMap } from "#core/collections/LRUCache.ts";
import type { EntoSchemaProvider } from "./EntoSchemaProvider.ts";
import { getClass } from "./getClass.ts";

export interface EntoClassHierarchyInspector {
  /** Whether a class is the other one or derives from it. Both are full names, "Schema.Class" or "Schema:Class". */
  classDerivesFrom(derivedClassFullName: string, candidateBaseClassFullName: string): boolean | Promise<boolean>;
}

export interface CachingEntoClassHierarchyInspectorProps {
  readonly schemaProvider: EntoSchemaProvider;
  /** How many results are kept. */
  readonly cacheSize?: number;
}

/** Keeps the latest results, so that these come at once. A request that fails is sent again. */
export function createCachingEntoClassHierarchyInspector({
  schemaProvider,
  cacheSize = 0,
}: CachingEntoClassHierarchyInspectorProps): EntoClassHierarchyInspector {
  const answers = new LRUMap<string, boolean | Promise<boolean>>(cacheSize);

  const ask = async (key: string, names: readonly [derived: string, base: string]): Promise<boolean> => {
    try {
      const [derivedClass, baseClass] = await Promise.all(names.map((name) => getClass(schemaProvider, name)));
      const answer = await derivedClass.is(baseClass);
      answers.set(key, answer);
      return answer;
    } catch (error) {
      answers.delete(key);
      throw error;
    }
  };

  return {
    classDerivesFrom(derived, base) {
      const key = `${derived}/${base}`;
      const known = answers.get(key);
      if (known !== undefined) return known;
      const asked = ask(key, [derived, base]);
      answers.set(key, asked);
      return asked;
    },
  };
}
