import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ChannelRootAspectProps, ElementAspectProps } from "#common/element/ElementAspectProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Entity } from "./Entity.ts";
import { ElementOwnsChannelRootAspect } from "./navigationValues.ts";

/** More about an element, owned by it. */
export class ElementAspect extends Entity {
  static override readonly className: string = "ElementAspect";
  element: RelatedElement;

  constructor(props: ElementAspectProps, varnix: VarnixDb) {
    super(props, varnix);
    this.element = new RelatedElement(props.element);
  }

  override toJSON(): ElementAspectProps {
    return super.toJSON() as ElementAspectProps;
  }
}

/** An element has one of each class at most. */
export class ElementUniqueAspect extends ElementAspect {
  static override readonly className: string = "ElementUniqueAspect";
}

export class ElementMultiAspect extends ElementAspect {
  static override readonly className: string = "ElementMultiAspect";
}

/** Makes its element the root of a channel: what is below belongs to one application. */
export class ChannelRootAspect extends ElementUniqueAspect {
  static override readonly className: string = "ChannelRootAspect";
  /** The name of the channel. */
  declare owner: string;

  /** Makes a root without a look at other channels. `makeChannelRoot` of a model's channels is safer. */
  static insert(varnix: VarnixDb, ownerId: Id64String, channelName: string): Id64String {
    const props: ChannelRootAspectProps = {
      classFullName: this.classFullName,
      element: new ElementOwnsChannelRootAspect(ownerId),
      owner: channelName,
    };
    return varnix.implicitTxn.insertAspect(props);
  }
}
