import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Entity } from "#backend/elements/Entity.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import type { InstanceRow } from "#native/VarnixNative.ts";

export interface OnBulkModelEventsArg {
  readonly varnix: VarnixDb;
  /** Models that are gone. */
  readonly deletedModelIds?: readonly Id64String[];
  /** Elements that are gone, by the models that held them. */
  readonly deletedElementsByModel?: readonly {
    readonly id: Id64String;
    readonly elementIds: readonly Id64String[];
  }[];
}

export interface OnModelIdArg {
  readonly varnix: VarnixDb;
  readonly id: Id64String;
}

export interface OnElementInModelArg extends OnModelIdArg {
  readonly elementId: Id64String;
}

/** Holds elements, and so details the one element whose id it has. */
export class Model extends Entity {
  static override readonly className: string = "Model";

  modeledElement: RelatedElement;
  /** The code of the modeled element. */
  name: string;
  /** The model that holds the modeled element. */
  parentModel?: Id64String;
  /** Not to be listed for people. */
  isPrivate: boolean;
  /** Holds what is to be copied, and is not part of the world itself. */
  isTemplate: boolean;
  jsonProperties: { [name: string]: unknown };

  constructor(props: ModelProps, varnix: VarnixDb) {
    super(props, varnix);
    if (!props.modeledElement) throw new VarnixError(VarnixStatus.BadArg, "A model needs an element that it details");
    this.modeledElement = new RelatedElement(props.modeledElement);
    this.name = props.name || "";
    this.parentModel = props.parentModel;
    this.isPrivate = JsonUtils.asBool(props.isPrivate);
    this.isTemplate = JsonUtils.asBool(props.isTemplate);
    this.jsonProperties = props.jsonProperties ? structuredClone(props.jsonProperties) : {};
  }

  static override deserialize(arg: { readonly row: InstanceRow; readonly varnix: VarnixDb }): ModelProps {
    const props = super.deserialize(arg) as ModelProps;
    const element = arg.varnix.elements.tryGetElementProps(props.modeledElement.id);
    const parentModel = RelatedElement.fromJSON(arg.row.parentModel as RelatedElement | undefined);
    delete props.parentModel;
    if (!element) return props;
    props.name = JsonUtils.asString(element.code.value);
    props.parentModel = parentModel?.id ?? element.model;
    return props;
  }

  override toJSON(): ModelProps {
    const props = super.toJSON() as ModelProps;
    props.name = this.name;
    return props;
  }

  static get hasDeleteHooks(): boolean {
    const hooks = ["onDeleteElement", "onDeletedElement"] as const;
    return hooks.some((name) => this[name] !== Model[name]);
  }

  /** Called once instances are gone, with all that one delete removed from models of this class. */
  static onBulkModelEvents({ varnix, deletedModelIds, deletedElementsByModel }: OnBulkModelEventsArg): void {
    for (const id of deletedModelIds ?? []) this.onDeleted({ varnix, id });
    for (const { id, elementIds } of deletedElementsByModel ?? [])
      for (const elementId of elementIds) {
        this.onDeleteElement({ varnix, id, elementId });
        this.onDeletedElement({ varnix, id, elementId });
      }
  }

  static onDeleted(_arg: OnModelIdArg): void {}
  static onDeleteElement(_arg: OnElementInModelArg): void {}
  static onDeletedElement(_arg: OnElementInModelArg): void {}
}
