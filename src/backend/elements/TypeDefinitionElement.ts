/*
 * Defines elements that hold what all elements of one type share, with a class each for types of
 * spatial locations and of 2d graphics. The base class turns the recipe in a record into a
 * reference object, and the two subclasses add codes that are scoped to a definition model.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { DefinitionElement, type DefinitionElementProps } from "./DefinitionElement.ts";

export interface TypeDefinitionElementProps extends DefinitionElementProps {
  recipe?: RelatedElementProps;
}

/** What all elements of one type have in common. */
export class TypeDefinitionElement extends DefinitionElement {
  static override readonly className: string = "TypeDefinitionElement";
  /** Says how to make new elements of the type. */
  recipe?: RelatedElement;

  constructor(props: TypeDefinitionElementProps, varnix: VarnixDb) {
    super(props, varnix);
    // Assigned after `super`, so that the setup of the field itself can't overwrite it.
    this.recipe = RelatedElement.fromJSON(props.recipe);
  }
}

export class SpatialLocationType extends TypeDefinitionElement {
  static override readonly className: string = "SpatialLocationType";

  /**
   * Each subclass has its own code spec, so a location type and a graphical type can share a name
   * within one definition model.
   */
  static createCode(varnix: VarnixDb, definitionModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.spatialLocationType, definitionModelId, codeValue);
  }
}

export class GraphicalType2d extends TypeDefinitionElement {
  static override readonly className: string = "GraphicalType2d";

  static createCode(varnix: VarnixDb, definitionModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.graphicalType2d, definitionModelId, codeValue);
  }
}
