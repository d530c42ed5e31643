import { inspect } from "node:util";
import type { DependencyArg, DomainClass } from "#backend/db/classes/BehaviorClass.ts";
import type { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { derivesFrom } from "#backend/state/derivesFrom.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { escapeHtml } from "#core/escapeHtml.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { DeletedElement, ElementInsertOptions, InstanceRow } from "#native/VarnixNative.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Entity } from "./Entity.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

export interface OnElementInsertArg {
  readonly varnix: VarnixDb;
  readonly props: ElementProps;
  readonly options: ElementInsertOptions;
}

export interface OnElementUpdateArg {
  readonly varnix: VarnixDb;
  readonly props: Partial<ElementProps>;
  readonly id: Id64String;
  /** The model that holds the element before the update. */
  readonly model: Id64String;
}

export interface OnElementWrittenArg {
  readonly varnix: VarnixDb;
  /** For an update, only what changes. */
  readonly props: Partial<ElementProps>;
  readonly id: Id64String;
}

export interface OnElementsDeletedArg {
  readonly varnix: VarnixDb;
  readonly elements: readonly DeletedElement[];
}

export interface OnElementIdArg {
  readonly varnix: VarnixDb;
  readonly id: Id64String;
  readonly model: Id64String;
  /** Empty when the element had none. */
  readonly federationGuid: GuidString;
}

export interface OnSubModelInsertArg {
  readonly varnix: VarnixDb;
  readonly subModelProps: ModelProps;
}

export interface OnSubModelIdArg {
  readonly varnix: VarnixDb;
  readonly subModelId: Id64String;
}

/** The smallest thing in a model that people can name, find and refer to. */
export class Element extends Entity {
  static override readonly className: string = "Element";
  protected static override readonly customHandled: readonly string[] = [
    "code",
    "codeValue",
    "codeSpec",
    "codeScope",
    "model",
    "parent",
    "federationGuid",
  ];
  /** The classes that models of details may be of; without them, any. See `subModelClasses.ts`. */
  static allowedSubModelClasses: readonly DomainClass[] | undefined;

  code: Code;
  /** The model that holds the element. */
  model: Id64String;
  parent?: RelatedElement;
  federationGuid?: GuidString;
  /** An empty label is one too. */
  userLabel?: string;
  jsonProperties: { [name: string]: unknown };
  /** What the file has, as far as this object knows. */
  #stored: Readonly<ElementProps>;

  constructor(props: ElementProps, varnix: VarnixDb) {
    super(props, varnix);
    this.#stored = props;
    this.code = Code.fromJSON(props.code);
    this.model = RelatedElement.idFromJson(props.model);
    this.parent = RelatedElement.fromJSON(props.parent);
    this.federationGuid = props.federationGuid;
    this.userLabel = props.userLabel;
    this.jsonProperties = props.jsonProperties ? structuredClone(props.jsonProperties) : {};
  }

  /** An object of the class that this is called on. */
  static fromJSON<T extends Element>(
    this: new (
      props: ElementProps,
      varnix: VarnixDb,
    ) => T,
    props: ElementProps,
    varnix: VarnixDb,
  ): T {
    return new this(props, varnix);
  }

  /** The code of an element in one of the schemes that every model has. */
  protected static makeCode(varnix: VarnixDb, spec: FundoCodeSpec, scope: Id64String, value: string): Code {
    return new Code({ spec: varnix.codeSpecs.getByName(spec).id, scope, value });
  }

  // Records and rows

  static override deserialize(arg: { readonly row: InstanceRow; readonly varnix: VarnixDb }): ElementProps {
    const { codeValue, codeSpec, codeScope, model, parent, federationGuid } = arg.row as ElementRow;
    const props = super.deserialize(arg) as ElementProps;
    props.code = { spec: codeSpec?.id ?? Id64.invalid, scope: codeScope?.id ?? Id64.invalid, value: codeValue ?? "" };
    props.model = model?.id ?? Id64.invalid;
    if (parent) props.parent = parent;
    if (federationGuid !== undefined) props.federationGuid = federationGuid;
    return props;
  }

  /** An element without a GUID gets one, by which it is known in other models too. */
  static override serialize(props: ElementProps, varnix: VarnixDb): InstanceRow {
    const { code, model, parent, federationGuid } = props;
    return {
      ...super.serialize(props, varnix),
      codeValue: code?.value,
      codeSpec: { id: code?.spec },
      codeScope: { id: code?.scope },
      model: { id: model },
      parent,
      federationGuid: federationGuid || varnix.nativeDb.newQoGuid(),
    };
  }

  override toJSON(): ElementProps {
    const { code, model, parent, federationGuid, jsonProperties } = this;
    const props = super.toJSON() as ElementProps;
    if (code.isValid) props.code = code;
    props.model = model;
    if (federationGuid) props.federationGuid = federationGuid;
    if (parent) props.parent = parent;
    if (Object.keys(jsonProperties).length === 0) delete props.jsonProperties;
    return props;
  }

  override collectReferenceIds(referenceIds: EntityReferenceSet): void {
    super.collectReferenceIds(referenceIds);
    if (Id64.isValidId64(this.code.scope)) referenceIds.addElement(this.code.scope);
  }

  override async getMetaData(): Promise<EntityClass> {
    const metaData = await super.getMetaData();
    if (!EntityClass.isEntityClass(metaData)) throw new Error(`Cannot get metadata for ${this.classFullName}`);
    return metaData;
  }

  // Writing

  /** Writes the element as a new one and returns its id. */
  insert(txn: EditTxn | VarnixDb): Id64String {
    const props = this.toJSON();
    this.id = EditTxn.from(txn).insertElement(props);
    this.#stored = props;
    return this.id;
  }

  /**
   * Writes back what the object holds. A member that has lost its value since the object was made or written loses it in the
   * file too; one that never had a value here leaves the file's value as it is.
   */
  update(txn: EditTxn | VarnixDb): void {
    const props = this.toJSON();
    const changes: Record<string, unknown> = { ...props };
    for (const name of Object.keys(this.#stored)) if (changes[name] === undefined) changes[name] = null;
    // An element always has one.
    if (changes.code === null) delete changes.code;
    EditTxn.from(txn).updateElement(changes as Partial<ElementProps>);
    this.#stored = props;
  }

  // What happens around writes. Throwing refuses them.

  static onInsert({ varnix, props, options }: OnElementInsertArg): void {
    const model = RelatedElement.idFromJson(props.model);
    if (!Id64.isValidId64(model))
      throw new VarnixError(
        VarnixStatus.InvalidId,
        `An element needs the id of its model, not ${inspect(props.model)}`,
      );
    if (props.code !== undefined && typeof props.code !== "object")
      throw new VarnixError(VarnixStatus.BadArg, `The code has to be a Code, not ${inspect(props.code)}`);
    varnix.channels._verifyChannel(model);
    varnix.locks.checkSharedLock(model, "model", "insert");
    if (props.parent) varnix.locks.checkSharedLock(props.parent.id, "parent", "insert");
    varnix.codeService?.verifyCode({ varnix, props, options });
    if (props.federationGuid !== undefined && !options.skipReservationCheck)
      varnix.reservations._onReservedElementInsert({ props });
  }

  static onUpdate({ varnix, props, id, model }: OnElementUpdateArg): void {
    varnix.channels._verifyChannel(model);
    varnix.locks.checkExclusiveLock(id, "element", "update");
    const newModel = RelatedElement.idFromJson(props.model ?? model);
    if (newModel !== model) {
      varnix.channels._verifyChannel(newModel);
      varnix.locks.checkSharedLock(newModel, "model", "move");
    }
    const newParent = RelatedElement.idFromJson(props.parent);
    if (Id64.isValidId64(newParent)) varnix.locks.checkSharedLock(newParent, "parent", "move");
  }

  static get hasDeleteHooks(): boolean {
    const hooks = ["onDelete", "onDeleted"] as const;
    return hooks.some((name) => this[name] !== Element[name]);
  }

  /** Called once the elements are gone, with those of one class at a time. */
  static onBulkDeleted({ varnix, elements }: OnElementsDeletedArg): void {
    for (const { id, model, federationGuid = "", subModelId } of elements) {
      this.onDelete({ varnix, id, model, federationGuid });
      this.onDeleted({ varnix, id, model, federationGuid });
      if (subModelId === undefined) continue;
      this.onSubModelDelete({ varnix, subModelId });
      this.onSubModelDeleted({ varnix, subModelId });
    }
  }

  static onDelete({ varnix, model }: OnElementIdArg): void {
    varnix.channels._verifyChannel(model);
  }

  static onDeleted(_arg: OnElementIdArg): void {}

  static onSubModelInsert({ varnix, subModelProps }: OnSubModelInsertArg): void {
    const { allowedSubModelClasses } = this;
    if (!allowedSubModelClasses) return;
    const modelName = subModelProps.classFullName.replace(".", ":");
    const modelClass = varnix.getJsClass(modelName);
    if (allowedSubModelClasses.some((allowed) => derivesFrom(modelClass, allowed))) return;
    const allowed = allowedSubModelClasses.map(({ className }) => className).join(" or ");
    const reason = allowed ? `must be sub-modeled by a ${allowed}, not a ${modelName}` : "can't be sub-modeled";
    throw new VarnixError(VarnixStatus.WrongModel, `A ${this.className} ${reason}`);
  }

  static onSubModelDelete(_arg: OnSubModelIdArg): void {}
  static onSubModelDeleted(_arg: OnSubModelIdArg): void {}

  /** Called for an element that drives others, before these are handled: it or what drives it has changed. */
  static onBeforeOutputsHandledArg(_arg: DependencyArg): void {}

  /** Called for an element that others drive, once all of them are up to date: the moment to follow them. */
  static onAllInputsHandledArg(_arg: DependencyArg): void {}

  /** Adjusts the record of a copy where only the class knows what it refers to. */
  static async onCloned(
    _context: VarnixElementCloneContext,
    _sourceProps: ElementProps,
    _targetProps: ElementProps,
  ): Promise<void> {}

  // What people get to see

  /** The label that people gave the element, or else its code. May be empty. */
  getDisplayLabel(): string {
    return this.userLabel || this.code.value;
  }

  /** The lines of a tooltip as HTML, with names in them that the page puts into its language. */
  getToolTipMessage(): string[] {
    const label = escapeHtml(shorten(this.getDisplayLabel()));
    const title = label || `${toolTipLabel("Id")}${this.id}, ${toolTipLabel("Type")}${escapeHtml(this.className)}`;
    return [title, ...this.getToolTipDetails(), this.describeInToolTip("Model", this.model)];
  }

  /** The lines that stand between the element itself and its model. */
  protected getToolTipDetails(): string[] {
    return [];
  }

  protected describeInToolTip(key: "Category" | "Model", elementId: Id64String): string {
    const element = this.varnix.elements.getElement(elementId, Element);
    return toolTipLabel(key) + escapeHtml(shorten(element.getDisplayLabel()));
  }
}

/** A tooltip has room for a few lines. */
function shorten(label: string): string {
  return label.length > 200 ? `${label.slice(0, 200)} …` : label;
}

function toolTipLabel(key: "Id" | "Type" | "Category" | "Model"): string {
  return `<b>%{VarnixJs:Element.${key}}:</b> `;
}

interface ElementRow {
  readonly codeValue?: string;
  readonly codeSpec?: RelatedElement;
  readonly codeScope?: RelatedElement;
  readonly model?: RelatedElement;
  readonly parent?: RelatedElement;
  readonly federationGuid?: GuidString;
}
