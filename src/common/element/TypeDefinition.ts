import { RelatedElement, type RelatedElementProps } from "./RelatedElement.ts";

/** The element that says of what type a geometric element is. */
export class TypeDefinition extends RelatedElement {
  static override fromJSON(json?: RelatedElementProps | null): TypeDefinition | undefined {
    return json ? new TypeDefinition(json) : undefined;
  }
}
