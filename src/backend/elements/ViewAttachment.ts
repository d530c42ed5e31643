import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricElement2dProps } from "#common/element/ElementProps.ts";
import { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
import { GraphicalElement2d } from "./GeometricElement2d.ts";

export interface ViewAttachmentProps extends GeometricElement2dProps {
  view?: RelatedElementProps;
}

/** A view that is placed on a sheet. Its scale, priority and clip stand in its JSON properties. */
export class ViewAttachment extends GraphicalElement2d {
  static override readonly className: string = "ViewAttachment";
  view: RelatedElement;

  constructor(props: ViewAttachmentProps, varnix: VarnixDb) {
    super(props, varnix);
    this.view = RelatedElement.fromJSON(props.view) ?? RelatedElement.none;
  }

  override toJSON(): ViewAttachmentProps {
    return { ...super.toJSON(), view: this.view };
  }
}
