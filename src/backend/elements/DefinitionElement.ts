import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { ElementGeometryBuilderParams, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { LineStyleInfo, LineStyleModifier } from "#common/symbology/LineStyle.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { InformationContentElement } from "./InformationReferenceElement.ts";

export interface DefinitionElementProps extends ElementProps {
  /** Not to be listed for people. */
  isPrivate?: boolean;
}

/** Something that other elements use: a style, a category, a type. */
export class DefinitionElement extends InformationContentElement {
  static override readonly className: string = "DefinitionElement";
  declare isPrivate?: boolean;
}

export class DefinitionSet extends DefinitionElement {
  static override readonly className: string = "DefinitionSet";
}

/** Contains definitions of its own, in a model that details it. */
export class DefinitionContainer extends DefinitionSet {
  static override readonly className: string = "DefinitionContainer";
}

/** Lays out what elements of a type consist of, in a model that details it. */
export class RecipeDefinitionElement extends DefinitionElement {
  static override readonly className: string = "RecipeDefinitionElement";
}

/** Puts definitions together that lie anywhere. */
export class DefinitionGroup extends DefinitionSet {
  static override readonly className: string = "DefinitionGroup";

  /** A new group that isn't written yet. */
  static create(varnix: VarnixDb, definitionModelId: Id64String, code: Code, isPrivate?: boolean): DefinitionGroup {
    const props: DefinitionElementProps = {
      classFullName: this.classFullName,
      model: definitionModelId,
      code,
      isPrivate,
    };
    return new this(props, varnix);
  }
}

/** How a part of what is in a category looks. */
export class SubCategory extends DefinitionElement {
  static override readonly className: string = "SubCategory";

  /** Whether this is the one that its category has from the start. */
  get isDefaultSubCategory(): boolean {
    return this.parent !== undefined && this.id === defaultSubCategoryId(this.parent.id);
  }
}

export interface GeometryPartProps extends DefinitionElementProps {
  geom?: GeometryStreamProps;
  elementGeometryBuilderParams?: ElementGeometryBuilderParams;
  /** The box around the geometry, in the part's own coordinates. */
  bbox?: Range3dProps;
}

/** Geometry that several elements share. */
export class GeometryPart extends DefinitionElement {
  static override readonly className: string = "GeometryPart";
  /** Only in parts that were loaded with it, or made with it. */
  geom?: GeometryStreamProps;
  elementGeometryBuilderParams?: ElementGeometryBuilderParams;
  bbox: Range3d;

  constructor(props: GeometryPartProps, varnix: VarnixDb) {
    super(props, varnix);
    this.geom = props.geom;
    this.elementGeometryBuilderParams = props.elementGeometryBuilderParams;
    this.bbox = Range3d.fromJSON(props.bbox);
  }

  override toJSON(): GeometryPartProps {
    const { geom, elementGeometryBuilderParams, bbox } = this;
    const props: GeometryPartProps = super.toJSON();
    if (geom) props.geom = geom;
    if (elementGeometryBuilderParams) props.elementGeometryBuilderParams = elementGeometryBuilderParams;
    if (!bbox.isNull) props.bbox = bbox.toJSON();
    return props;
  }
}

export class LineStyle extends DefinitionElement {
  static override readonly className: string = "LineStyle";
  /** How geometry names its line style; in pages, `LineStyle` has nothing else. */
  static readonly Info = LineStyleInfo;
  static readonly Modifier = LineStyleModifier;

  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.lineStyle, scopeModelId, codeValue);
  }
}

/** What things are made of. */
export class PhysicalMaterial extends DefinitionElement {
  static override readonly className: string = "PhysicalMaterial";
}

/** What a view shows and how, apart from its place. */
export class DisplayStyle extends DefinitionElement {
  static override readonly className: string = "DisplayStyle";
}

export class DisplayStyle2d extends DisplayStyle {
  static override readonly className: string = "DisplayStyle2d";
}

export class DisplayStyle3d extends DisplayStyle {
  static override readonly className: string = "DisplayStyle3d";
}
