/** Which schemas of a model a fragment of its view shall hold. */
export interface SchemaSelection {
  /** Names of schemas in any case; what they refer to comes with them. */
  readonly wanted: readonly string[] | "all";
  /** Schemas that the asker has already, together with all that they refer to: they are left out. */
  readonly known: readonly string[];
}

/** Returns the statement that reads a fragment. Without any wanted schema it returns the state of the schemas alone. */
export function createFragmentPragma({ wanted, known }: SchemaSelection): string {
  const args = [...(wanted === "all" ? ["*"] : wanted), ...known.map((name) => `-${name}`)];
  const list = args.map((arg) => `'${arg.replaceAll("'", "''")}'`).join();
  return `PRAGMA schema_view_fragment${list && `(${list})`}`;
}

/** Reads the arguments of the statement that `createFragmentPragma` wrote. */
export function parseFragmentArgs(args: readonly string[]): SchemaSelection {
  const wanted = args.filter((arg) => !arg.startsWith("-"));
  const known = args.filter((arg) => arg.startsWith("-")).map((arg) => arg.slice(1));
  return { wanted: wanted.includes("*") ? "all" : wanted, known };
}
