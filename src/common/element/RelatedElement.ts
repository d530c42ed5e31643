import { Id64, type Id64String } from "#core/ids/Id64.ts";

export interface RelatedElementProps {
  readonly id: Id64String;
  /** "Schema:Class" of the relationship that is followed. */
  readonly relClassName?: string;
}

/** The value of a navigation property: one element as another refers to it. */
export class RelatedElement implements RelatedElementProps {
  readonly id: Id64String;
  readonly relClassName?: string;

  constructor({ id, relClassName }: RelatedElementProps) {
    this.id = Id64.fromJSON(id);
    if (relClassName !== undefined) this.relClassName = relClassName;
  }

  /** Refers to no element: assigned to a navigation property, it clears it. */
  static get none(): RelatedElement {
    return new RelatedElement({ id: Id64.invalid });
  }

  static fromJSON(json?: RelatedElementProps | null): RelatedElement | undefined {
    return json ? new RelatedElement(json) : undefined;
  }

  /** The id of a navigation value in either form, a record or a bare id; "0" for anything else. */
  static idFromJson(json: unknown): Id64String {
    return Id64.fromJSON(typeof json === "object" && json !== null && "id" in json ? json.id : json);
  }

  toJSON(): RelatedElementProps {
    return { id: this.id, ...(this.relClassName !== undefined && { relClassName: this.relClassName }) };
  }
}
