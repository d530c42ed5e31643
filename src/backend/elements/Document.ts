import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { InformationContentElement } from "./InformationReferenceElement.ts";

/** Something to be read or printed. A model of its own has the content. */
export class Document extends InformationContentElement {
  static override readonly className: string = "Document";
}

export class Drawing extends Document {
  static override readonly className: string = "Drawing";
  /** How many metres of the world are one metre of the drawing. */
  declare scaleFactor?: number;
}

export interface SheetTemplateProps extends ElementProps {
  /** Metres. */
  width?: number;
  height?: number;
  border?: Id64String;
}

/** What several sheets have in common. */
export class SheetTemplate extends Document {
  static override readonly className: string = "SheetTemplate";
  width?: number;
  height?: number;
  /** The element that draws the border. */
  border?: Id64String;

  constructor(props: SheetTemplateProps, varnix: VarnixDb) {
    super(props, varnix);
    this.width = props.width;
    this.height = props.height;
    if (props.border !== undefined) this.border = RelatedElement.idFromJson(props.border);
  }
}
