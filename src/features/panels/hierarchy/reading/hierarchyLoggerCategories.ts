const namespace = "Hierarchies";

/** The categories of the log for trees. */
export const HierarchyLoggerCategory = {
  Queries: `${namespace}.Queries`,
  Performance: `${namespace}.Performance`,
  Provider: `${namespace}.Provider`,
} as const;
