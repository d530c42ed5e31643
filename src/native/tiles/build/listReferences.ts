import { completeLook, type PartReference, type StreamContent } from "#native/tiles/bodies/Body.ts";
import { multiplyMatrices } from "#native/tiles/shapes/Shape.ts";

/** Lists the parts that an element shows, also the symbols that fill areas of these parts. */
export function listReferences(
  references: readonly PartReference[],
  findPart: (part: string) => StreamContent | undefined,
): readonly PartReference[] {
  return references.flatMap((reference) => {
    const symbols = findPart(reference.part)?.parts.filter(({ isSymbol }) => isSymbol) ?? [];
    if (symbols.length === 0) return reference;
    const placed = symbols.map(({ part, look, matrix }) => ({
      part,
      look: completeLook(look, reference.look),
      matrix: multiplyMatrices(reference.matrix, matrix),
    }));
    return [reference, ...placed];
  });
}
