import type { CodeProps } from "#common/element/Code.ts";
import type { ElementLoadProps } from "#common/element/ElementProps.ts";

/** The texts, besides its id, that name an element in caches. Codes without a value name none. */
export function aliasesOf({ federationGuid, code }: Pick<ElementLoadProps, "federationGuid" | "code">): string[] {
  const aliases: string[] = [];
  if (federationGuid) aliases.push(federationGuid.toLowerCase());
  if (code?.value) aliases.push(aliasOfCode(code));
  return aliases;
}

function aliasOfCode({ spec, scope, value }: CodeProps): string {
  return `${spec} ${scope} ${value}`;
}
