/** What a pick in a view selects. */
export type SelectionScope =
  | { readonly id: "category" | "model" }
  | {
      /** The element itself, or the functional elements that it is built for. */
      readonly id: "element" | "functional";
      /** How many steps up the element is that is selected instead, as far as there are any; -1 for the topmost. */
      readonly ancestorLevel?: number;
    };

/** A scope as it is, or just its id. */
export type SelectionScopeProps = SelectionScope | SelectionScope["id"];

const scopes: ReadonlyMap<string, SelectionScope> = new Map<string, SelectionScope>([
  ["element", { id: "element" }],
  ["assembly", { id: "element", ancestorLevel: 1 }],
  ["top-assembly", { id: "element", ancestorLevel: -1 }],
  ["category", { id: "category" }],
  ["model", { id: "model" }],
  ["functional-element", { id: "functional" }],
  ["functional-assembly", { id: "functional", ancestorLevel: 1 }],
  ["functional-top-assembly", { id: "functional", ancestorLevel: -1 }],
]);

/** Finds the scope that people have chosen by its name, such as "top-assembly". */
export function mapPresentationFrontendSelectionScopeToUnifiedSelectionScope(
  scope: string | { readonly id: string },
): SelectionScope {
  const id = typeof scope === "string" ? scope : scope.id;
  const found = scopes.get(id);
  if (!found) throw new Error(`Unknown selection scope: "${id}"`);
  return found;
}
