/** Returns the id of a ruleset that is given itself or by its id. */
export function getRulesetId(ruleset: { readonly id: string } | string): string {
  return typeof ruleset === "string" ? ruleset : ruleset.id;
}
