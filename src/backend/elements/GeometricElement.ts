import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricElementProps } from "#common/element/ElementProps.ts";
import type { ElementGeometryBuilderParams, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { Placement2d, Placement2dProps } from "#common/element/Placement2d.ts";
import type { Placement3d, Placement3dProps } from "#common/element/Placement3d.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { TypeDefinition } from "#common/element/TypeDefinition.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { InstanceRow } from "#native/VarnixNative.ts";
import { Element } from "./Element.ts";
import type { GeometricElement2d } from "./GeometricElement2d.ts";
import type { GeometricElement3d } from "./GeometricElement3d.ts";

type PlacedElementProps = GeometricElementProps & { placement?: Placement2dProps | Placement3dProps };

/** An element that can be seen: it has a place, and geometry in a category. */
export class GeometricElement extends Element {
  static override readonly className: string = "GeometricElement";

  category: Id64String;
  /** Where the element is. The classes below have the kind that fits their dimensions. */
  declare placement: Placement2d | Placement3d;
  typeDefinition?: TypeDefinition;
  /** Only in elements that were loaded with it, or made with it. */
  geom?: GeometryStreamProps;
  elementGeometryBuilderParams?: ElementGeometryBuilderParams;

  constructor(props: GeometricElementProps, varnix: VarnixDb) {
    super(props, varnix);
    this.category = RelatedElement.idFromJson(props.category);
    this.typeDefinition = TypeDefinition.fromJSON(props.typeDefinition);
    this.geom = props.geom;
    this.elementGeometryBuilderParams = props.elementGeometryBuilderParams;
  }

  is2d(): this is GeometricElement2d {
    return false;
  }

  is3d(): this is GeometricElement3d {
    return false;
  }

  /** The box around the element in the coordinates of its model; null without geometry. */
  calculateRange3d(): Range3d {
    return this.placement.calculateRange();
  }

  /** Returns the transform from the element's own coordinates to those of its model. */
  getPlacementTransform(): Transform {
    return this.placement.transform;
  }

  static override deserialize(arg: { readonly row: InstanceRow; readonly varnix: VarnixDb }): GeometricElementProps {
    const props = super.deserialize(arg) as GeometricElementProps;
    props.category = RelatedElement.idFromJson(arg.row.category);
    return props;
  }

  override toJSON(): GeometricElementProps {
    const { category, typeDefinition, geom, elementGeometryBuilderParams } = this;
    const props = super.toJSON() as GeometricElementProps;
    props.category = category;
    if (typeDefinition) props.typeDefinition = typeDefinition;
    if (geom) props.geom = geom;
    if (elementGeometryBuilderParams) props.elementGeometryBuilderParams = elementGeometryBuilderParams;
    return props;
  }

  protected override getToolTipDetails(): string[] {
    return [this.describeInToolTip("Category", this.category)];
  }
}

/** Notices whether an element has moved since it was made from its record. */
export class PlacementMonitor {
  private readonly wasGiven: boolean;
  private readonly initial: readonly number[];

  constructor(props: PlacedElementProps, initial: readonly number[]) {
    this.wasGiven = props.placement !== undefined;
    this.initial = initial;
  }

  /** Whether the placement has to be in the element's record. */
  isNeeded(current: readonly number[]): boolean {
    return this.wasGiven || current.some((value, i) => value !== this.initial[i]);
  }
}
