/** One unit or constant that a definition names. */
export interface DefinitionTerm {
  /** As the definition writes it: a name, or one qualified by a schema or its alias. */
  readonly name: string;
  exponent: number;
  readonly constant: boolean;
}

const word = String.raw`[A-Za-z_]\w*(?:[.:][A-Za-z_]\w*)?`;
const exponent = String.raw`(?:\((-?\d+(?:\.\d+)?)\))?`;
const term = new RegExp(String.raw`^\s*(?:(${word})|\[(${word})\])${exponent}\s*$`);

/**
 * Reads the definition of a unit, "[KILO]*KG*M*S(-2)": factors with an exponent each, constants in brackets.
 * A name that comes twice is one term with the sum of the exponents.
 */
export function parseDefinition(definition: string): Map<string, DefinitionTerm> {
  const terms = new Map<string, DefinitionTerm>();
  for (const text of definition.split("*")) {
    const match = term.exec(text);
    if (match === null) throw new Error("Invalid definition expression.");
    const [, unit, constant, power = "1"] = match;
    const name = unit ?? constant;
    const known = terms.get(name);
    if (known !== undefined) known.exponent += Number(power);
    else terms.set(name, { name, exponent: Number(power), constant: constant !== undefined });
  }
  return terms;
}
