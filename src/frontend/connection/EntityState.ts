import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** An element or model as the page knows it: a copy of its record, which may be changed. */
export class EntityState {
  static readonly schemaName: string = "FundoCore";
  static readonly className: string = "Entity";

  /** "Schema:Class" of the class that the entity belongs to, which may be derived from the one that the page knows. */
  readonly classFullName: string;
  readonly id: Id64String;
  readonly varnix: VarnixConnection;
  readonly jsonProperties: { [name: string]: unknown };

  constructor(props: EntityProps, varnix: VarnixConnection) {
    this.classFullName = props.classFullName;
    this.id = Id64.fromJSON(props.id);
    this.varnix = varnix;
    // Changes of the copy must not reach the record, which others may share. What is damaged in the file is a text.
    this.jsonProperties = isRecord(props.jsonProperties) ? structuredClone(props.jsonProperties) : {};
  }

  static get classFullName(): string {
    // biome-ignore lint/complexity/noThisInStatic: names the subclass.
    return `${this.schemaName}:${this.className}`;
  }

  toJSON(): EntityProps {
    return {
      classFullName: this.classFullName,
      ...(Id64.isValid(this.id) && { id: this.id }),
      ...(Object.keys(this.jsonProperties).length > 0 && { jsonProperties: this.jsonProperties }),
    };
  }

  /** Whether the records of both are the same. */
  equals(other: this): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }
}

export class ElementState extends EntityState {
  static override readonly className: string = "Element";

  /** The model that holds the element. */
  readonly model: Id64String;
  readonly code: Code;
  readonly parent?: RelatedElement;
  readonly federationGuid?: string;
  readonly userLabel?: string;

  constructor(props: ElementProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.model = Id64.fromJSON(props.model);
    this.code = Code.fromJSON(props.code);
    this.parent = RelatedElement.fromJSON(props.parent);
    this.federationGuid = props.federationGuid;
    this.userLabel = props.userLabel;
  }

  override toJSON(): ElementProps {
    const { parent, federationGuid, userLabel } = this;
    return {
      ...super.toJSON(),
      model: this.model,
      code: this.code.toJSON(),
      ...(parent && { parent: parent.toJSON() }),
      ...(federationGuid !== undefined && { federationGuid }),
      ...(userLabel !== undefined && { userLabel }),
    };
  }
}
